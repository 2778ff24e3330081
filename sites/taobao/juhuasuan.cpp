// Juhuasuan: group buying of Taobao's items. The description is a script on a server of its own.
#include "sites/sites.h"
#include "toolkit/item_links.h"

namespace {

const Site group_buying{
    .key = "juhuasuan",
    .prepare = [](Item& item) { item.id = item_number(item.link); },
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

// Whether Juhuasuan, which shows no such item, is only busy.
bool may_show_it_later(const ItemRun& run) {
  const Text& link = run.batch.current_link;
  if (run.sites->rests(link)) return true;
  const Answer answer = run.http.send({.url = Address::own(link)}, run.stop);
  return !answer.ok() && !answer.gone() && !answer.refused();
}

}  // namespace

// Taobao may still sell what Juhuasuan no longer shows.
Outcome download_juhuasuan_item(const ItemRun& run) {
  const Outcome outcome = run_item(group_buying, run);
  const Text id = item_number(run.batch.current_link);
  if (outcome.page_found || id.empty() || may_show_it_later(run)) return outcome;
  BatchRunState batch = run.batch;
  batch.current_link = "https://item.taobao.com/item.htm?id=" + id;
  return download_taobao_family_item({run, run.folders, run.tables, batch});
}
