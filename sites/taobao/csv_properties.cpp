#include "sites/taobao/csv_properties.h"

#include <algorithm>
#include <set>

#include "sites/common/csv_package.h"
#include "sites/taobao/page_cuts.h"
#include "sites/taobao/scripted_item.h"
#include "toolkit/clock.h"
#include "toolkit/digest.h"
#include "toolkit/html.h"

namespace {

// Whether a text is a property's number and its value's, as "1627207:28341". Values that the seller added
// have numbers below zero.
bool is_property(View id) {
  const std::size_t colon = std::min(id.find(':'), id.size());
  const auto is_number = [](View part) {
    return !part.empty() && part.find_first_not_of("-0123456789") == View::npos;
  };
  return is_number(id.substr(0, colon)) && is_number(id.substr(std::min(colon + 1, id.size())));
}

std::vector<Text> property_list(View text) {
  std::vector<Text> ids = split(text, ";");
  std::erase_if(ids, [](const Text& id) { return !is_property(id) || id == "-1:-1"; });
  return ids;
}

// Reads the value of an HTML attribute, with or without quotes. The text begins behind the "=".
Text attribute(View text) {
  const bool quoted = text.starts_with('"') || text.starts_with('\'');
  const View value = text.substr(quoted);
  return Text(value.substr(0, quoted ? value.find(text[0]) : value.find_first_of("\" >")));
}

// A name as packages have it. A colon or semicolon would end it there, so wide ones take their place.
Text package_name(View name) {
  return rewritten(decode_entities(name), {{"\""}, {":", "："}, {";", "；"}});
}

Text sale_name(View entry) {
  const std::size_t title = find(entry, "title=");
  const Text name = title == View::npos ? Text{} : attribute(entry.substr(title + 6));
  return package_name(name.empty() ? piece(entry, "<span>", "</span>") : name);
}

Text sale_picture(View entry) {
  const Text told = piece(entry, "url(", "");
  const std::size_t begin = told.starts_with('"') || told.starts_with('\'') ? 1 : 0;
  return full_size(View(told).substr(begin, told.find_first_of("\"')", begin) - begin));
}

// The name by which the service knows a property. It doesn't know those that buyers choose, such as the
// colour.
Text asked_name(const Text& name, const Text& category) {
  if (name == "颜色" || name == "尺码" || name == "颜色分类") return {};
  if (name != "流行元素/工艺") return name;
  return category == "50010850" ? "服装款式细节" : "流行元素";
}

std::vector<JsonMember> listed_facts(View page) {
  std::vector<JsonMember> facts = item_facts(page);
  const Text block =
      rewritten(remove_description_links(text_between_markers(page, "attributes-list\"", "</ul>") +
                                         text_between_markers(page, ">规格参数</td>", "<!--")),
                {{"</th><td>&nbsp;", ":&nbsp;", Case::any}, {"<tr><th>", "\">", Case::any}});
  if (!contains(block, "<li title=")) return facts;
  for (const Text& entry : entries(block, "\">", "<"))
    facts.push_back({before(entry, ":&nbsp;"), decode_numeric_entities(piece(entry, ":&nbsp;", ""))});
  return facts;
}

}  // namespace

std::vector<SaleValue> sale_values(View page) {
  std::vector<SaleValue> values;
  if (const auto scripted = scripted_item(page)) {
    for (const auto& [id, name, picture] : scripted->values)
      values.push_back({id, package_name(name), picture});
    return values;
  }
  for (const Text& entry : entries(replace(page, "data-pv=", "data-value="), "data-value=", "</li>"))
    if (Text id = attribute(entry); is_property(id))
      values.push_back({std::move(id), sale_name(entry), sale_picture(entry)});
  return values;
}

SkuProps sku_props(View page, const Options& price_rule) {
  std::vector<JsonMember> skus = skus_in(page);
  std::reverse(skus.begin(), skus.end());
  const auto scripted = scripted_item(page);
  const double item_price = scripted && scripted->hides_prices ? number(scripted->price) : 0;
  SkuProps props;
  for (const auto& [choices, told] : skus) {
    const std::vector<Text> ids = property_list(choices);
    const double own = number(told), price = own > 0 ? own : item_price;
    if (price <= 0 || ids.empty()) continue;
    props.at_item_price |= own <= 0;
    props.text += apply_price_arithmetic(price, price_rule.price_operation, price_rule.price_operand);
    props.text += ":100::";
    for (const Text& id : ids) props.text += id + ";";
  }
  return props;
}

CategoryProperties category_properties(View page, const PropertyLookup& lookup) {
  CategoryProperties found;
  std::set<Text> written;
  for (const auto& [name, value] : listed_facts(page)) {
    if (value.empty()) continue;
    if (name == "CCC证书编号") {
      found.certificate = value;
      continue;
    }
    for (const Text& id : property_list(lookup(name, value))) {
      if (!id.ends_with(":0")) {
        found.known += id + ";";
      } else if (written.insert(id).second) {
        found.input_ids += before(id, ":") + ",";
        found.input_texts += rewritten(value, {{"&nbsp;", "", Case::any}, {",", "，"}}) + ",";
      }
    }
  }
  return found;
}

PropertyLookup property_service(Item& item, const Text& category) {
  const Text address = item.setting("properties", "");
  const auto key = [&](View part) { return item.setting("properties_key_" + Text(part), ""); };
  const Text front = key("front"), middle = key("middle"), end = key("end");
  bool answers = !address.empty();
  return [=, &item](const Text& property, const Text& value) mutable {
    const Text name = asked_name(property, category);
    const Text words = name == "型号" ? value : replace(value, " ", "&nbsp;");
    Text ids;
    for (const Text& word : split(words, "&nbsp;")) {
      if (name.empty() || !answers) break;
      const Text id = std::to_string(current_time_millis() / 1000);
      const Answer answer =
          item.send({.url = replace(address, "*", std::to_string(random_between(1, 5))) + "?id=" + id +
                            "&name1=" + url_encode(name) + "&name2=" + url_encode(word) +
                            "&code=" + md5(front + id + middle + category + end) + "&cid=" + category});
      answers = answer.ok();  // a service that doesn't answer is asked only once
      ids = answer.body + ids;
    }
    return ids;
  };
}
