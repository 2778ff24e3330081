// Notes on Xiaohongshu: pictures, perhaps a video, and a text, all in one folder.
#include "sites/common/site.h"

namespace {

// The data of the note. Newer pages hold other things beside it, and may even hold other notes without this
// one.
Text note_in(View page) {
  if (!contains(page, "noteDetailMap")) return Text(page);
  for (const Text& entry : json_items(json_value(page, "noteDetailMap")))
    if (const Text note = json_value(entry, "note"); contains(note, "\"imageList\"")) return note;
  return {};
}

std::vector<Video> video(Item& item) {
  Text address = json_string_behind(item.page, "\"video\":\"");
  const Text film = json_value(note_in(item.page), "video");
  for (const Text& format : {json_value(film, "h264"), film})
    if (address.size() <= 10) address = json_value(format, "masterUrl");
  return {{address, item.title}};
}

std::vector<RemotePicture> main_pictures(Item& item) {
  auto found = pictures(piece(item.page, "images\":[{", "}]"), {.each = "\"original\":\""});
  if (found.empty()) found = pictures_at(json_values(note_in(item.page), "urlDefault"));
  return found;
}

void write_text(Item& item) {
  const Text text = replace(json_value(note_in(item.page), "desc"), "\n", "\r\n");
  item.write(item.folder(), item.title + ".txt", text);
}

}  // namespace

extern const Site download_xiaohongshu_note{
    .key = "xiaohongshu_note",
    .read_page =
        [](Item& item) {
          const Text title = contains(item.page, "<title>") ? piece(item.page, "<title>", "</")
                                                            : json_value(item.page, "headline");
          item.title = rewritten(title, {{"/", "／"}, {" - 小红书"}, {"_小红书"}, {"小红书"}});
          item.article_number = item.item_code = na(item.id);
        },
    .article = true,
    .main_videos = video,
    .main_pictures = main_pictures,
    .extra = write_text,
};
