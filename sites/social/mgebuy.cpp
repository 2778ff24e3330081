// Mgebuy: an interface tells all about an item and names the page of its description.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

extern const Site download_mgebuy_item{
    .key = "mgebuy",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "itemId="); },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = "//" + item.host("interface") + "/api/product/baseInfo?mpsIds=" +
                                         item.id + "&platformId=2&provinceId=0"};
                 },
             .marks = {"\"name\":"}},  // A refusal may name an address, too.
    .read_page =
        [](Item& item) {
          item.title = replace(json_value(item.page, "name"), "/", "／");
          item.article_number = item.item_code = na(item.id);
        },
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "\"url\":\"", .cut_at = {"@"}}); },
    .description =
        [](Item& item) {
          const Text page = json_value(item.page, "pcDetailUrl");
          if (page.empty()) return Text{};
          // The page's head names a picture for people who share the page. It isn't part of the description.
          return remove_parts(remove_scripts(item.ask(page, {any_html})), "<meta", ">");
        },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
