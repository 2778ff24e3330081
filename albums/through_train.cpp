// Taobao's "through-train" ads: a search for each keyword, and a row for each ad with its price, buyers and
// shop.
#include "albums/common/album.h"
#include "toolkit/encoding.h"

namespace {

constexpr int ads_a_page = 200;  // A page has at most so many ads.

std::vector<Album> keywords(AlbumRun& run) {
  const Text typed = remove_duplicate_lines(run.text("address"));
  run.change("address", typed);
  std::vector<Album> keywords;
  for (const Text& line : lines(typed))
    if (const Text keyword = trim(line); !keyword.empty())
      keywords.push_back({.title = keyword,
                          .url = "https://" + run.host("site", "re.taobao.com") + "/search?keyword=" +
                                 url_encode(keyword) + "&frontcatid=&isinner=1&_input_charset=utf-8"});
  if (!keywords.empty()) run.clear_rows();
  const auto [first, last] = run.page_range();
  const std::size_t most = keywords.size() * static_cast<std::size_t>(last - first + 1) * ads_a_page;
  run.value("digits") = std::to_string(std::to_string(most).size());
  return keywords;
}

Shot shot_of(AlbumRun& run, const Text& ad) {
  Text& latest = run.value("ads");
  const int place = static_cast<int>(number(latest)) + 1;
  latest = std::to_string(place);
  const int digits = static_cast<int>(number(run.value("digits")));
  const Text title = text_between_markers(ad, "title=\"", "\"");
  return {.url = replace(before(ad, "\""), "_260x260.jpg", ""),
          .name = padded(place, digits) + "_" + title_to_file_name(title),
          .row = Album{.title = title,
                       .more = {{"price", text_between_markers(ad, "&yen; <strong>", "</")},
                                {"buyers", text_between_markers(ad, "payNum\">", "人")},
                                {"shop", text_between_markers(ad, "shopNick\">", "</")}}}};
}

void fetch_keyword(AlbumRun& run, Album& keyword) {
  run.open(keyword, {run.dated_folder("直通车图片"), keyword.title});
  const auto [first, last] = run.page_range();
  for (int page = first; page <= last && run.going(); ++page) {
    run.status("正在下载：" + keyword.title + " （第 " + std::to_string(page) + " 页）");
    std::vector<Shot> shots;
    // A page without ads counts as an answer, too: it still repeats the keyword.
    const Text ads = run.ask_page(keyword.url + "&page=" + std::to_string(page - 1),
                                  {"data-ks-lazyload=\"", keyword.title});
    for (const Text& ad : entries(ads, "data-ks-lazyload=\"", "")) shots.push_back(shot_of(run, ad));
    run.save(shots);
    run.pages_done(page - first + 1, last - first + 1);
    run.wait(std::chrono::milliseconds(500));
  }
}

}  // namespace

extern const AlbumSite download_through_train_pictures{
    .key = "ads",
    .albums = keywords,
    .fetch = fetch_keyword,
    .new_folder_each_day = true,
    .words = {.nothing_to_do = "请先输入要搜索的关键字或关键词，每行一个关键词。",
              .all_done = "已完成下载",
              .all_stopped = "已停止下载"}};
