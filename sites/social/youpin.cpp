// Xiaomi Youpin: one interface tells everything about an item, and another one gives its description, so its
// page isn't read.
#include "sites/common/site.h"
#include "toolkit/html.h"

namespace {

Address address(const Item& item, View path) {
  return "https://" + item.host("interface") + Text(path);
}

Request item_request(Item& item) {
  if (number(item.id) <= 0) return {};
  const Text id = "\"" + item.id + "\"";
  const Text questions =
      R"({"detail":{"model":"Shopv2","action":"getDetail","parameters":{"gid":)" + id +
      R"(}},"comment":{"model":"Comment","action":"getList","parameters":{"goods_id":)" + id +
      R"(,"orderby":"1","pageindex":"0","pagesize":3}},"activity":{"model":"Activity","action":"getAct",)" +
      R"("parameters":{"gid":)" + id + "}}}";
  return {.url = address(item, "/app/shop/pipe"), .post = true, .body = "data=" + url_encode(questions)};
}

// The parts of the description; "": it is a page of its own.
Text content(Item& item) {
  const Text id = before(before(piece(item.page, "content?id=", "\""), "&"), "\\");
  if (id.empty()) return {};
  const Text& answer = item.ask(address(item, "/app/shop/content?id=" + id + "&f=json"), {"\"type\":", "[]"});
  return answer.empty() ? "{}" : replace(answer, "\\/", "/");
}

// The cover is saved as number 0, because the pictures of the album begin at 1.
void save_cover(Item& item) {
  if (!item.settings().options.main_pictures) return;
  const Text cover = json_value(item.page, "img800");
  const Text name = "0" + item.name_suffix() + picture_extension_from_url(cover);
  item.save({cover, item.folder(Kind::main), name});
}

}  // namespace

extern const Site download_xiaomi_youpin_item{
    .key = "youpin",
    .prepare = [](Item& item) { item.id = id_in_link(item.link, "gid="); },
    .page = {.request = item_request},
    .read_page =
        [](Item& item) {
          item.title = rewritten(json_value(item.page, "name"), {{"/", "／"}, {"  "}});
          item.article_number = item.item_code = item.id;
        },
    .beside_others = true,
    .main_pictures = [](Item& item) { return pictures(replace(json_value(item.page, "album"), "\\", "")); },
    .description_videos =
        [](Item& item) {
          const Text video = find_text_from_end(content(item), ".mp4", "//");
          return std::vector{Video{video.empty() ? "" : "//" + video + ".mp4", item.title}};
        },
    .description =
        [](Item& item) {
          if (const Text answer = content(item); !answer.empty()) {
            return picture_lines(pictures(answer, {.each = "src\":\""}));
          }
          const Text page = json_value(item.page, "url");
          return page.empty() ? Text{}
                              : remove_scripts(piece(item.ask(page, {any_html}), "<body>", "</body>"));
        },
    .description_rules = {.late_attribute = "data-src"},
    .extra = save_cover,
};
