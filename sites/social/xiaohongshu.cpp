// Xiaohongshu's store: older pages hold the goods as data, newer ones ask an interface for them.
#include "sites/common/site.h"

namespace {

const Site older_page{
    .key = "xiaohongshu",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/goods/"); },
    .read_page =
        [](Item& item) {
          item.title = rewritten(json_value(item.page, "title"), {{"/", "／"}, {"小红书"}});
          item.article_number = item.item_code = na(item.id);
        },
    .main_videos =
        [](Item& item) {
          return std::vector{Video{json_value(item.page, "videoUrl"), "00"}};
        },
    .main_pictures =
        [](Item& item) { return pictures(item.page, {.each = "thumbnail\":\"", .cut_at = {"@"}}); },
    .sku_pictures =
        [](Item& item) {
          return pictures(json_value(item.page, "skuOptions"), {.each = "image\":\"", .cut_at = {"@"}});
        },
    .sku = {.limit_width = false, .keep_repeats = true},
    .description =
        [](Item& item) {
          return picture_lines(pictures(json_value(item.page, "imageDesc"), {.each = "link\":\""}));
        },
    .description_rules = {.pages = DescriptionRules::Pages::picture_lines, .own_schemes = true},
};

Address interface(const Item& item) {
  return "https://" + item.host("interface", "mall.xiaohongshu.com") + "/api/store/jpd/edith/detail/h5/toc";
}

// The colour in a choice, because each size of a colour is a choice of its own. Without a colour all values
// together are its name.
Text colour_of(View choice) {
  Text all;
  for (const Text& value : json_items(json_value(choice, "variants"))) {
    const Text name = json_value(value, "value");
    if (contains(json_value(value, "name"), "颜色")) return name;
    all += (all.empty() ? "" : " ") + name;
  }
  return all;
}

std::vector<RemotePicture> colours(Item& item) {
  const Text& answer = item.ask(interface(item) + "/variant?item_id=" + item.id,
                                {"contentE1", "\"success\":true"}, Lacking::told);
  if (answer.empty()) item.remark("小红书没有给出颜色图。");
  const std::vector<Text> choices = json_values(answer, "contentE1"), heads = json_values(answer, "headerV4");
  std::vector<RemotePicture> found;
  for (std::size_t i = 0; i < std::min(choices.size(), heads.size()); ++i)
    found.push_back({json_value(heads[i], "previewImage"), colour_of(choices[i])});
  // Goods without a choice have an entry, too, but it has no name.
  std::erase_if(found, [](const RemotePicture& colour) { return colour.name.empty(); });
  return found;
}

const Site newer_page{
    .key = "xiaohongshu",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/goods-detail/"); },
    .page = {.request =
                 [](Item& item) {
                   return Request{.url = interface(item) + "?version=0.0.5&item_id=" + item.id};
                 }},
    .read_page =
        [](Item& item) {
          item.title = replace(json_value(json_value(item.page, "descriptionH5"), "name"), "/", "／");
          item.article_number = item.item_code = na(item.id);
        },
    .main_pictures =
        [](Item& item) { return pictures_at(json_values(json_value(item.page, "carouselH5"), "url")); },
    .sku_pictures = colours,
    .description =
        [](Item& item) {
          const Text details = json_value(item.page, "graphicDetailsV4");
          const Text words = replace(json_value(details, "description"), "\n", "<br>");
          return words + picture_lines(pictures_at(json_values(details, "url")));
        },
    .description_rules = {.own_schemes = true},
};

}  // namespace

Outcome download_xiaohongshu_goods(const ItemRun& run) {
  return run_item(contains(run.batch.current_link, "/goods-detail/") ? newer_page : older_page, run);
}
