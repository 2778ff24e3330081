#include "collect/link_check.h"

#include <algorithm>

#include "collect/routes.h"

namespace {

constexpr int tries = 3;

bool is_login_or_check(View page) {
  return contains_any(
      page, {"The Best Value Online", "SecurityMatrix", "登录</", "滑动", "滑块", "机器人", "快速登录"});
}

Text whole_address(const Text& line) {
  if (line.starts_with("//")) return "http:" + line;
  return begins_with(line, "http") ? line : "http://" + line;
}

enum class Verdict { valid, invalid, none };

// Asks the user only as long as he helps.
class Checker {
 public:
  Checker(const CrawlRun& run, const LinkRules& rules) : run_(run), rules_(rules) {}
  Verdict check(const Text& address);

 private:
  Text page_behind_login(Visit&);

  const CrawlRun& run_;
  const LinkRules& rules_;
  bool may_ask_ = true;
};

Verdict Checker::check(const Text& address) {
  Visit visit({run_.host, run_.http, run_.pages, run_.stop}, "", address);
  Answer answer{.end = Answer::End::broken};
  for (int i = 0; i < tries && answer.try_later() && !visit.stop_asked(); ++i) {
    if (i > 0) visit.wait(std::chrono::milliseconds(500));
    answer = visit.send({.url = address});
  }
  if (!answer.ok()) return answer.try_later() ? Verdict::none : Verdict::invalid;
  Text page = page_bytes_to_text(answer.body, answer.type);
  if (contains_any(address, {"taobao.", "tmall.", "aliexpress."}) && is_login_or_check(page)) {
    const Text shown = page_behind_login(visit);
    if (!shown.empty()) page = shown;
  }
  // Of a page whose letters were lost nobody could order.
  const bool is_broken = !rules_.words_mean_valid && contains(page, "?????");
  const bool found =
      is_broken || std::ranges::any_of(rules_.words, [&](const Text& word) { return contains(page, word); });
  if (!found && is_login_or_check(page)) return Verdict::none;
  return found == rules_.words_mean_valid ? Verdict::valid : Verdict::invalid;
}

Text Checker::page_behind_login(Visit& visit) {
  if (!may_ask_) return {};
  const BrowserPage shown =
      visit.browser({login_page(visit.settings().services, visit.link),
                     {.needs_user = is_login_or_check, .hint = "请按提示登录后再操作"}});
  may_ask_ = shown.end == BrowserPage::End::ready;
  return shown.source;
}

}  // namespace

CheckedLinks check_links(const CrawlRun& run, const std::vector<Text>& list, const LinkRules& rules) {
  const auto folders = std::ranges::count_if(list, is_folder_line);
  run.host.status("当前共：" + std::to_string(std::ssize(list) - folders) + " 个网址");
  Checker checker(run, rules);
  CheckedLinks checked;
  for (std::size_t done = 0; done < list.size(); ++done) {
    const bool is_folder = is_folder_line(list[done]);
    const Text line = is_folder ? list[done] : whole_address(list[done]);
    const bool is_asked = !is_folder && !run.stop.stop_requested();
    const Verdict verdict = is_asked ? checker.check(line) : Verdict::none;
    (verdict == Verdict::invalid ? checked.invalid : checked.valid).push_back(line);
    checked.valid_count += !is_folder && verdict != Verdict::invalid;
    checked.unopened += !is_folder && verdict == Verdict::none;
    run.host.progress(static_cast<int>(100 * (done + 1) / list.size()));
  }
  return checked;
}
