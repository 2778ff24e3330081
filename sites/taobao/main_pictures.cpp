#include "sites/taobao/main_pictures.h"

#include <algorithm>
#include <array>

#include "sites/taobao/page_cuts.h"
#include "sites/taobao/scripted_item.h"

namespace {

// A form in which pages show their gallery.
struct Form {
  View sign;                   // a page of this form has this text
  std::array<View, 3> begins;  // the gallery begins with the first of these that the page has
  View end;
  View each;    // the text in front of each address
  View mark{};  // a part of each picture's address; icons lack it
  bool named_without_ending = false;
  bool last_block = false;  // of several blocks the last one is the gallery
};

constexpr std::array<View, 3> thumbnails{"J_UlThumb", "J_ThumbNav", "j-image-thumb-list"};
constexpr View other_view = ".310x310";  // copies of pictures that are listed in another size, too

constexpr Form forms[] = {
    {"_60x60q90.jpg", thumbnails, "</ul>", "//", "_60x60q90.jpg"},
    {"_50x50.jpg", thumbnails, "</ul>", "//", "_50x50.jpg"},
    {"class=\"tab-pane\"", {"class=\"tab-pane\""}, "</ul>", "<img src=\"", ".jpg", true},
    {"J_GlImgs", {"J_GlImgs"}, "</dd>", "data-src=\"//"},
    {"swipe-content", {"swipe-content"}, "<ul", "swipe-lazy-src=\"", ".jpg", true, true},
};

Text gallery_block(View page, const Form& form) {
  for (const View begin : form.begins) {
    const std::size_t at = form.last_block ? find_last(page, begin) : find(page, begin);
    if (!begin.empty() && at != View::npos) return before(page.substr(at + begin.size()), form.end);
  }
  return {};
}

std::vector<RemotePicture> gallery_pictures(View page, const Form& form) {
  std::vector<RemotePicture> found;
  for (const RemotePicture& small : pictures(gallery_block(page, form), {.each = Text(form.each)})) {
    if (!contains(small.url, form.mark) || contains(small.url, other_view)) continue;
    const Text address = full_size(small.url);
    const auto is_same = [&](const RemotePicture& p) {
      return without_scheme(p.url) == without_scheme(address);
    };
    if (std::none_of(found.begin(), found.end(), is_same)) found.push_back({address});
  }
  return found;
}

}  // namespace

Gallery listed_gallery(View page) {
  for (const Form& form : forms) {
    if (!contains(page, form.sign)) continue;
    if (auto found = gallery_pictures(page, form); !found.empty())
      return {std::move(found), form.named_without_ending};
  }
  return {};
}

Gallery main_gallery(View page) {
  Gallery gallery = listed_gallery(page);
  if (!gallery.pictures.empty()) return gallery;
  if (const auto item = scripted_item(page)) return {pictures_at(item->pictures)};
  // AliExpress and newer pages of 1688 name their pictures in lists of their data.
  for (const View list : {"imagePathList", "mainImage", "offerImgList"})
    for (const Text& value : json_values(page, list)) {
      auto found = pictures_at(json_items(value));
      for (RemotePicture& picture : found) picture.url = full_size(picture.url);
      if (!found.empty()) return {std::move(found)};
    }
  return {};
}
