// Notes on Xiaohongshu: pictures, perhaps a video, and a text, all in one folder.
#include "sites/common/site.h"

namespace {

void write_text(Item& item) {
  const Text text = replace(json_value(item.page, "desc"), "\n", "\r\n");
  item.write(item.folder(), item.title + ".txt", text);
}

}  // namespace

extern const Site download_xiaohongshu_note{
    .key = "xiaohongshu_note",
    .page = {.marker = "images\":[{"},
    .read_page =
        [](Item& item) {
          const Text title = contains(item.page, "<title>") ? piece(item.page, "<title>", "</")
                                                            : json_value(item.page, "headline");
          item.title = rewritten(title, {{"/", "／"}, {"_小红书"}, {"小红书"}});
          item.article_number = item.item_code = na(item.id);
        },
    .article = true,
    .main_videos =
        [](Item& item) {
          const Text address = json_string_behind(item.page, "\"video\":\"");
          return std::vector{Video{address.size() > 10 ? address : "", item.title}};
        },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "images\":[{", "}]"), {.each = "\"original\":\""});
        },
    .extra = write_text,
};
