// Juhuasuan: group buying. The description is a script on a server of its own.
#include "sites/common/site.h"

extern const Site download_juhuasuan_item{
    .key = "juhuasuan",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "item_id="); },
    .read_page = [](Item& item) { item.title = text_between_markers(item.page, "<title>", "</title>"); },
    .folder_name = [](Item& item) { return "聚划算" + item.id + "_Kolvane"; },
    .shortcut_name = [](Item& item) { return "聚划算ID：" + item.id; },
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "thumbnails", "</ul>"),
                          {.each = "big=\"", .rewrites = {{"_Q90.jpg"}}});
        },
    .description =
        [](Item& item) {
          const Text server = item.host("description", "osdsc.alicdn.com") + "/";
          const Text path = piece(item.page, server, "\"");
          return path.empty() ? Text{} : item.ask("//" + server + path, {"var desc="});
        },
    .description_rules = {.rewrites = {{"var desc='", "", Case::any}, {"';"}}},
    .records = Records::item,
};
