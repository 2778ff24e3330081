// Supermarto: an interface tells all about an item; its pictures come as names and endings.
#include "sites/common/site.h"
#include "toolkit/clock.h"
#include "toolkit/links.h"

namespace {

Request item_request(Item& item) {
  const Text store = id_in_link(item.link, "/item/" + item.id + "/");
  return {.url = "//" + item.host("interface") + "/newpmw/productFractional/getProduct.action?id=" + item.id +
                 "&store=" + store + "&rd=0." + random_digit_string(17)};
}

std::vector<RemotePicture> listed(const Item& item, View key) {
  const Text list = json_value(item.page, key), server = "//" + item.host("pictures") + "/";
  const auto names = json_values(list, "name"), endings = json_values(list, "extension");
  std::vector<RemotePicture> found;
  for (std::size_t i = 0; i < std::min(names.size(), endings.size()); ++i)
    found.push_back({server + trim(names[i]) + trim(endings[i])});
  return found;
}

}  // namespace

extern const Site download_supermarto_item{
    .key = "supermarto",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/item/"); },
    .page = {.request = item_request},
    .read_page =
        [](Item& item) {
          item.title = replace(json_value(item.page, "name"), "/", "／");
          item.article_number = na(item.id);
          // A "code" that is a number, without quotes, is only the state of the answer.
          item.item_code = json_string_behind(item.page, "code\":\"");
        },
    .main_pictures = [](Item& item) { return listed(item, "imageList"); },
    .description = [](Item& item) { return picture_lines(listed(item, "descriptionDetailList")); },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines},
};
