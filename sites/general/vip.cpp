// Vip.com: scripts build the page, so the browser fetches it. Older pages came whole.
#include "sites/common/site.h"
#include "toolkit/escapes.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

namespace {

// What the element with this class holds. Scripts have a template of this element, which shows no pictures
// and doesn't count.
Text inside(View page, View name) {
  for (std::size_t mark; (mark = find(page, name)) != View::npos; page.remove_prefix(mark + 1)) {
    const View tag = page.substr(page.rfind('<', mark) + 1);  // style sheets name the class, too
    const Text html = inside_each(page.substr(mark), name, tag.substr(0, tag.find(' '))).front();
    if (tag.find('>') > tag.find(name) && !tagged_pictures(html).empty())
      return html.substr(html.find('>') + 1);
  }
  return {};
}

// Finds the end of a size like "_60x60_90", with which a picture's name ends. npos: none begins here.
std::size_t end_of_size(View text, std::size_t at) {
  for (const View sign : {"_", "xX", "_"}) {
    const std::size_t end = text.find_first_not_of(decimal_digits, at + 1);
    if (sign.find(text[at]) == View::npos || end == at + 1 || end == View::npos) return View::npos;
    at = end;
  }
  return text[at] == '.' ? at : View::npos;
}

// The address of the large picture: "red_60x60_90.jpg" is small, "red.jpg" is large.
Text in_large(View text) {
  Text large;
  for (std::size_t at; (at = find(text, "_")) != View::npos;) {
    const std::size_t end = end_of_size(text, at);
    large += text.substr(0, end == View::npos ? at + 1 : at);
    text.remove_prefix(end == View::npos ? at + 1 : end);
  }
  return large += text;
}

std::vector<RemotePicture> in_large(std::vector<RemotePicture> pictures) {
  for (RemotePicture& picture : pictures) picture.url = in_large(picture.url);
  return pictures;
}

std::vector<RemotePicture> main_pictures(View page) {
  const Text older = replace(page, "产品图片模块 -->", "pic-slider-items-curr -->");
  auto found = pictures(piece(older, "pic-slider-items-curr -->", "<!--"), {.each = "href=\"//"});
  if (found.empty())
    for (const RemotePicture& picture : tagged_pictures(inside(page, "pic-sliderwrap")))
      found.push_back({picture.url});
  return in_large(found);
}

Text description(View page) {
  const Text older = piece(page, "<!-- 商品参数 -->", "<!-- 商品展示 end -->");
  return older.empty() ? inside(page, "dc-img-detail") : older;
}

}  // namespace

extern const Site download_vip_item{
    .key = "vip",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "product/", "detail-"); },
    .page = {.browser =
                 [](Item& item) {
                   const auto has_description = [](View page) { return !description(page).empty(); };
                   return PageRequest{{},
                                      {.has_all = has_description,
                                       .needs_all = item.settings().options.description_pictures}};
                 }},
    .read_page =
        [](Item& item) {
          for (const Text& tag : entries(item.page, "<", ">"))
            if (item.title.empty() && contains(tag, "pib-title-detail") && !contains(tag, "{{"))
              item.title = text_between_markers(tag, " title=\"", "\"");
          if (item.title.empty())
            item.title = rewritten(piece(item.page, "<title>", "</"), {{"/", "／"}, {"_唯品会"}});
          item.article_number = item.item_code = text_between_markers(item.page, "商品编码：", "</");
        },
    .main_videos =
        [](Item& item) {
          const Text video = json_string(piece(item.page, "\"videoUrl\":\"", ""));
          return std::vector{
              Video{video.empty() ? text_between_markers(item.page, "source src=\"", "\"") : video}};
        },
    .main_pictures = [](Item& item) { return main_pictures(item.page); },
    .sku_pictures = [](Item& item) { return in_large(tagged_pictures(inside(item.page, "color-list"))); },
    .sku = {.limit_width = false, .keep_repeats = true},
    .description_videos =
        [](Item& item) {
          const Text videos = text_between_markers(item.page, "'urls': {", "}");
          const Text last = find_text_from_end(videos, ".mp4'", "'");
          return std::vector{Video{last.empty() ? last : last + ".mp4"}};
        },
    .description =
        [](Item& item) {
          const Text html = description(item.page);
          if (html.empty()) item.lacks_for_now();  // Its scripts come last.
          return in_large(html);
        },
    .description_rules = {.rewrites = paragraphs_as_lines()},
};
