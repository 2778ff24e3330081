// Soim, a Korean shop: an interface sends the description; its address is made of two parts of the link.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

Text description(Item& item) {
  const Text category = piece(item.link, "/cid/", "/cid/");
  const Text html =
      category.empty() ? item.page
                       : item.ask("//" + item.host("description") + "/Product/Detail/Ajax/XHRgetdetail/pid/" +
                                      item.id + "/cid/" + category,
                                  {any_html});
  return rewritten(html, {{"<script type=\"desc/disabled\" id=\"desc_html\">"}, {"</script>"}});
}

}  // namespace

extern const Site download_soim_product{
    .key = "soim",
    .prepare =
        [](Item& item) {
          if (contains(item.link, "/cid/")) item.id = last_part(before(item.link, "/cid/"));
        },
    .read_page =
        [](Item& item) {
          item.title = rewritten(piece(item.page, "255);\" alt=\"", "\""), {{"/", "／"}, {"  ", " "}});
        },
    .beside_others = true,
    .main_pictures =
        [](Item& item) {
          return pictures(
              replace(text_between_markers(item.page, "<div class=\"thumb\">", "</div>"), "\\", ""),
              {.each = "0);\"><img src=\""});
        },
    .description = description,
    .description_rules = {.rewrites = paragraphs_as_lines()},
    .picture_saved =
        [](Item& item, const SavedPicture&) {
          item.counter("已下载 " + std::to_string(item.new_files()) + " 张图");
        },
};
