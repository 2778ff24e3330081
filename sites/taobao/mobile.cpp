#include "sites/taobao/mobile.h"

#include <algorithm>

#include "sites/taobao/description_sources.h"
#include "sites/taobao/interface.h"
#include "sites/taobao/scripted_item.h"
#include "toolkit/html.h"

namespace {

constexpr View modules_mark = "mdv-cfg='[{", what = "手机详情";

// The item's page for phones. If it doesn't come, the interface has the same pictures.
const Text& mobile_page(Item& item) {
  return item.ask("https://" + item.host("mobile_page", "detail.m.tmall.com") + "/item.htm?id=" + item.id,
                  {Text(modules_mark), "data-src=\""}, Lacking::is_fine);
}

std::vector<RemotePicture> pictures_in(View html) {
  std::vector<RemotePicture> found;
  for (ShownPicture& picture : shown_pictures(html)) found.push_back({std::move(picture.address)});
  return found;
}

// Some pages have no modules, but name a description.
std::vector<RemotePicture> own_description(Item& item, View page) {
  for (const View server :
       {"desc.alicdn.com", "descnew.taobao.com", "dsc.taobaocdn.com", "dscnew.taobao.com"}) {
    const Text mark = "//" + item.host("descriptions", server) + "/";
    const Text path = text_between_markers(page, mark, "\"");
    if (!path.empty()) return pictures_in(description_in(item.ask(mark + path, {"var desc", any_html})));
  }
  return {};
}

// The modules of a page name their pictures, and also the pages to which a click on them leads.
std::vector<RemotePicture> module_pictures(Item& item, View page) {
  Text modules;
  for (const Text& module : entries(page, modules_mark, "]'")) modules += module;
  if (!contains(modules, "//")) return own_description(item, page);
  return pictures(rewritten(modules, {{"\\/", "/"},
                                      {"\"url\":\"https://", "\"url\":\""},
                                      {"\"url\":\"http://", "\"url\":\""},
                                      {"\"url\":\"//", "\"url\":\""}}));
}

// Reads a description that is made of <img>address</img> and <txt>text</txt>. A text belongs to the picture
// below it.
std::vector<RemotePicture> pictures_with_texts(Item& item, View page) {
  std::vector<RemotePicture> found;
  Text text = before(page, "<img");
  for (const Text& part : entries(page, "<img", "")) {
    found.push_back({piece(part, ">", "</"), text});
    text = piece(part, "</img>", "");
  }
  item.mobile_end = text;
  return found;
}

std::vector<RemotePicture> older_interface_pictures(Item& item) {
  const Text& answer = ask_interface(
      item,
      {"mtop.taobao.detail.getdesc", "6.0",
       R"({"id":")" + item.id + R"(","type":"0","f":"TB1TU8NHXXXXXbKXXXX8qtpFXXX"})", "\"pages\":["},
      what);
  Text page;
  for (const Text& part : json_items(json_value(answer, "pages"))) page += part;
  return page.empty() ? pictures_in(json_value(answer, "pcDescContent")) : pictures_with_texts(item, page);
}

// Saves the main pictures once more, in the size that phones get.
void save_gallery(Item& item, View page) {
  const Path folder = item.folder(Kind::main);
  std::vector<RemoteFile> files;
  for (const Text& address : entries(page, "data-src=\""))
    files.push_back({address, folder, "m" + std::to_string(files.size() + 1) + ".jpg"});
  item.save(files);
}

}  // namespace

std::vector<RemotePicture> mobile_pictures(Item& item) {
  if (item.id.empty()) return {};
  if (scripted_item(item.page)) return pictures_in(description_in_parts(ask_description(item, what)));
  const Text& page = mobile_page(item);
  if (item.settings().options.main_pictures) save_gallery(item, page);
  std::vector<RemotePicture> found = module_pictures(item, page);
  if (!found.empty()) return found;
  const Text& answer = ask_description(item, "");
  return is_answered(answer) ? pictures_in(description_in_parts(answer)) : older_interface_pictures(item);
}

std::vector<Video> mobile_videos(Item& item) {
  std::vector<Video> videos;
  if (item.id.empty() || !contains(item.link, ".tmall.") || scripted_item(item.page)) return videos;
  for (int number = 1; const Text& piece : entries(mobile_page(item), "//cloud.")) {
    const Text address = "//cloud." + before(piece, "?");
    const auto is_same = [&](const Video& video) { return video.url == address; };
    if (std::none_of(videos.begin(), videos.end(), is_same))
      videos.push_back({address, item.id + std::to_string(number) + "_C"});
    ++number;
  }
  return videos;
}
