#include "collect/link_check.h"

#include <algorithm>

#include "collect/routes.h"
#include "toolkit/html.h"
#include "toolkit/item_links.h"
#include "visit/alibaba.h"
#include "visit/helpful_user.h"
#include "visit/shared_links.h"

namespace {

// An item's page has a list of its pictures, which Taobao, Tmall, 1688 and AliExpress call by these names.
bool shows_item(View page) {
  return contains_any(page, {"imagePathList", "headImageVO", "J_UlThumb", "offerImgList"});
}

// Most shops offer a login in each page's head, and an item's scripts may name the marks of checks. So only a
// page without an item can be one.
bool is_login_or_check(View address, View page) {
  if (shows_item(page)) return false;
  const bool is_login = contains(page, "<title>登录</title>") || json_value(page, "needLogin") == "true";
  return is_login || is_alibaba_wall(page) ||
         (contains_any(address, {"taobao.", "tmall.", "aliexpress."}) &&
          contains_any(page, {"The Best Value Online", "SecurityMatrix", "登录</", "滑动", "滑块", "机器人",
                              "快速登录"}));
}

// In place of a login, and of an item that is gone, Taobao and Tmall send a small page whose script leads
// there.
bool leads_elsewhere(View address, View page) {
  return contains_any(address, {"item.taobao.", "detail.tmall."}) && is_bare(page) && !shows_item(page);
}

// Buyers and sellers write "该商品已下架", too. So beside an item only its shop's own notice counts, unless
// it is hidden.
bool is_off_sale(View page) {
  const Text shown = without_hidden(remove_scripts(page));
  return contains(piece(shown, "itemover-title", "</div"), "该商品已下柜") ||
         contains(piece(shown, "itemover-tip", "</div"), "该商品已下柜") ||
         contains(piece(shown, "mod-detail-offline-title", "</"), "商品已下架") ||
         std::ranges::any_of(entries(shown, ">", "<"),
                             [](const Text& text) { return trim(text).starts_with("商品已经下架啦"); });
}

// Of most shops nobody knows whether a page shows an item.
bool is_gone(View address, View page) {
  const bool may_show_item = !contains_any(address, {"taobao.", "tmall.", "aliexpress."}) || shows_item(page);
  return may_show_item ? is_off_sale(page) : refusal_of({}, page) == Refusal::gone;
}

// A browser makes a page also of an answer that holds nothing.
bool is_empty(View page) {
  return trim(replace(page, "<html><head></head><body></body></html>", "")).empty();
}

Text whole_address(const Text& line) {
  if (line.starts_with("//")) return "http:" + line;
  return begins_with(line, "http") ? line : "http://" + line;
}

// Taobao may still sell what Juhuasuan no longer shows.
Text page_of_item(const Text& line) {
  const Text number = host_of(line) == "detail.ju.taobao.com" ? item_number(line) : Text{};
  return number.empty() ? computer_link(line) : "https://item.taobao.com/item.htm?id=" + number;
}

// Pinduoduo leads computers to a login, whoever is signed in.
bool is_for_phones(View link) {
  return contains(link, "yangkeduo.com");
}

enum class Verdict { valid, invalid, none };

Verdict check(Visit& visit, const LinkRules& rules) {
  const auto says_gone = [&](View page) { return is_gone(visit.link, page); };
  const auto is_hidden = [&](View page) { return !says_gone(page) && is_login_or_check(visit.link, page); };
  const auto is_there = [&](View page) {
    return says_gone(page) || (!page.empty() && !is_login_or_check(visit.link, page) &&
                               !leads_elsewhere(visit.link, page) && !is_limit(refusal_of({}, page)));
  };
  const Gate login{.stands = is_hidden, .show = [&](View page) {
                     // Without an address the browser opens the link itself.
                     return PageRequest{
                         is_hidden(page) ? login_page(visit.settings().services, visit.link) : Text{},
                         {.hint = "请按提示登录后再操作"}};
                   }};
  Request request{.url = visit.link, .is_page = true};
  if (is_for_phones(visit.link)) request.headers = {Text(phone_agent)};
  const Reading reading = visit.read(request, is_there, login);
  const Answer& answer = reading.answer;
  const Text page = reading.text.empty() ? page_bytes_to_text(answer.body, answer.type) : reading.text;
  const bool is_invalid = answer.gone() || reading.refusal == Refusal::gone || says_gone(page);
  if (is_invalid || (answer.ok() && is_empty(page))) return Verdict::invalid;

  // A page whose letters were lost shows question marks, and nobody could order there. The bytes are
  // searched, since broken characters become question marks in the text.
  const bool is_broken = !rules.words_mean_valid && contains(answer.body, "?????");
  const bool found =
      is_broken || std::ranges::any_of(rules.words, [&](const Text& word) { return contains(page, word); });
  if (!found && reading.text.empty()) return Verdict::none;
  return found == rules.words_mean_valid ? Verdict::valid : Verdict::invalid;
}

bool is_link(const Text& line) {
  return !is_subfolder_line(line) && !is_package_path(line);
}

}  // namespace

CheckedLinks check_links(const CrawlRun& run, const std::vector<Text>& list, const LinkRules& rules) {
  run.host.status("当前共：" + std::to_string(std::ranges::count_if(list, is_link)) + " 个网址");
  HelpfulUser user(run.pages);
  const VisitRun visits{run.host, run.http, user, run.stop};
  CheckedLinks checked;
  for (std::size_t done = 0; done < list.size(); ++done) {
    const bool link = is_link(list[done]);
    const Text line = link ? whole_address(list[done]) : list[done];
    const SharedLink item =
        is_shared_link(line) ? follow_shared_link(visits, line) : SharedLink{page_of_item(line)};
    Visit visit(visits, "", item.address);
    const bool leads_on = link && item.problem.empty() && !run.stop.stop_requested();
    const Verdict verdict = leads_on ? check(visit, rules) : Verdict::none;
    (verdict == Verdict::invalid ? checked.invalid : checked.valid).push_back(line);
    checked.valid_count += link && verdict != Verdict::invalid;
    checked.unopened += link && verdict == Verdict::none;
    run.host.progress(static_cast<int>(100 * (done + 1) / list.size()));
  }
  return checked;
}
