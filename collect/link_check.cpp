#include "collect/link_check.h"

#include <algorithm>

#include "collect/routes.h"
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

Text whole_address(const Text& line) {
  if (line.starts_with("//")) return "http:" + line;
  return begins_with(line, "http") ? line : "http://" + line;
}

// Pinduoduo leads computers to a login, whoever is signed in.
bool is_for_phones(View link) {
  return contains(link, "yangkeduo.com");
}

enum class Verdict { valid, invalid, none };

Text page_behind_login(Visit& visit) {
  const auto stands = [&](View page) {
    return is_login_or_check(visit.link, page) || contains(page, "type=\"password\"", Case::any);
  };
  const Text address = login_page(visit.settings().services, visit.link);
  const BrowserPage shown = visit.browser({address,
                                           {.ready = std::not_fn(stands),
                                            .hint = "请按提示登录后再操作",
                                            .for_phones = is_for_phones(visit.link)}});
  return is_login_address(shown.address) ? Text() : shown.source;
}

Verdict check(Visit& visit, const LinkRules& rules) {
  Request request{.url = visit.link};
  if (is_for_phones(visit.link)) request.headers = {Text(phone_agent)};
  const Answer answer = visit.read(request, [](View text) { return !text.empty(); }).answer;
  if (answer.gone()) return Verdict::invalid;
  if (!answer.ok()) return Verdict::none;
  const Text came = page_bytes_to_text(answer.body, answer.type);
  if (came.empty()) return Verdict::invalid;
  const bool is_hidden = is_login_address(answer.url) || is_login_or_check(visit.link, came);
  const Text shown = is_hidden ? page_behind_login(visit) : came;
  const Text& page = shown.empty() ? came : shown;

  // A page whose letters were lost shows question marks, and nobody could order there. The bytes are
  // searched, since broken characters become question marks in the text.
  const bool is_broken = !rules.words_mean_valid && contains(answer.body, "?????");
  const bool found =
      is_broken || std::ranges::any_of(rules.words, [&](const Text& word) { return contains(page, word); });
  if (!found && shown.empty()) return Verdict::none;
  return found == rules.words_mean_valid ? Verdict::valid : Verdict::invalid;
}

bool is_link(const Text& line) {
  return !is_subfolder_line(line) && !is_package_path(line);
}

}  // namespace

CheckedLinks check_links(const CrawlRun& run, const std::vector<Text>& list, const LinkRules& rules) {
  run.host.status("当前共：" + std::to_string(std::ranges::count_if(list, is_link)) + " 个网址");
  HelpfulUser user(run.pages);
  CheckedLinks checked;
  for (std::size_t done = 0; done < list.size(); ++done) {
    const bool link = is_link(list[done]);
    const Text line = link ? whole_address(list[done]) : list[done];
    const SharedLink item =
        is_shared_link(line) ? follow_shared_link(run.http, run.stop, line) : SharedLink{line};
    Visit visit({run.host, run.http, user, run.stop}, "", item.address);
    const bool leads_on = link && item.problem.empty() && !run.stop.stop_requested();
    const Verdict verdict = leads_on ? check(visit, rules) : Verdict::none;
    (verdict == Verdict::invalid ? checked.invalid : checked.valid).push_back(line);
    checked.valid_count += link && verdict != Verdict::invalid;
    checked.unopened += link && verdict == Verdict::none;
    run.host.progress(static_cast<int>(100 * (done + 1) / list.size()));
  }
  return checked;
}
