// Pictures for a keyword, from three sites that search for them.
#include <algorithm>

#include "albums/common/album.h"
#include "toolkit/clock.h"
#include "toolkit/digest.h"
#include "toolkit/pinyin.h"

namespace {

constexpr int last_page = 60;

std::vector<Album> the_keyword(AlbumRun& run) {
  const Text keyword = trim(run.text("keyword"));
  if (keyword.empty()) return {};
  return {{.title = keyword,
           .url = "https://" + run.host("baidu", "image.baidu.com") +
                  "/search?word=" + url_encode(gbk_to_utf8(keyword))}};
}

// The same picture has the same number in each search, so that it isn't saved twice.
Text number_for(const Text& address) {
  const unsigned long digest = std::stoul(md5(http_form(address)).substr(0, 8), nullptr, 16);
  return std::to_string(100000 + digest % 900000);
}

Shot shot_of(const AlbumRun& run, const Text& address, const Text& title) {
  const bool replaces = run.ticked("replace");
  return {.url = address,
          .name = title_to_file_name(title) + (replaces ? "" : number_for(address)),
          .replaces = replaces};
}

std::vector<Shot> found_by_baidu(AlbumRun& run, const Text& keyword, int page) {
  const Text word = url_encode(gbk_to_utf8(keyword));
  const Text answer = run.ask(
      "https://" + run.host("baidu", "image.baidu.com") +
          "/search/acjson?tn=resultjson_com&ipn=rj&ct=201326592&is=&fp=result&queryWord=" + word +
          "&cl=2&lm=-1&ie=utf-8&oe=utf-8&adpicid=&st=-1&z=&ic=0&word=" + word +
          "&s=&se=&tab=&width=0&height=0&face=0&istype=2&qc=&nc=1&fr=&pn=" + std::to_string((page - 1) * 30) +
          "&rn=30&" + std::to_string(current_time_millis()) + "=",
      {"{\"ObjURL\":\"", keyword});
  std::vector<Shot> shots;
  for (const Text& entry : entries(answer, ",{\"ObjURL\":\"", "")) {
    Text title = json_value(entry, "fromPageTitle");
    for (const View tag : {"<strong>", "</strong>"}) title = replace(title, tag, "");
    if (title.empty()) title = keyword + std::to_string(shots.size() + 1);
    shots.push_back(shot_of(run, json_string(entry), title));
  }
  return shots;
}

bool is_all_double_byte(View text) {
  const auto is_high = [](char c) { return static_cast<unsigned char>(c) >= 0x80; };
  return text.size() > 1 && std::ranges::all_of(text, is_high);
}

// Each picture's own page names it; what has another title was found for other reasons.
std::vector<Shot> found_by_58pic(AlbumRun& run, const Text& keyword, int page) {
  const Text site = "http://" + run.host("58pic", "www.58pic.com");
  const Text word = is_all_double_byte(keyword) ? text_to_pinyin(keyword) : url_encode(gbk_to_utf8(keyword));
  std::vector<Text> addresses;
  for (const Text& id : entries(run.ask(site + "/tupian/" + word + "-0-0-" + std::to_string(page) + ".html",
                                        {"card-img\" data-id=\"", keyword}),
                                "card-img\" data-id=\""))
    addresses.push_back(site + "/newpic/" + id + ".html");
  std::vector<Shot> shots;
  int place = 0;
  for (const Text& detail : run.ask_each(addresses, {"g:image\" content=\""})) {
    ++place;
    const Text address = before(text_between_markers(detail, "g:image\" content=\"", "\""), "!");
    Text title = before(text_between_markers(detail, "<title>", "</"), "_");
    if (title.empty()) title = std::to_string(page) + "_" + std::to_string(place);
    if (!address.empty() && contains(title, keyword)) shots.push_back(shot_of(run, address, title));
  }
  return shots;
}

// A picture's title stands in front of its address.
std::vector<Shot> found_by_sogou(AlbumRun& run, const Text& keyword, int page) {
  const std::vector<Text> parts =
      split(run.ask("https://" + run.host("sogou", "pic.sogou.com") +
                        "/pics?query=" + url_encode(gbk_to_utf8(keyword)) +
                        "&mode=1&start=" + std::to_string(page * 48) + "&reqType=ajax&reqFrom=result&tn=0",
                    {"\"pic_url\":\"", "[]"}),
            "\"pic_url\":\"");
  std::vector<Shot> shots;
  for (std::size_t i = 1; i < parts.size(); ++i) {
    const Text address = before(json_string(parts[i]), "!");
    Text title = json_value(parts[i - 1], "title");
    if (title.empty()) title = std::to_string(page) + "_" + std::to_string(i);
    if (!address.empty()) shots.push_back(shot_of(run, address, title));
  }
  return shots;
}

void fetch_pictures(AlbumRun& run, Album& album) {
  run.open(album, {album.title + "_搜图"});
  const auto [first, typed_last] = run.page_range();
  const int last = std::min(typed_last, last_page);
  for (int page = first; run.has_page_of(page, last); ++page) {
    for (const auto found_by_site : {found_by_baidu, found_by_58pic, found_by_sogou}) {
      const int before = run.outcome.new_files;
      run.save(found_by_site(run, album.title, page));
      const int saved = static_cast<int>(number(piece(run.text("saved"), "：", "张")));
      run.change("saved", "已下图： " + std::to_string(saved + run.outcome.new_files - before) + " 张");
    }
    run.pages_done(page - first + 1, last - first + 1);
  }
}

Text log_line(const SavedShot& saved) {
  return "【" + to_text(saved.file.stem()) + "】" + saved.shot.url +
         (saved.end == SavedShot::End::missing ? " 下图失败！" : " 下图成功！");
}

}  // namespace

extern const AlbumSite search_pictures{.key = "search",
                                       .albums = the_keyword,
                                       .fetch = fetch_pictures,
                                       .log_line = log_line,
                                       .new_folder_each_day = true,
                                       .words = {.nothing_to_do = "请输入图片关键词！"}};
