// Articles of WeChat's public accounts: the cover and all pictures of the text.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

// The article's title. Older articles have it in double quotes, newer ones in single quotes.
Text title(View page) {
  const Text old = trim(json_string_behind(page, "var msg_title = \""));
  const Text now = json_unescape(trim(piece(page, "var msg_title = '", "'")));
  if (old.empty() && now.empty()) return text_between_markers(page, "<title>", "</title>");
  return old.empty() ? now : old;
}

// The address of the cover, which stands in single or double quotes.
Text cover(View page) {
  for (const View name : {"var msg_cdn_url = ", "var cover = "}) {
    const Text told = piece(page, name, "\n"), quote = told.substr(0, 1);
    if (const Text address = json_unescape(text_between_markers(told, quote, quote)); !address.empty())
      return address;
  }
  return {};
}

Text article(Item& item) {
  item.status("正在下载公众号文章图片中，请稍等……");
  const Text shown = cover(item.page);
  const Text begin = "id=\"js_content\"";
  Text text = inside_div(item.page, begin + piece(item.page, begin, ">") + ">");
  if (text.empty()) text = item.page;
  return (shown.empty() ? Text{} : picture_lines({{shown}})) + text;
}

}  // namespace

extern const Site download_weixin_article{
    .key = "weixin",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "mid="); },
    .page = {.marks = {"js_content", "msg_title"}},
    .read_page = [](Item& item) { item.title = title(item.page); },
    .article = true,
    .description = article,
    .description_rules = {.late_attribute = "data-src", .each_once = true},
};
