// Taobao, Tmall, 1688, and AliExpress in its usual mode. Links that no shop knows come here, too.
#include "sites/sites.h"
#include "sites/taobao/aliexpress.h"
#include "sites/taobao/batch_tables.h"
#include "sites/taobao/colour_pictures.h"
#include "sites/taobao/csv_export.h"
#include "sites/taobao/description_sources.h"
#include "sites/taobao/main_pictures.h"
#include "sites/taobao/mobile.h"
#include "sites/taobao/other_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "sites/taobao/reviews.h"
#include "sites/taobao/scripted_item.h"
#include "toolkit/escapes.h"
#include "visit/alibaba.h"

namespace {

// With 弹窗模式 the user sees the page from the start.
PageRequest shown_page(Item&) {
  return {.profile = {.visible = true}};
}

Text id_in_query(View link) {
  const Text id = text_between_markers(replace(link, "?", "&") + "&", "&id=", "&");
  return id.substr(0, id.find_first_not_of(decimal_digits));
}

// The item's number. It stands in the link's query, or in the page's name: 123.htm, on AliExpress also
// words_123.html.
Text item_id(View link) {
  if (const Text id = id_in_query(link); !id.empty()) return id;
  const Text page = find_text_from_end(link, ".htm", "/");
  const Text number = page.substr(page.rfind('_') + 1);
  return number.find_first_not_of(decimal_digits) == Text::npos ? number : Text{};
}

void read_page(Item& item) {
  const View page = item.page;
  item.record_title = item_title(page);
  item.title = rewritten(item.record_title, {{" / ", "-"}, {"/", "-"}});
  item.item_code = "无编码";
  item.article_number = piece(page, "name=\"货号\" data-offer-attribute-value=\"", "\"");
  if (item.article_number.empty())
    item.article_number = trim(piece(page, "货号</td><td class=\"de-value\">", "<"));
  if (item.article_number.empty())
    item.article_number = trim(decode_numeric_entities(piece(page, "货号:&nbsp;", "<")));
  if (item.article_number.empty()) item.article_number = item_fact(page, "货号");
  item.shop_name = seller_nick(item);
  if (const double price = item_price(page); price > 0) item.price = number_text(price);
  if (!contains(item.link, ".1688.")) return;
  Text colours = piece(page, "name=\"颜色\" data-offer-attribute-value=\"", "\"");
  if (colours.empty()) colours = item_fact(page, "颜色");
  Text prices;
  for (const auto& [name, price] : skus_in(page)) prices += decode_entities(name) + ":" + price + ";";
  item.more_columns = {replace(decode_entities(colours), ",", "，"), prices};
}

std::vector<Video> main_videos(Item& item) {
  if (const auto scripted = scripted_item(item.page)) {
    std::vector<Video> films;
    for (const Text& film : scripted->films) films.push_back(item_video(item, film, "_A"));
    return films;
  }
  // Newer pages of 1688 also have the films of other items, so the item's own gallery comes first.
  if (const Text own = json_value(json_value(item.page, "gallery"), "videoUrl"); !own.empty())
    return {item_video(item, own, "_A")};
  Text id = piece(item.page, "\"videoId\":\"", "\"");
  if (id.empty()) id = page_value(item.page, "imgVedioID");
  Text address = id.size() > 3 ? alibaba_video(item, "video", id) : json_value(item.page, "videoUrl");
  if (address.empty()) address = piece(item.page, "source src=\"", "\"");
  if (address.empty()) address = aliexpress_film(item);
  return {item_video(item, address, "_A")};
}

const Site family{
    .key = "taobao",
    .prepare =
        [](Item& item) {
          item.status("正在分析并下载中，请稍等……");
          item.id = item_id(item.link);
        },
    .read_page = read_page,
    .placeholders = {"-2-tps-2-2.png"},
    .login_hosts = description_hosts,
    .names = Names::taobao,
    .main_videos = main_videos,
    .main_pictures = [](Item& item) { return main_gallery(item.page).pictures; },
    .sku_pictures =
        [](Item& item) { return colour_pictures(item.page + aliexpress_details(item), item.link); },
    .sku = {.logo_last = true, .keep_repeats = true},
    .mobile_videos = mobile_videos,
    .mobile_pictures = mobile_pictures,
    .description_videos = description_video,
    .description = whole_description,
    .description_rules = {.rewrites = {{"_.webp", "", Case::any}},
                          .size_filter_alone = true,
                          .each_once = true},
    .other_pictures = other_pictures,
    .reviews = {.pages = review_pages,
                .page = review_page,
                .pause = std::chrono::milliseconds(200),
                .video_mark = "_评论视频",
                .later_columns = true},
    .extra =
        [](Item& item) {
          add_sku_rows(item);
          add_article_rows(item);
          export_data_package(item);
        },
    .records = Records::item_and_batch,
    .picture_saved = copy_to_article,
};

}  // namespace

Outcome download_taobao_family_item(const ItemRun& run) {
  const Text& link = run.batch.current_link;
  Site site = family;
  const bool has_mobile_page = contains_any(link, {".taobao.", ".tmall.", "detail.yao.95095.com"});
  if (!has_mobile_page || id_in_query(link).empty()) {
    site.mobile_videos = nullptr;
    site.mobile_pictures = nullptr;
  }
  const Text host = host_of(link);  // The query may name the site that led to the item.
  if (contains_any(host, {".1688.", ".aliexpress."})) site.reviews = {};
  site.description_rules.repeats_main_pictures = contains(host, ".1688.");
  // This function also gets links that no shop knows, and links to pages that show no item.
  const bool is_item = contains_any(link, {".taobao.", ".tmall.", ".1688.", ".95095.", ".aliexpress."}) &&
                       !item_id(link).empty();
  if (!is_item) site.page.marks = {"</title>", "</TITLE>"};
  if (contains(link, ".tmall.") && run.host.settings().store.batch.popup_mode) {
    site.page.browser = shown_page;
    run.sites->note_browser(link);
  }
  return run_item(site, run);
}
