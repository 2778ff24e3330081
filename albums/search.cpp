// Pictures for a keyword, from three sites that search for them.
#include <algorithm>

#include "albums/common/album.h"
#include "toolkit/digest.h"
#include "toolkit/pinyin.h"

namespace {

constexpr int last_page = 60;

std::vector<Album> the_keyword(AlbumRun& run) {
  const Text keyword = trim(run.text("keyword"));
  if (keyword.empty()) return {};
  return {{.title = keyword,
           .url = "https://" + run.host("baidu", "image.baidu.com") + "/search?word=" + url_encode(keyword)}};
}

// A number made of the picture's address. Each search gives a picture the same number, so that it isn't saved
// twice.
Text number_for(const Text& address) {
  const unsigned long digest = std::stoul(md5_of_text(http_form(address)).substr(0, 8), nullptr, 16);
  return std::to_string(100000 + digest % 900000);
}

// `addresses` are those of one picture, the largest size first.
Shot shot_of(const AlbumRun& run, const std::vector<Text>& addresses, const Text& title, View ending = {}) {
  const bool replaces = run.ticked("replace");
  const Text address = before(addresses[0], "?sec=");  // A signature that changes stands behind "?sec=".
  return {.url = address,
          .from = addresses,
          .name = title_to_file_name(title) + (replaces ? "" : number_for(address)),
          .ending = Text(ending),
          .replaces = replaces};
}

// Whether the user has passed the check: then the page shows what the search has found.
bool shows_pictures(View page) {
  return contains_any(page,
                      {"\"data\":[", "\"searchList\":[", "card-img\" data-id=\"", "a_data-original=\""});
}

const Gate check{.stands =
                     [](View page) {
                       return contains_any(page, {"百度安全验证", "antispider"});
                     },
                 .show =
                     [](View) {
                       return PageRequest{{}, {.ready = shows_pictures, .hint = "请按提示登录或完成验证"}};
                     }};

// Returns "" when the site has no such page, or doesn't give it.
Text ask(AlbumRun& run, const Text& site, const Request& request, const Marks& marks) {
  Reading reading = run.read(request, marks, request.is_page ? gate_of_page(check) : check);
  if (reading.text.empty() && !reading.answer.gone() && !run.stop_asked()) {
    Text& sites = run.value("refusing");
    sites += (sites.empty() ? "" : "、") + site;
    run.lacks_something(sites + "没有给出全部结果。");
  }
  return std::move(reading.text);
}

std::vector<Shot> found_by_baidu(AlbumRun& run, const Text& keyword, int page) {
  const Address site = "https://" + run.host("baidu", "image.baidu.com") + "/";
  if (run.is_new(site)) run.send({.url = site});  // The site answers only visitors who have its cookie.
  const Text answer =
      ask(run, "百度图片",
          {.url = site + "search/acjson?tn=resultjson_com&ipn=rj&word=" + url_encode(keyword) +
                  "&pn=" + std::to_string((page - 1) * 30) + "&rn=30&nc=1&ie=utf-8&oe=utf-8",
           .headers = {"Referer: " + site}},
          {"\"data\":["});
  std::vector<Shot> shots;
  for (const Text& entry : json_items(json_value(answer, "data"))) {
    const std::vector<Text> addresses = addresses_in(entry, {"ObjURL", "middleURL", "thumbURL"});
    if (addresses.empty()) continue;  // The last entry is always empty.
    Text title = json_value(entry, "fromPageTitle");
    for (const View tag : {"<strong>", "</strong>"}) title = replace(title, tag, "");
    if (title.empty()) title = keyword + std::to_string(shots.size() + 1);
    shots.push_back(
        shot_of(run, addresses, title, picture_extension_from_url("." + json_value(entry, "type"))));
  }
  return shots;
}

bool is_all_double_byte(View text) {
  const auto is_high = [](char c) { return static_cast<unsigned char>(c) >= 0x80; };
  return !text.empty() && fits_gbk(text) && std::ranges::all_of(text, is_high);
}

// Each picture's own page has its title. A picture without the keyword in its title is left out.
std::vector<Shot> pictures_of_pages(AlbumRun& run, const std::vector<Address>& addresses,
                                    const Text& keyword) {
  std::vector<Shot> shots;
  for (const Text& detail : run.ask_each(addresses, {"g:image\" content=\""})) {
    const Text address = before(text_between_markers(detail, "g:image\" content=\"", "\""), "!");
    const Text title = before(text_between_markers(detail, "<title>", "</"), "_");
    const bool fits = !address.empty() && contains(title, keyword);
    shots.push_back(fits ? shot_of(run, {address}, title) : Shot{});
  }
  return shots;
}

std::vector<Shot> found_by_58pic(AlbumRun& run, const Text& keyword, int page) {
  const Address site = "https://" + run.host("58pic", "www.58pic.com");
  const Text word = is_all_double_byte(keyword) ? text_to_pinyin(keyword) : url_encode(keyword);
  const Text list =
      ask(run, "千图网",
          {.url = site + "/tupian/" + word + "-0-0-" + std::to_string(page) + ".html", .is_page = true},
          {"card-img\" data-id=\"", "a_data-original=\"", keyword});
  std::vector<Address> pages;
  for (const Text& id : entries(list, "card-img\" data-id=\""))
    pages.push_back(site + "/newpic/" + id + ".html");
  if (!pages.empty()) return pictures_of_pages(run, pages, keyword);
  std::vector<Shot> shots;
  for (const Text& found : entries(list, "a_data-original=\"")) {
    const Text small = complete_address(site, found);
    const Text title = keyword + std::to_string(page) + "_" + std::to_string(shots.size() + 1);
    shots.push_back(shot_of(run, {before(small, "!") + "!w1024_webp", small}, title));
  }
  return shots;
}

std::vector<Shot> found_by_sogou(AlbumRun& run, const Text& keyword, int page) {
  const Text answer =
      ask(run, "搜狗图片",
          {.url = "https://" + run.host("sogou", "pic.sogou.com") + "/pics?query=" + url_encode(keyword) +
                  "&start=" + std::to_string((page - 1) * 48),
           .is_page = true},
          {"\"searchList\":["});
  std::vector<Shot> shots;
  for (const Text& entry : json_items(json_value(json_value(answer, "searchList"), "searchList"))) {
    // The site that shows the picture may be gone; the search has a copy.
    const std::vector<Text> addresses = addresses_in(entry, {"oriPicUrl", "picUrl"});
    Text title = json_value(entry, "title");
    if (title.empty()) title = std::to_string(page) + "_" + std::to_string(shots.size() + 1);
    if (!addresses.empty()) shots.push_back(shot_of(run, addresses, title));
  }
  return shots;
}

void fetch_pictures(AlbumRun& run, Album& album) {
  run.open(album, {album.title + "_搜图"});
  const auto [first, typed_last] = run.page_range();
  const int last = std::min(typed_last, last_page);
  std::vector searches{found_by_baidu, found_by_58pic, found_by_sogou};
  for (int page = first; page <= last && !searches.empty() && run.going(); ++page) {
    std::erase_if(searches, [&](const auto found_by_site) {
      const int before = run.outcome.new_files;
      const std::vector<Shot> shots = found_by_site(run, album.title, page);
      run.save(shots);
      const int saved = static_cast<int>(number(piece(run.text("saved"), "：", "张")));
      run.change("saved", "已下图： " + std::to_string(saved + run.outcome.new_files - before) + " 张");
      return shots.empty();  // After an empty page this site is not asked any more.
    });
    run.pages_done(page - first + 1, last - first + 1);
  }
}

Text log_line(const SavedShot& saved) {
  return "【" + to_text(saved.file.stem()) + "】" + saved.shot.from[0] +
         (saved.end == SavedShot::End::missing ? " 下图失败！" : " 下图成功！");
}

}  // namespace

extern const AlbumSite search_pictures{.key = "search",
                                       .albums = the_keyword,
                                       .fetch = fetch_pictures,
                                       .log_line = log_line,
                                       .new_folder_each_day = true,
                                       .words = {.nothing_to_do = "请输入图片关键词！"}};
