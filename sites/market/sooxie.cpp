// Sooxie: a shoe market. The shop's title line, where there is one, is better than the page's title.
#include "sites/common/site.h"
#include "toolkit/html.h"

extern const Site download_sooxie_item{
    .key = "sooxie",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "/detail/", ".sooxie.com/"); },
    .read_page =
        [](Item& item) {
          Text title = text_between_markers(item.page, "infoline bline\">", "</");
          if (title_to_file_name(title).empty())
            title = before(piece(item.page, "<title>", "</"), "-详细信息");
          item.title = rewritten(title, {{"/", "／"}, {"详细信息"}});
          item.article_number = item.item_code = text_between_markers(item.page, ";\">货号：", "</");
        },
    .placeholders = {"bigload.gif"},
    .main_videos =
        [](Item& item) {
          const Text video = text_between_markers(item.page, "object data=\"", "\"");
          return std::vector{Video{
              video.empty() ? text_between_markers(item.page, "source src=\"", "\"") : video, item.title}};
        },
    .main_pictures =
        [](Item& item) {
          return pictures(text_between_markers(item.page, "<!--缩图开始-->", "<!--缩图结束-->"),
                          {.each = "bimg='", .end = "'", .rewrites = {{"!/format/webp", "!/format/jpg"}}});
        },
    .description = [](Item& item) { return inside_div(item.page, "prodetails\">"); },
    .description_rules = {.late_attribute = "data-url",
                          .rewrites = {{"!/format/webp", "!/format/jpg"}},
                          .pages = DescriptionRules::Pages::picture_lines,
                          .own_schemes = true},
};
