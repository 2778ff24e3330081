// Mgebuy: an interface tells all about an item and names the page of its description.
#include "sites/sites.h"
#include "toolkit/links.h"

const Site download_mgebuy_item{
    .key = "mgebuy",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "itemId="); },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = "//" + item.host("interface") + "/api/product/baseInfo?mpsIds=" +
                                         item.id + "&platformId=2&provinceId=0"};
                 },
             .marker = "name\":\""},
    .read_page =
        [](Item& item) {
          item.title = replace(json_value(item.page, "name"), "/", "／");
          item.article_number = item.item_code = na(item.id);
        },
    .main_pictures = [](Item& item) { return pictures(item.page, {.each = "\"url\":\"", .cut_at = {"@"}}); },
    .description =
        [](Item& item) {
          const Text page = json_value(item.page, "pcDetailUrl");
          return page.empty() ? Text{} : item.ask(page, {any_html});
        },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
