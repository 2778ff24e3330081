// Yihaodian: when it wants the visitor to click first, the browser gets the page. An interface gives the
// description, whose pictures stand in a style sheet in the same answer.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

PageRequest page_after_click(Item&) {
  return {{}, {.hint = "请按页面提示点击进入要下图的商品页后，系统会自动继续下图！"}};
}

// Some pictures come without the name of their server.
Text with_server(View block, const Text& server) {
  return replace(block, "\"jfs/", "\"//" + server + "/popWaterMark/jfs/", Case::any);
}

Text colour_block(View page) {
  if (contains(page, "<dt>颜色</dt>")) return piece(page, "<dt>颜色</dt>", "</dd>");
  const Text block = piece(replace(page, "\r\n", "\n"), "choose-attr-", "</div>\n</div>");
  return before(rewritten(block, {{"\t"}, {"\n"}}), "</div></div></div>");
}

std::vector<RemotePicture> sku_pictures(Item& item) {
  const Text without_links = replace(colour_block(item.page), "//" + item.host("item"), "", Case::any);
  auto colours = pictures(with_server(without_links, item.host("colour_pictures", "img30.360buyimg.com")),
                          {.rewrites = {{"_40x40"}}, .name = {.begin = "<i>", .end = "</i>"}});
  const bool named = !contains(item.page, "<dt>颜色</dt>");  // on older pages these names mean other things
  for (int place = 1; RemotePicture & colour : colours)
    colour.name = std::to_string(place++) + (named ? colour.name : "");
  return colours;
}

Text description(Item& item) {
  const auto id = [&](View begin, View end) {
    return replace(text_between_markers(item.page, begin, end), "\"", "");
  };
  const Text answer = item.ask(
      "//" + item.host("item") + "/squ/item/ajaxGetDesc.do?params.channelId=0&params.skuId=" +
          id("skuId: '", "'") + "&params.cat=" + id("categoryIds: [", "]") +
          "&params.popType=0&params.venderId=" + id("venderId: '", "'") + "&callback=detailProdDescCallback",
      {"\"tabDetail\""});
  if (answer.empty()) return {};
  const auto backgrounds = pictures(before(answer, "\"tabDetail\""),
                                    {.each = "url(", .end = ")", .rewrites = {{"\\"}, {"\""}, {"'"}}});
  return replace(picture_lines(backgrounds), ">", "><br>") + json_value(answer, "tabDetail");
}

}  // namespace

extern const Site download_yhd_item{
    .key = "yhd",
    .prepare = [](Item& item) { item.id = before(last_part(item.link), "."); },
    .page = {.browser = page_after_click},
    .folder_name = [](Item& item) { return "一号店_" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "yhd_" + item.id; },
    .main_pictures =
        [](Item& item) {
          return pictures(with_server(piece(item.page, "hideBox", "</div>"),
                                      item.host("main_pictures", "img30.360buyimg.com")),
                          {.rewrites = {{"_60x60"}, {"_58*82"}, {"_50x50"}}});
        },
    .main = {.always_jpg = true, .keep_repeats = true},
    .sku_pictures = sku_pictures,
    .sku = {.always_jpg = true, .keep_repeats = true},
    .description = description,
    .description_rules = {.late_attribute = "original",
                          .rewrites = {{"\r"}, {"\n"}},
                          .size_filter_alone = true},
};
