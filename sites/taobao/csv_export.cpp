#include "sites/taobao/csv_export.h"

#include <algorithm>

#include "sites/common/item_package.h"
#include "sites/taobao/csv_properties.h"
#include "sites/taobao/main_pictures.h"
#include "sites/taobao/page_cuts.h"
#include "sites/taobao/scripted_item.h"
#include "toolkit/escapes.h"

namespace {

constexpr View usual_category = "124750015";

// Places where pages tell the price. The first one that holds a number counts.
struct PriceForm {
  View begin, end;
  bool on_tmall = false;       // only for Tmall: elsewhere advertisements have "&yen;", too
  bool behind_amount = false;  // the price stands behind an amount: "2,35.00" is 35 each for two or more
};
constexpr PriceForm price_forms[] = {
    {"defaultItemPrice\":\"", "\"", true},
    {"&yen;", "</span>", true},
    {"tb-rmb-num\">", "<"},
    {"priceRange\":[[", "]", false, true},
    {"price-now\">", "<", false, true},
    {"'refPrice':'", "'", false, true},
    {"\"price\":\"", "\""},
    {">&yen;</span>", "<"},
    {"defaultItemPrice\":\"", "\""},
    {"og:product:price\" content=\"", "\""},
    {"price-length-5\">", "<"},
    {"itemprop=\"price\">", "<"},
};

constexpr std::pair<View, View> food_forms[] = {
    {">厂名：", "factory"},
    {">厂址：", "factory_site"},
    {">厂家联系方式：", "contact"},
    {">配料表：", "mix"},
    {">储藏方法：", "plan_storage"},
    {">保质期：", "period"},
    {">食品添加剂：", "food_additive"},
    {">供货商：", "supplier"},
};

constexpr View shop_names[] = {"-淘宝网全球站",  "-淘宝网",        "尽在阿里巴巴", "尽在阿里巴",
                               "尽在阿里",       "- 阿里巴巴",     "-阿里巴巴",    "-tmall.hk天猫国际",
                               "-tmall.com天猫", "-天猫tmall.com", "-京东"};

Text without_blanks(View text) {
  return rewritten(Text(text), {{"&nbsp;"}, {" "}, {"\t"}, {"\r"}, {"\n"}});
}

Text digits_behind(View page, View mark) {
  View rest = page.substr(std::min(find(page, mark), page.size()));
  rest.remove_prefix(std::min(mark.size(), rest.size()));
  return Text(rest.substr(0, rest.find_first_not_of(decimal_digits)));
}

bool is_1688(const Item& item) {
  return contains(item.link, "1688.com");
}

bool is_item_page(const Item& item) {
  if (item.page.empty() || contains(item.link, ".aliexpress.")) return false;
  return contains(item.link, "id=") || contains(item.link, "detail.1688.com") ||
         (contains(item.link, "world.taobao.com") && contains(item.page, "</title>"));
}

bool names_description(View page) {
  return contains_any(page, {"descUrl", "tfsUrl"}, Case::any);
}

bool is_shop_page(View page) {
  return names_description(page) || contains(page, "g_config.dynamicScript(");
}

// The province and city of the seller, such as "浙江杭州".
Text seller_place(Item& item) {
  const View page = item.page;
  if (auto scripted = scripted_item(page)) return std::move(scripted->place);
  if (names_description(page)) {
    const Text region = piece(page, "region\" value=\"", "\"");
    if (!region.empty()) return region;
    const Address details =
        "//" + item.host("mobile_details", "hws.m.taobao.com") + "/cache/wdetail/5.0/?id=" + item.id;
    return json_string_behind(
        item.ask(details + "&ttid=2013@taobao_h5_1.0.0", {"location"}, Lacking::is_fine), "location\":\"");
  }
  if (contains(page, "g_config.dynamicScript(\"")) {
    const Text script = piece(page, "{var b=\"", "\"");
    const Text answer =
        script.empty() ? Text{} : item.ask(script, {"sendCity", "location:"}, Lacking::is_fine);
    const Text city = json_string_behind(answer, "sendCity\":\"");
    return city.empty() ? text_between_markers(answer, "location:'", "'") : city;
  }
  const Text shown = piece(page, "delivery-addr\">", "</span>");
  return without_blanks(shown.empty() ? json_value(page, "location") : shown);
}

// Writes province and city into the row. `told` is a text such as "浙江杭州", "广东省 汕头市" or
// "广西壮族自治区南宁市". A city like 上海 is its own province.
void add_place(PackageRow& row, View told) {
  const Text place = rewritten(
      Text(told), {{"壮族自治区"}, {"回族自治区"}, {"维吾尔自治区"}, {"自治区"}, {"省"}, {"市"}, {" "}});
  const bool is_long = place.starts_with("黑龙江") || place.starts_with("内蒙古");
  const Text province = shorten(place, is_long ? 6 : 4);
  const Text city = place.substr(province.size());
  row["location_state"].text = province;
  row["location_city"].text = city.empty() ? province : city;
}

// The certificates of an item in the form of listing tools. Pages tell only the number of the safety mark.
Text certificates(const Text& safety_mark) {
  return url_encode(R"({ "outlet_field_certification" : "", "outlet_field_inspection_report_1" : "", )"
                    R"("outlet_field_inspection_report_2" : "", "outlet_field_tag_image_1" : "", )"
                    R"("outlet_field_tag_image_2" : "", "var_org_auth_tri_c_code" : ")" +
                    replace(safety_mark, "\"", "") + "\" }");
}

