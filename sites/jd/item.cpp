// JD, also for goods from abroad (jd.hk).
#include <set>

#include "sites/common/item_package.h"
#include "sites/common/site.h"
#include "sites/jd/jd.h"
#include "toolkit/clock.h"
#include "toolkit/links.h"
#include "visit/refusals.h"

namespace {

constexpr char page_mark[] = "pageConfig", check_hint[] = "请完成京东验证，商品显示后本窗口会自动关闭";

// JD may show it in place of any page.
const Gate check{.stands = is_check, .show = [](View) {
                   return PageRequest{{}, {.ready = std::not_fn(is_check), .hint = check_hint}};
                 }};

// The item's number out of its link; "": the link leads to the page of a shop.
Text item_id(View link) {
  const Text name = before(last_part(link), ".html");
  return contains(name, "index-") ? Text{} : name;
}

Text item_title(View page) {
  const Text name = piece(piece(page, "p-info lh", "</div"), "p-name\">", "</div");
  const Text title = before(contains(name, "\">") ? piece(name, "\">", "</div") : name, "<");
  return title.empty() ? text_between_markers(page, "<title>", "</title>") : title;
}

Text shop_name(View page) {
  for (const View mark : {"jd.com' target='_blank'>", "jd.hk' target='_blank'>"})
    if (const Text name = text_between_markers(page, mark, "</"); !name.empty()) return name;
  const Text name = find_text_from_end(page, "'>店铺：", "title='");
  return name.empty() ? text_between_markers(page, "dianpuname1\">", "</") : name;
}

// The title as records and data packages show it.
Text told_title(const Item& item, const Text& title) {
  return item.settings().store.records.raw_titles ? decode_entities(title) : title_to_file_name(title);
}

void read_page(Item& item) {
  // JD shows a login, or its front page in place of an item that is gone.
  if (!item.outcome.page_found || !contains(before(item.page_address, "?"), item.id)) return item.give_up();
  if (jd_page_is_shell(item)) {
    jd_read_phone_page(item);
  } else {
    item.title = item_title(item.page);
    item.shop_name = shop_name(item.page);
  }
  item.record_title = told_title(item, item.title);
  item.article_number = text_between_markers(item.page, ">货号：", "</");
  item.item_code = "无编码";
}

std::vector<Video> video(Item& item, View key, const Text& question, View application, View name) {
  const Text id = json_value(item.page, key);
  if (id.empty()) return {};
  const Text& answer = jd_ask(
      item, "videos",
      {.url = "//" + item.host("videos", "c.3.cn") + "/tencent/" + question + "&vid=" + id +
              "&type=1&from=1&appid=" + Text(application) + "&_=" + std::to_string(current_time_millis())},
      {"playUrl", "({})", "\"601\"", "\"code\":601"});
  if (answer.empty()) item.remark("没有取到视频，可能要先登录京东。");
  if (!answer.empty() && !contains(answer, "playUrl")) item.count_missing();
  return {{json_value(answer, "playUrl"), item.id + Text(name)}};
}

double price(Item& item) {
  const Text& page = jd_phone_page(item, item.id, Lacking::is_fine);
  const double lowest = number(trim(json_value(page, "tpp")));
  return lowest > 0 ? lowest : number(trim(json_value(page, "p")));
}

// The main pictures that were saved. When the user wants none, the package names those of the page.
std::vector<PackagePicture> package_pictures(Item& item) {
  std::set<Text> urls;
  std::vector<PackagePicture> pictures;
  const auto add = [&](const Text& url) {
    if (urls.insert(url).second) pictures.push_back({url, package_picture_name(url)});
  };
  if (item.settings().options.main_pictures) {
    for (const SavedPicture& picture : item.saved())
      if (picture.kind == Kind::main && !picture.file.empty() && !picture.repeated) add(picture.url);
  } else {
    for (const RemotePicture& picture : jd_main_pictures(item)) add(picture.url);
  }
  return pictures;
}

void export_data_package(Item& item) {
  if (item.id.empty() || !begin_package(item)) return;
  const Options& options = item.settings().options;
  const Path package = package_file(item);
  PackageRow row = package_row(item);
  if (!jd_page_is_shell(item))
    row["title"].text = told_title(item, text_between_markers(item.page, "<title>", "</title>"));
  if (const double told = price(item); told > 0)
    row["price"].text = item.price =
        apply_price_arithmetic(told, options.price_operation, options.price_operand);
  row["cateProps"].text = "1:0";
  row["inputPids"].text = "20000";
  row["inputValues"].text = " ";
  add_package_pictures(item, package, row, package_pictures(item));
  write_package_row(item, package, row);
}

}  // namespace

const Text& jd_ask(Item& item, View kind, const Request& request, const Marks& marks, Lacking lacking) {
  static const Text none;
  Text& refusals = item.value(kind);
  const bool is_own = contains(request.url, item.id);  // the item's own answers are needed again
  if (number(refusals) > 0 && !is_own) return none;
  const Text& answer = item.ask(request, marks, lacking, check);
  const bool refused = item.may_answer_later(request.url);
  refusals = refused ? number_text(number(refusals) + 1) : "-1";  // an answer makes up for one refusal
  return answer;
}

const Text& jd_visitor_number(Item& item) {
  Text& number = item.value("visitor");
  if (!number.empty()) return number;
  number = random_digit_string(8);
  for (const int digits : {4, 4, 4, 12}) number += "-" + random_digit_string(digits);
  return number;
}

extern const Site download_jd_item{
    .key = "jd",
    .prepare = [](Item& item) { item.id = item_id(item.link); },
    .page = {.marks = {page_mark}},
    .read_page = read_page,
    .names = Names::numbered,
    .main_videos =
        [](Item& item) { return video(item, "mainVideoId", "video_v3?callback=jQuery4841425", "24", "_A"); },
    .main_pictures = jd_main_pictures,
    .sku_pictures = jd_sku_pictures,
    .sku = {.number = SkuRules::Number::front, .galleries_beside_pictures = true},
    .colour_gallery = jd_colour_gallery,
    .mobile_pictures = jd_mobile_pictures,
    .description_videos =
        [](Item& item) { return video(item, "infoVideoId", "video_v2?callback=jQuery9026513", "16", "_B"); },
    .description = jd_description,
    .description_rules = {.digits = 4, .size_filter_alone = true},
    .reviews = {.page = jd_review_page, .empty_pages = 5, .pause = std::chrono::seconds(5)},
    .extra = export_data_package,
    .records = Records::item_and_batch,
};
