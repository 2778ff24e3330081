#include "sites/taobao/reviews.h"

#include <algorithm>

#include "sites/taobao/interface.h"
#include "sites/taobao/main_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "sites/taobao/scripted_item.h"
#include "toolkit/clock.h"
#include "visit/alibaba.h"

namespace {

constexpr int most_pages = 99, reviews_on_page = 20;
constexpr std::chrono::milliseconds between_pages{200};

Text auction_number(const Item& item) {
  const Text number = page_value(item.page, "data-itemid");
  return number.empty() ? page_value(item.page, "itemNumId") : number;
}

Text seller_number(const Item& item) {
  const Text number = page_value(item.page, "data-sellerid");
  return number.empty() ? page_value(item.page, "sellerId") : number;
}

Address list_address(const Item& item, int page, bool all) {
  return "https://" + item.host("reviews", "rate.taobao.com") +
         "/feedRateList.htm?auctionNumId=" + auction_number(item) + "&userNumId=" + seller_number(item) +
         "&currentPageNum=" + std::to_string(page) + "&pageSize=20&rateType=" + (all ? "" : "3") +
         "&orderType=sort_weight&attribute=&sku=&hasSku=false&folded=0&_ksTS=1542607524601_1261"
         "&callback=jsonp_tbcrate_reviews_list";
}

Address summary_address(const Item& item) {
  return "https://" + item.host("reviews", "rate.taobao.com") +
         "/detailCommon.htm?auctionNumId=" + auction_number(item) + "&callback=json_tbc_rate_summary";
}

// No gate, if the user wants to go without reviews that stand behind a login or a check.
Gate unless_passed_over(const Item& item, Gate gate) {
  return item.settings().store.batch.passes_over_checks ? Gate{} : std::move(gate);
}

const Text& ask(Item& item, const Address& address) {
  return item.ask({.url = address, .headers = {"Cache-Control: no-cache"}}, {"\"total\":"}, Lacking::holds,
                  unless_passed_over(item, alibaba_gate("评论要登录或验证后才能获取，请按提示操作")));
}

std::vector<Text> strings(View json, View key) {
  std::vector<Text> found;
  for (const Text& rest : entries(json, "\"" + Text(key) + "\":\"", "")) found.push_back(json_string(rest));
  return found;
}

Review review_in(View json) {
  const std::vector<Text> contents = strings(json, "content");
  Review review{.time = json_string(json), .sku = json_value(json, "sku"), .buyer = json_value(json, "nick")};
  if (!contents.empty()) review.content = strip_html_to_text(contents[0]);
  if (contents.size() > 1) {
    constexpr View key = "dayAfterConfirm";  // the last place with it is the later review's
    const std::size_t at = std::min(find_last(json, "\"" + Text(key)), json.size());
    const Text days = json_value(json.substr(at), key);
    review.later = strip_html_to_text(contents[1]);
    review.later_label = days.empty() ? "追评：" : "确认收货后" + days + "天追加";
  }
  for (const Text& picture : strings(json, "url")) review.pictures.push_back(full_size(picture));
  review.videos = strings(json, "cloudVideoUrl");
  return review;
}

Review newer_review_in(View json) {
  const Text later = json_value(json, "appendedFeed");
  Review review{.time = json_value(json, "feedbackDate"),
                .content = strip_html_to_text(json_value(json, "feedback")),
                .sku = replace(json_value(json, "skuValueStr"), ";", "  "),
                .buyer = json_value(json, "reduceUserNick"),
                .later = strip_html_to_text(json_value(later, "appendedFeedback"))};
  if (!review.later.empty()) review.later_label = "追评：";
  for (const Text& list : {json_value(json, "feedPicPathList"), json_value(later, "appendFeedPicPathList")})
    for (const Text& picture : json_items(list)) review.pictures.push_back(full_size(picture));
  if (Text film = json_value(json, "cloudVideoUrl"); !film.empty()) review.videos.push_back(std::move(film));
  return review;
}

Review with_names(Review review) {
  review.sku_in_names =
      rewritten(title_to_file_name(review.sku), {{"&nbsp", "_"}, {"颜色分类"}, {"尺码"}, {";"}});
  review.sku = strip_html_to_text(replace(review.sku, "颜色分类:", ""));
  return review;
}

std::vector<Review> reviews_in(View answer) {
  std::vector<Review> reviews;
  for (const Text& json : entries(replace(answer, "&hellip;", ""), "\"date\":\"", ""))
    reviews.push_back(with_names(review_in(json)));
  return reviews;
}

// After the login this page leads back to the item. When the item shows, the user is signed in.
PageRequest login_page(const Item& item) {
  const auto shows_item = [](View page) { return !main_gallery(page).pictures.empty(); };
  return {"https://" + item.host("login", "login.taobao.com") +
              "/member/login.jhtml?redirectURL=" + url_encode(item.link),
          {.ready = shows_item, .hint = "评论要登录或验证后才能获取，商品显示后本窗口会自动关闭"}};
}

const Text& ask_newer_list(Item& item, int page) {
  return ask_interface(
      item,
      {"mtop.taobao.rate.detaillist.get", "6.0",
       R"({"showTrueCount":false,"auctionNumId":")" + item.id + R"(","pageNo":)" + std::to_string(page) +
           R"(,"pageSize":20,"rateType":"","searchImpr":"-8","orderType":"",)"
           R"("expression":"","rateSrc":"pc_rate_list"})",
       "\"rateList\"", unless_passed_over(item, alibaba_gate(login_page(item)))},
      page == 1 ? "评论" : "全部评论");
}

bool goes_on(View answer) {
  return json_value(answer, "hasNext") == "true";
}

int newer_pages(Item& item) {
  const Text& answer = ask_newer_list(item, 1);
  if (json_items(json_value(answer, "rateList")).empty()) return 0;
  return goes_on(answer) ? most_pages : 1;
}

// The newer list also has reviews without pictures and videos. Pages that have only such reviews are passed
// over, unless the user wants all.
std::vector<Review> newer_page(Item& item, int page) {
  const bool all = item.settings().store.comments.所有评论;
  Text &passed = item.value("review pages passed over"), &end = item.value("last page of reviews");
  std::vector<Review> reviews;
  while (reviews.empty() && end.empty() && item.going()) {
    const int place = page + static_cast<int>(number(passed));
    const Text& answer = ask_newer_list(item, place);
    if (place > 1 && is_closed_way(answer)) item.lacks_for_now();  // it gave the first pages
    if (!is_answered(answer)) break;
    const std::vector<Text> list = json_items(json_value(answer, "rateList"));
    for (const Text& json : list) {
      Review review = with_names(newer_review_in(json));
      if (all || !review.pictures.empty() || !review.videos.empty()) reviews.push_back(std::move(review));
    }
    if (list.empty() || !goes_on(answer) || place >= most_pages) end = std::to_string(place);
    if (!reviews.empty() || !end.empty()) break;
    passed = std::to_string(static_cast<int>(number(passed)) + 1);
    item.wait(between_pages);
  }
  return reviews;
}

}  // namespace

int review_pages(Item& item) {
  if (scripted_item(item.page)) return newer_pages(item);
  if (auction_number(item).empty()) return 0;
  const bool tmall = contains(item.link, "tmall.");
  const Text& answer = ask(item, tmall ? list_address(item, 1, true) : summary_address(item));
  const int total = static_cast<int>(std::clamp(number(json_value(answer, "total")), 0.0, 1e6));
  return std::min((total + reviews_on_page - 1) / reviews_on_page, most_pages);
}

std::vector<Review> review_page(Item& item, int page) {
  item.counter("正在获取评论图\r\n第 " + std::to_string(page) + " 页\r\n已下载 " +
               std::to_string(item.new_files()) + " 个新文件");
  if (scripted_item(item.page)) return newer_page(item, page);
  return reviews_in(ask(item, list_address(item, page, item.settings().store.comments.所有评论)));
}
