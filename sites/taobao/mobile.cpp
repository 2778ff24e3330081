#include "sites/taobao/mobile.h"

#include <algorithm>

#include "sites/taobao/description_sources.h"
#include "toolkit/clock.h"
#include "toolkit/html.h"

namespace {

constexpr View modules_mark = "mdv-cfg='[{";

// The interface stands in for it.
const Text& mobile_page(Item& item) {
  return item.ask("https://" + item.host("mobile_page", "detail.m.tmall.com") + "/item.htm?id=" + item.id,
                  {Text(modules_mark), "data-src=\""}, Lacking::is_fine);
}

// Some pages name a description of their own in place of modules.
std::vector<RemotePicture> own_description(Item& item, View page) {
  std::vector<RemotePicture> found;
  for (const View server :
       {"desc.alicdn.com", "descnew.taobao.com", "dsc.taobaocdn.com", "dscnew.taobao.com"}) {
    const Text mark = "//" + item.host("descriptions", server) + "/";
    const Text path = text_between_markers(page, mark, "\"");
    if (path.empty()) continue;
    for (const ShownPicture& picture :
         shown_pictures(description_in(item.ask(mark + path, {"var desc", any_html}))))
      found.push_back({picture.address});
    break;
  }
  return found;
}

// The page's modules name their pictures, and where a click on them leads to.
std::vector<RemotePicture> module_pictures(Item& item, View page) {
  Text modules;
  for (const Text& module : entries(page, modules_mark, "]'")) modules += module;
  if (!contains(modules, "//")) return own_description(item, page);
  return pictures(rewritten(modules, {{"\\/", "/"},
                                      {"\"url\":\"https://", "\"url\":\""},
                                      {"\"url\":\"http://", "\"url\":\""},
                                      {"\"url\":\"//", "\"url\":\""}}));
}

// Made of <img>address</img> and <txt>text</txt>. A text goes with the picture below it.
std::vector<RemotePicture> interface_pictures(Item& item) {
  const Text question = "%7B%22id%22%3A%22" + item.id +
                        "%22%2C%22type%22%3A%220%22%2C%22f%22%3A%22TB1TU8NHXXXXXbKXXXX8qtpFXXX%22%7D";
  // It refuses visitors in one way, and signatures that it doesn't know in another: no later try mends that.
  const Text& answer =
      item.ask("//" + item.host("mobile_interface", "h5api.m.taobao.com") +
                   "/h5/mtop.taobao.detail.getdesc/6.0/?appKey=" + item.setting("mobile_key", "63019062") +
                   "&t=" + std::to_string(current_time_millis()) +
                   "&sign=" + item.setting("mobile_sign", "e41f02bd6a9c3e5870d2f1b94ac06e2d") +
                   "&api=mtop.taobao.detail.getdesc&v=6.0&type=jsonp&dataType=jsonp&timeout=20000&callback="
                   "mtopjsonp1&data=" +
                   question,
               {"\"SUCCESS", "\"pages\":[", "FAIL_SYS_TOKEN", "FAIL_SYS_ILLEGAL", "FAIL_SYS_SIGN"});
  item.outcome.failed += contains(answer, "FAIL_SYS_");
  Text page;
  for (const Text& part : json_items(json_value(answer, "pages"))) page += part;
  std::vector<RemotePicture> found;
  if (page.empty())
    for (const ShownPicture& picture : shown_pictures(json_value(answer, "pcDescContent")))
      found.push_back({picture.address});
  Text text = before(page, "<img");
  for (const Text& part : entries(page, "<img", "")) {
    found.push_back({piece(part, ">", "</"), text});
    text = piece(part, "</img>", "");
  }
  item.mobile_end = text;
  return found;
}

// Those of the gallery come in another size here.
void save_gallery(Item& item, View page) {
  const Path folder = item.folder(Kind::main);
  std::vector<RemoteFile> files;
  for (const Text& address : entries(page, "data-src=\""))
    files.push_back({address, folder, "m" + std::to_string(files.size() + 1) + ".jpg"});
  item.save(files);
}

}  // namespace

std::vector<RemotePicture> mobile_pictures(Item& item) {
  if (item.id.empty()) return {};
  const Text& page = mobile_page(item);
  if (item.settings().options.main_pictures) save_gallery(item, page);
  std::vector<RemotePicture> found = module_pictures(item, page);
  return found.empty() ? interface_pictures(item) : found;
}

std::vector<Video> mobile_videos(Item& item) {
  std::vector<Video> videos;
  if (item.id.empty() || !contains(item.link, ".tmall.")) return videos;
  for (int number = 1; const Text& piece : entries(mobile_page(item), "//cloud.")) {
    const Text address = "//cloud." + before(piece, "?");
    const auto is_same = [&](const Video& video) { return video.url == address; };
    if (std::none_of(videos.begin(), videos.end(), is_same))
      videos.push_back({address, item.id + std::to_string(number) + "_C"});
    ++number;
  }
  return videos;
}
