// Previews of the newest shop templates, in three kinds. No site for them is known: the user names its hosts
// in 网址设置.
#include <algorithm>

#include "albums/common/album.h"

namespace {

constexpr int templates_a_page = 20;

bool describes_items(const AlbumRun& run) {
  return run.text("kind") == "描述页";
}

// The host of the chosen kind; "": the user has named none.
Text gallery(const AlbumRun& run) {
  if (describes_items(run)) return run.setting("descriptions", "");
  const Text domain = run.setting("domain", "");
  return domain.empty() ? domain : (run.text("kind") == "手机端" ? "zxm." : "zx.") + domain;
}

constexpr View no_gallery = "还没有设置模板网站的网址，请在设置文件的“网址设置”中填写 templates.domain。";

void count_templates(AlbumRun& run) {
  const Text host = gallery(run);
  if (host.empty()) return run.status(no_gallery);
  const bool items = describes_items(run);
  const Text total = items ? "total" : "nums";
  const Text list = run.ask(
      "http://" + host + (items ? "/tpllist?pagesize=16&page=1" : "/list?pagesize=1&page=1"), {total});
  const Text count = number_text(number(json_value(list, total)));
  run.change("count", count);
  run.change("newest", count);
  run.status({});
}

std::vector<Album> the_chosen_kind(AlbumRun& run) {
  if (gallery(run).empty()) {
    run.refuse(no_gallery);
    return {};
  }
  const int count = run.number("count"), newest = run.number("newest");
  if (newest < 1 || newest > count) run.change("newest", std::to_string(count));
  return {{.title = run.text("kind"), .count = run.text("newest"), .url = run.text("kind")}};
}

// Each template is a JSON object, whose name may stand on either side of the picture.
std::vector<Shot> shots_in(const AlbumRun& run, const Text& list, const Text& fallback) {
  std::vector<Shot> shots;
  for (const Text& entry : entries(list, "thumbnail\":\"", "")) {
    Text address = json_string(entry);
    if (!address.starts_with("http") && !address.starts_with("//"))
      address = "http://" + run.setting("descriptions", gallery(run)) + address;
    const Text name = json_value(entry, "name");
    shots.push_back(
        {.url = address, .name = name.empty() ? fallback + std::to_string(shots.size() + 1) : name});
  }
  return shots;
}

void fetch_kind(AlbumRun& run, Album& kind) {
  run.open(kind, {"淘宝店铺装修模板_Kolvane", kind.title});
  const std::size_t wanted = static_cast<std::size_t>(number(kind.count));
  const Text pages = std::to_string(wanted / templates_a_page + 1);
  const Text list = "http://" + gallery(run) +
                    (describes_items(run) ? "/tpllist?pagesize=20&page=" : "/list?pagesize=20&page=");
  std::size_t found = 0;
  for (int number = 1; found < wanted && run.has_page(number); ++number) {
    const Text place = std::to_string(number);
    std::vector<Shot> shots =
        shots_in(run, run.ask(list + place, {"thumbnail\":\"", "[]"}), pages + "_" + place + "_");
    shots.resize(std::min(shots.size(), wanted - found));
    found += shots.size();
    run.save(shots);
  }
}

Text log_line(const SavedShot& saved) {
  using End = SavedShot::End;
  const Text end = saved.end == End::kept    ? " 已存在。"
                   : saved.end == End::saved ? " 已下图成功！"
                                             : " 下图失败！";
  return std::to_string(saved.number) + "、" + to_text(saved.file.filename()) + end;
}

void write_end(AlbumRun& run) {
  run.log("--------------完成任务--------------");
}

void open_gallery(AlbumRun& run) {
  const Text host = gallery(run);
  if (host.empty()) return run.refuse(no_gallery);
  run.open_page("http://" + host + "/listpage/");
}

}  // namespace

extern const AlbumSite download_shop_templates{.key = "templates",
                                               .list = count_templates,
                                               .visit = open_gallery,
                                               .albums = the_chosen_kind,
                                               .fetch = fetch_kind,
                                               .end = write_end,
                                               .log_line = log_line,
                                               .keeps_files = true,
                                               .words = {.list_lacks = "模板网站打不开，请检查网络！"}};