// Adds the pictures of the gallery, then those of the colours, the last colour first.
void add_pictures(PackageRow& row, Item& item, const Path& package, const std::vector<SaleValue>& colours) {
  const Gallery gallery = main_gallery(item.page);
  std::vector<PackagePicture> pictures;
  for (const RemotePicture& picture : gallery.pictures) {
    const Text& url = picture.url;
    pictures.push_back({url, package_picture_name(gallery.named_without_ending ? before(url, ".jpg") : url)});
  }
  for (auto colour = colours.rbegin(); colour != colours.rend(); ++colour)
    pictures.push_back({colour->picture, package_picture_name(colour->picture), colour->id});
  add_package_pictures(item, package, row, pictures);
}

void add_properties(PackageRow& row, Item& item, const std::vector<SaleValue>& values) {
  const Options& options = item.settings().options;
  Text& properties = row["cateProps"].text;
  for (auto value = values.rbegin(); value != values.rend(); ++value) properties += value->id + ";";
  Text safety_mark;
  if (options.category_properties) {
    const CategoryProperties found = category_properties(item.page, property_service(item, row["cid"].text));
    properties += found.known;
    safety_mark = found.certificate;
    if (options.sale_properties && !is_1688(item)) {
      row["inputPids"].text = found.input_ids;
      row["inputValues"].text = found.input_texts;
    }
  }
  row["qualification"].text = certificates(safety_mark);
  if (!options.sale_properties) return;
  if (!is_1688(item)) {
    const auto [skus, at_item_price] = sku_props(item.page, options);
    row["skuProps"].text = skus;
    if (at_item_price) {
      item.outcome.missing.push_back("部分规格的价格");
      item.remark("网页没有显示部分规格的价格，数据包里用了商品价格。");
    }
  }
  for (const SaleValue& value : values)
    if (!value.name.empty()) row["propAlias"].text += value.id + ":" + value.name + ";";
}

void add_shop(PackageRow& row, Item& item) {
  add_place(row, seller_place(item));
  row["user_name"].text = seller_nick(item);
  const auto scripted = scripted_item(item.page);
  if (!scripted && !is_shop_page(item.page)) return;
  const Text category = scripted ? scripted->category : digits_behind(item.page, "%5f");
  const Text shop = scripted ? scripted->shop : digits_behind(item.page, "shopId=");
  row["cid"].text = category.empty() ? Text(usual_category) : category;
  row["seller_cids"] = {shop.empty() ? "0" : shop, true};
}

}  // namespace

Text item_title(View page) {
  Text title = text_between_markers(page, "<title", "</title>");
  title.erase(0, title.find('>') + 1);
  for (const View name : shop_names) title = replace(title, name, "", Case::any);
  return trim(before(title, " - AliExpress"));
}

double item_price(View page) {
  if (const auto scripted = scripted_item(page)) return number(scripted->price);
  // Newer pages of 1688 also have the prices of other items, so the item's own lists come first.
  for (const View list : {"currentPrices", "skuMap"})
    if (const Text own = json_value(page, list); own.starts_with('['))
      if (const double price = number(json_value(own, "price")); price > 0) return price;
  for (const PriceForm& form : price_forms) {
    if (form.on_tmall && !contains(page, "//mdskip.")) continue;
    const Text told = piece(page, form.begin, form.end);
    const double price = number(form.behind_amount && contains(told, ",") ? piece(told, ",", ",") : told);
    if (price > 0) return price;
  }
  for (const View lowest : {"minActivityAmount", "minAmount"})
    if (const double price = number(json_value(json_value(page, lowest), "value")); price > 0) return price;
  return 0;
}

Text seller_nick(const Item& item) {
  if (auto scripted = scripted_item(item.page)) return std::move(scripted->seller);
  Text nick = piece(item.page, "data-nick=\"", "\"");
  if (nick.empty()) nick = piece(item.page, "feedbackFromId':'", "',");
  for (const View key : {"storeName", "sellerLoginId"})  // for AliExpress and newer pages of 1688
    if (nick.empty()) nick = json_value(item.page, key);
  nick = trim(replace(nick, "&nbsp;", ""));
  return decode_entities(contains(nick, "%") ? url_decode(nick) : nick);
}

Text selling_point(View page) {
  Text text = piece(page, "<p class=\"tb-subtitle\">", "</p>");
  if (text.empty()) text = replace(piece(page, "class=\"newp\">", "</p>"), "\"", "");
  text = replace(without_blanks(text), "进货单中暂未添加任何货品", "");
  return contains(text, "<ahref=") ? Text{} : text;
}

Text food_facts(View page) {
  Text facts;
  const auto add = [&](View key, View value) { facts.append(key).append(":").append(value) += ';'; };
  for (const auto& [mark, key] : food_forms)
    if (contains(page, mark)) add(key, text_between_markers(page, mark, "</"));
  for (const auto& [name, value] : item_facts(page))
    for (const auto& [mark, key] : food_forms)
      if (mark == ">" + name + "：") add(key, value);
  const Text made = without_blanks(piece(page, "生产日期:", "</"));
  if (contains(made, "至")) {
    add("product_date_start", before(made, "至"));
    add("product_date_end", piece(made, "至", "至"));
  }
  return facts;
}

void export_data_package(Item& item) {
  const Options& options = item.settings().options;
  if (!options.description_pictures || !is_item_page(item) || !begin_package(item)) return;
  const Path package = package_file(item);
  const std::vector<SaleValue> values = sale_values(item.page);
  PackageRow row = package_row(item);
  const double price = item_price(item.page);
  if (price > 0)
    row["price"].text = item.price =
        apply_price_arithmetic(price, options.price_operation, options.price_operand);
  row["num_id"].text = item.id;
  row["subtitle"].text = selling_point(item.page);
  row["foodparame"].text = food_facts(item.page);
  add_shop(row, item);
  add_properties(row, item, values);
  add_pictures(row, item, package, values);
  write_package_row(item, package, row);
}
