#include "sites/jd/jd.h"

namespace {

Review review_in(View json) {
  const auto own = [&](View key) { return json_member(json, key); };  // the shop's replies have the same keys
  const Text colour = own("productColor"), size = own("productSize");
  Review review{.time = own("creationTime"),
                .content = before(own("content"), "<div"),
                .sku = trim(colour + " " + size),
                .buyer = own("nickname"),
                .sku_in_names = colour + (colour.empty() || size.empty() ? "" : "_") + size};
  for (const Text& picture : json_values(json, "imgUrl"))
    review.pictures.push_back(replace(picture, "n0/s128x96_jfs", "shaidan/jfs"));
  for (const Text& remark : json_values(json, "remark"))
    if (contains(remark, ".mp4")) review.videos.push_back(remark);
  return review;
}

}  // namespace

std::vector<Review> jd_review_page(Item& item, int number) {
  const View score = item.settings().store.comments.所有评论 ? "0" : "4";
  const Text& answer =
      item.ask({.url = "https://" + item.host("reviews", "club.jd.com") +
                       "/comment/productPageComments.action?&productId=" + item.id + "&score=" + Text(score) +
                       "&sortType=5&page=" + std::to_string(number - 1) + "&pageSize=10&isShadowSku=0",
                .headers = {"Referer: " + item.link, "Cache-Control: no-cache"},
                .cookies = "user-key=" + jd_visitor_number(item)},
               {"\"comments\""}, Lacking::told);
  if (answer.empty()) item.remark("没有取到评论，可能要先登录京东。");
  const Text list = rewritten(answer, {{"&hellip;"}, {"hellip;"}, {"&amp;", "&"}});
  std::vector<Review> reviews;
  for (const Text& json : json_items(json_value(list, "comments"))) reviews.push_back(review_in(json));
  return reviews;
}
