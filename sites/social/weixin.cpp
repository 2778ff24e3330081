// Articles of WeChat's public accounts: the cover and all pictures of the text. Posts that are nothing but
// pictures list them in a script.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

// What the page says of itself to those who share it.
Text shared(View page, const Text& what) {
  return text_between_markers(page, "\"og:" + what + "\" content=\"", "\"");
}

// Older articles have the title in double quotes, newer ones in single quotes. Posts tell it to who shares
// them.
Text title(View page) {
  for (const Text& found : {trim(json_string_behind(page, "var msg_title = \"")),
                            json_unescape(trim(piece(page, "var msg_title = '", "'"))),
                            trim(text_between_markers(page, "<title>", "</title>"))})
    if (!found.empty()) return found;
  return shared(page, "title");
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

// What a post's scripts hold, as JSON has it: they write 'x', 'x' * 1 or JsDecode('x').
Text as_json(View page) {
  return rewritten(Text(page), {{"\\\"", "\""},
                                {"\"", "\\x22"},
                                {"\\'", "\\x27"},
                                {"JsDecode('", "'"},
                                {"')", "'"},
                                {"' * 1", "'"},
                                {"'", "\""}});
}

// The entries of a post's pictures. They stand in either place, or in both.
std::vector<Text> listed_pictures(View script) {
  for (const View list : {"picture_page_info_list: [", "picture_page_info_list = ["})
    if (auto found = json_items(from_last(script, list)); !found.empty()) return found;
  return {};
}

// The words and whole pictures of a post; "": they can't be read.
Text post(Item& item, View script) {
  std::vector<RemotePicture> pictures;
  for (const Text& entry : listed_pictures(script)) {
    // The entry also holds the addresses of copies, which are marked or cropped.
    const Text address = replace(json_member(entry, "cdn_url"), "amp;", ""),
               kind = value_in(address, "wx_fmt"),
               whole = replace(before(address, "?") + "?", "/640?", "/0?");
    if (address.empty())
      item.lacks_for_now();
    else
      pictures.push_back({whole + "wx_fmt=" + (kind.empty() ? "other" : kind)});
  }
  if (pictures.empty()) return {};
  Text words = json_string_behind(script, "content_noencode: \"");
  if (words.empty()) words = json_unescape(shared(item.page, "description"));
  return replace(strip_html_to_text(words), "\n", "<br>") + picture_lines(pictures);
}

Text article(Item& item) {
  item.status("正在下载公众号文章图片中，请稍等……");
  const Text script = as_json(item.page);
  if (contains(script, "item_show_type = \"8\"")) return post(item, script);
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
    .page = {.marks = {"js_content", "msg_title", "picture_page_info_list"}},
    .read_page = [](Item& item) { item.title = title(item.page); },
    .article = true,
    .description = article,
    .description_rules = {.late_attribute = "data-src", .each_once = true},
};
