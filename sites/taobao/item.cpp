// Taobao, Tmall, 1688 and the older pages of AliExpress; every link that no other shop knows comes here, too.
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
#include "toolkit/escapes.h"
#include "toolkit/links.h"

namespace {

bool is_check(View page) {
  return contains_any(page, {"滑动", "拖动到最右边"});
}

// A page with a video is an item, whatever its head offers to those who aren't signed in.
bool keeps_item_back(View page) {
  return !contains(page, "video") && (contains(page, "登录</") || is_check(page));
}

const PageProfile page_for_members{
    .ready = [](View page) { return !contains(page, "<body></body>") && !keeps_item_back(page); },
    .needs_user = keeps_item_back,
    .hint = "请登录阿里巴巴/淘宝会员 后全部产品显示完整后关闭本窗口继续",
    .closing_goes_on = true,
    .reloads = 3,
};

// For 弹窗模式.
const PageProfile tmall_page{
    .ready = [](View page) { return contains(page, "J_UlThumb"); },
    .needs_user =
        [](View page) {
          return contains_any(page, {"登录</div>", "登录</span>", "login-form", "checkcodeImg"});
        },
    .hint = "请等待宝贝显示完整了再关闭本窗口！",
    .visible = true,
    .closing_goes_on = true,
    .reloads = 5,
};

Text id_in_query(View link) {
  const Text id = text_between_markers(replace(link, "?", "&") + "&", "&id=", "&");
  return id.substr(0, id.find_first_not_of(decimal_digits));
}

// Or the page's own name: 123.htm, on AliExpress also words_123.html.
Text item_id(View link) {
  if (const Text id = id_in_query(link); !id.empty()) return id;
  const Text page = find_text_from_end(link, ".htm", "/");
  const Text number = page.substr(page.rfind('_') + 1);
  return number.find_first_not_of(decimal_digits) == Text::npos ? number : Text{};
}

// Logins and checks have a title, too. They come in place of the page or by a redirect.
bool is_no_item(const Item& item) {
  if (host_of(item.page_address).starts_with("login.")) return true;
  const auto is_of = [&](View shop) { return contains(item.link, shop); };
  const bool wants_item = !item.id.empty() && (is_of(".taobao.") || is_of(".tmall.") || is_of(".1688."));
  return wants_item && !contains(item.page, "data-itemid") && main_gallery(item.page).pictures.empty() &&
         description_sources(item.page).empty() && colour_pictures(item.page, item.link).empty();
}

// Who signs in or passes the check in the browser has done so for the links that follow, too.
void let_user_in(Item& item) {
  const bool can_pass = host_of(item.page_address).starts_with("login.") || is_check(item.page);
  if (!can_pass || item.settings().store.batch.passes_over_checks) return;
  BrowserPage shown = item.browser({item.link, page_for_members});
  if (shown.end != BrowserPage::End::ready) return;
  item.page = std::move(shown.source);
  item.page_address = std::move(shown.address);
}

void read_page(Item& item) {
  if (is_no_item(item)) {
    let_user_in(item);
    if (is_no_item(item)) return item.give_up();
  }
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
  for (const auto& [name, sku] : skus_in(page))
    prices += decode_entities(name) + ":" + json_value(sku, "price") + ";";
  item.more_columns = {replace(decode_entities(colours), ",", "，"), prices};
}

std::vector<Video> main_video(Item& item) {
  Text id = piece(item.page, "\"videoId\":\"", "\"");
  if (id.empty()) id = page_value(item.page, "imgVedioID");
  Text address = id.size() > 3 ? alibaba_video(item, "video", id) : json_value(item.page, "videoUrl");
  if (address.empty()) address = piece(item.page, "source src=\"", "\"");
  return {item_video(item, address, "_A")};
}

const Site family{
    .key = "taobao",
    .prepare =
        [](Item& item) {
          item.status("正在分析并下载中，请稍等……");
          item.id = item_id(item.link);
        },
    .page = {.marker = "</title>", .second_marker = "</TITLE>"},
    .read_page = read_page,
    .names = Names::taobao,
    .main_videos = main_video,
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
  site.description_rules.repeats_main_pictures = contains(link, ".1688.");
  if (contains(link, ".tmall.") && run.host.settings().store.batch.popup_mode) {
    site.page.browser = [](Item& item) { return PageRequest{item.link, tmall_page}; };
    site.page.browser_first = true;
  }
  return run_item(site, run);
}
