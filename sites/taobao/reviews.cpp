#include "sites/taobao/reviews.h"

#include <algorithm>

#include "sites/taobao/page_cuts.h"
#include "toolkit/clock.h"

namespace {

constexpr int most_pages = 99, reviews_on_page = 20;

const PageProfile check_page{
    .ready =
        [](View page) {
          return contains_any(page, {"\"total\":", "smToken"});
        },
    .hint = "请按提示登录后再操作",
    .visible = true,
};

Text auction_number(const Item& item) {
  const Text number = page_value(item.page, "data-itemid");
  return number.empty() ? page_value(item.page, "itemNumId") : number;
}

Text seller_number(const Item& item) {
  const Text number = page_value(item.page, "data-sellerid");
  return number.empty() ? page_value(item.page, "sellerId") : number;
}

Text list_address(const Item& item, int page, bool all) {
  return "https://" + item.host("reviews", "rate.taobao.com") +
         "/feedRateList.htm?auctionNumId=" + auction_number(item) + "&userNumId=" + seller_number(item) +
         "&currentPageNum=" + std::to_string(page) + "&pageSize=20&rateType=" + (all ? "" : "3") +
         "&orderType=sort_weight&attribute=&sku=&hasSku=false&folded=0&_ksTS=1542607524601_1261"
         "&callback=jsonp_tbcrate_reviews_list";
}

Text summary_address(const Item& item) {
  return "https://" + item.host("reviews", "rate.taobao.com") +
         "/detailCommon.htm?auctionNumId=" + auction_number(item) + "&callback=json_tbc_rate_summary";
}

// Each request comes from another build of the browser that the server knows.
std::vector<Text> headers() {
  const Text build =
      std::to_string(random_between(232425, 999999)) + "." + std::to_string(random_between(21, 80));
  return {"User-Agent: Mozilla/5.0 (Windows NT 6.1; WOW64) AppleWebKit/" + build +
              "(KHTML, like Gecko) Chrome/20.0.1132.11 TaoBrowser/2.0 Safari/" + build,
          "Cache-Control: no-cache"};
}

// Where a person can show to be one, when the answer asks for that.
Text check_address(const Item& item, View answer) {
  const Text plain = json_unescape(answer), server = item.host("check", "sec.taobao.com") + "/";
  if (contains(plain, server)) return "https://" + server + piece(plain, server, "\"");
  const Text address = contains(plain, "\"sm\"") ? json_value(answer, "url") : Text{};
  return address.starts_with("http://") || address.starts_with("https://") ? address : Text{};
}

const Text& ask(Item& item, const Text& address) {
  const Gate gate{.stands = [&](View answer) { return !check_address(item, answer).empty(); },
                  .show =
                      [&](View answer) {
                        return PageRequest{check_address(item, answer), check_page};
                      }};
  return item.ask({.url = address, .headers = headers()}, {"\"total\":"}, Lacking::holds, gate);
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
    constexpr View key = "dayAfterConfirm";  // of the later review, when both have one
    const std::size_t at = std::min(find_last(json, "\"" + Text(key)), json.size());
    const Text days = json_value(json.substr(at), key);
    review.later = strip_html_to_text(contents[1]);
    review.later_label = days.empty() ? "追评：" : "确认收货后" + days + "天追加";
  }
  review.sku_in_names =
      rewritten(title_to_file_name(review.sku), {{"&nbsp", "_"}, {"颜色分类"}, {"尺码"}, {";"}});
  review.sku = strip_html_to_text(replace(review.sku, "颜色分类:", ""));
  for (const Text& picture : strings(json, "url")) review.pictures.push_back(full_size(picture));
  review.videos = strings(json, "cloudVideoUrl");
  return review;
}

std::vector<Review> reviews_in(View answer) {
  std::vector<Review> reviews;
  for (const Text& json : entries(replace(answer, "&hellip;", ""), "\"date\":\"", ""))
    reviews.push_back(review_in(json));
  return reviews;
}

}  // namespace

int review_pages(Item& item) {
  if (auction_number(item).empty()) return 0;
  const bool tmall = contains(item.link, "tmall.");
  const Text& answer = ask(item, tmall ? list_address(item, 1, true) : summary_address(item));
  const int total = static_cast<int>(std::clamp(number(json_value(answer, "total")), 0.0, 1e6));
  return std::min((total + reviews_on_page - 1) / reviews_on_page, most_pages);
}

std::vector<Review> review_page(Item& item, int page) {
  item.counter("正在获取评论图\r\n第 " + std::to_string(page) + " 页\r\n已下载 " +
               std::to_string(item.new_files()) + " 个新文件");
  return reviews_in(ask(item, list_address(item, page, item.settings().store.comments.所有评论)));
}
