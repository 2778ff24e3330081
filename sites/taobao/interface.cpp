#include "sites/taobao/interface.h"

#include <algorithm>

#include "sites/taobao/scripted_item.h"
#include "visit/alibaba.h"

namespace {

Text html_of(View part) {
  const Text picture = json_value(part, "picUrl");
  return json_value(part, "text") + (picture.empty() ? Text{} : picture_lines({{full_size(picture)}}));
}

}  // namespace

const Text& ask_interface(Item& item, const Question& question, View what) {
  const auto& [name, version, values, mark, members] = question;
  Marks marks = alibaba_answers;
  marks.push_back(mark);
  if (members) std::erase(marks, "FAIL_SYS_SESSION_");
  const Text host = item.host("mobile_interface", "h5api.m.taobao.com");
  const Text& answer =
      item.ask(alibaba_question(host, name, version, values), marks,
               what.empty() ? Lacking::is_fine : Lacking::holds, members.value_or(alibaba_gate()));
  if (what.empty()) return answer;
  if (answer.empty()) item.remark("没有取到" + Text(what) + "，可能要先登录或完成验证。");
  if (is_closed_way(answer)) item.remark("商店没有提供" + Text(what) + "。");
  return answer;
}

bool is_answered(View answer) {
  return !answer.empty() && !is_closed_way(answer);
}

const Text& ask_description(Item& item, View what) {
  static const Text none;
  const auto scripted = scripted_item(item.page);
  if (scripted && scripted->restricted) {
    item.lacks_for_now("淘宝暂时不显示商品描述，请过几小时再试。");
    return none;
  }
  return ask_interface(
      item,
      {"mtop.taobao.detail.getdesc", "7.0",
       R"({"id":")" + item.id + R"(","detail_v":"3.3.0","preferWireless":"true"})", "\"components\""},
      what);
}

Text description_in_parts(View answer) {
  const Text all = json_value(answer, "components");
  const std::vector<JsonMember> parts = json_members(json_value(all, "componentData"));
  Text html;
  for (const Text& place : json_items(json_value(all, "layout"))) {
    const auto part = std::ranges::find(parts, json_value(place, "ID"), &JsonMember::key);
    if (part != parts.end()) html += html_of(part->value);
  }
  if (html.empty())
    for (const JsonMember& part : parts) html += html_of(part.value);
  return html;
}
