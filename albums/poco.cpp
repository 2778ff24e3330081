// POCO: works, one number after the other. A number without a work is passed over.
#include "albums/common/album.h"

namespace {

Text work_address(const AlbumRun& run, const Text& id) {
  return "http://" + run.host("site", "www.poco.cn") + "/works/detail?works_id=" + id;
}

std::vector<Album> works(AlbumRun& run) {
  const long first = static_cast<long>(number(run.text("first_id")));
  std::vector<Album> albums;
  if (first < 1) {
    run.refuse("请输入正确的相册ID！如：" + work_address(run, "20453559") + " 只要输入：20453559");
    return albums;
  }
  for (long id = first; id < first + run.number("how_many"); ++id)
    albums.push_back({.title = std::to_string(id), .url = work_address(run, std::to_string(id))});
  run.log_time("开始下图");
  return albums;
}

// The address of the largest size that the site shows.
Text large_picture(Text address) {
  for (const View ending : {".jpg", ".png", ".gif"})
    address = replace(address, ending, "_W1920" + Text(ending), Case::any);
  return address;
}

void fetch_work(AlbumRun& run, Album& work) {
  const Text page = run.ask_page(work.url, {"<img data-src=\"//", "POCO摄影网"});
  const std::vector<Text> pictures = entries(page, "<img data-src=\"//");
  if (pictures.empty()) return;
  if (const Text title = text_between_markers(page, "<h1>标题：", "</"); !title.empty()) work.title = title;
  work.count = std::to_string(pictures.size());
  run.open(work, {name_of(work) + "_" + work.count + "P"});
  std::vector<Shot> shots;
  for (const Text& picture : pictures)
    shots.push_back({.url = large_picture("//" + picture), .name = std::to_string(shots.size() + 1)});
  run.save(shots);
}

Text log_line(const SavedShot& saved) {
  return path_in_text(saved.file) + (saved.end == SavedShot::End::missing ? " 下图失败！" : " 下图成功！");
}

void write_end(AlbumRun& run) {
  run.log_time("下图完毕");
}

}  // namespace

extern const AlbumSite download_poco_albums{.key = "poco",
                                            .albums = works,
                                            .fetch = fetch_work,
                                            .end = write_end,
                                            .log_line = log_line,
                                            .words = {.all_done = "全部下载完成！", .gone = ""}};
