// Seatent: one page holds everything; pictures of descriptions lie on a server of their own.
#include "sites/common/site.h"

extern const Site download_seatent_item{
    .key = "seatent",
    .read_page = [](Item& item) { item.title = replace(piece(item.page, "<title>", "</"), "海带商城", ""); },
    .folder = Folder::title,
    .main_pictures =
        [](Item& item) {
          return pictures(piece(item.page, "<div class=\"item active\">", "<div class=\"thumb"),
                          {.rewrites = {{"_small", "", Case::any}, {"_thumb", "", Case::any}}});
        },
    .description =
        [](Item& item) {
          const Text server = "//" + item.host("pictures", "img.seatent.com") + "/statics/";
          return rewritten(piece(item.page, "<h4>商品实拍<span></span></h4>", "<p><br/></p>"),
                           {{"\"/statics/", "\"" + server}, {"'/statics/", "'" + server}});
        },
};
