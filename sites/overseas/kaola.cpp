// Kaola: the description stands in the page's data, or in a frame with a page of its own.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

Text description(Item& item) {
  if (item.id.empty()) return {};
  if (const Text html = json_string_behind(item.page, "detail\":\""); !html.empty()) return html;
  const Text mark = "getImgLazyLoad(\"";
  const Text& frame =
      item.ask("//" + item.host("description") + "/Iframe/product_detail/" + item.id + ".html", {mark});
  return json_string_behind(frame, mark);
}

}  // namespace

extern const Site download_kaola_item{
    .key = "kaola",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/product/"); },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = replace(item.link, "http:", "https:"), .is_page = true};
                 }},
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(piece(item.page, "<title>", "</title"),
                        {{")", "）"}, {"(", "（"}, {"_价格_评价"}, {"-网易考拉海购"}, {"网易考拉海购"}});
        },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "<ul id=\"litimgUl", "</ul>"), {.cut_at = {"?"}});
        },
    .sku_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "颜色</span>", "</ul>"),
                          {.name = {.begin = "li title=\"", .where = PictureCuts::Name::Where::before}});
        },
    .sku = {.always_jpg = true},
    .description = description,
    .description_rules = {.rewrites = {{"amp;", "", Case::any},
                                       {"&lt;", "<", Case::any},
                                       {"&quot;", "\"", Case::any},
                                       {"&gt;", ">", Case::any},
                                       {"</p><p style=\"text-align:center;\">", "<br>", Case::any}}},
};
