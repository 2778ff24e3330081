// Ecduo: pictures of the description wait for a script in an attribute of their own.
#include "sites/common/site.h"
#include "toolkit/html.h"
#include "toolkit/links.h"

// Reads the id from the link and the rest from the page, and takes the scripts out of the
// description before its rules are applied.
extern const Site download_ecduo_product{
    .key = "ecduo",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/product/"); },
    .read_page =
        [](Item& item) {
          // X-货源-多商网, X-货源 and X-多商网 all come out as X.
          item.title = rewritten(piece(item.page, "<title>", "</title>"),
                                 {{"-货源-多商网"}, {"-货源"}, {"-多商网"}, {"/", "／"}});
          // The two spaces behind <b> belong to the mark, so the number is found only where the
          // page has both.
          item.article_number = text_between_markers(item.page, "货号： <b>  ", "</b>");
        },
    .beside_others = true,
    .main_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "\"thumblist\"", "</ul>"), {.each = "big=\""});
        },
    .description =
        [](Item& item) { return without_wrapper(inside_div(item.page, "max-width:778px;'>"), "script"); },
    .description_rules = {.late_attribute = "pic", .rewrites = paragraphs_as_lines()},
};
