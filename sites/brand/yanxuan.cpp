// Yanxuan: the page carries everything as JSON.
#include "sites/common/site.h"
#include "toolkit/links.h"

namespace {

std::vector<RemotePicture> main_pictures(Item& item) {
  if (!contains(item.page, "primaryPicUrl")) return {};  // pictures on such a page belong to other items
  std::vector<RemotePicture> found;
  for (const View key : {"primaryPicUrl", "picUrl1", "picUrl2", "picUrl3", "picUrl4"})
    found.push_back({before(json_value(item.page, key), "?")});
  return found;
}

}  // namespace

extern const Site download_yanxuan_item{
    .key = "yanxuan",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "id="); },
    .read_page =
        [](Item& item) {
          item.title =
              rewritten(before(piece(item.page, "<title>", "</"), " - "), {{"/", "／"}, {"-网易严选"}});
        },
    .main_pictures = main_pictures,
    .sku_pictures =
        [](Item& item) {
          const Text list = replace(piece(item.page, "skuList", "};"), "\\", "");
          return pictures(before(list, "\": [{"), {.name = {.begin = "\"value\":\""}});
        },
    .sku = {.limit_width = false},
    .description = [](Item& item) { return json_value(item.page, "detailHtml"); },
    .description_rules = {.late_attribute = "_src", .pages = DescriptionRules::Pages::picture_lines},
};
