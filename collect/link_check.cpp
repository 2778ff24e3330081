#include "collect/link_check.h"

#include <algorithm>

#include "collect/routes.h"
#include "visit/helpful_user.h"

namespace {

// Most shops offer a login in each page's head; only these put one in place of the page.
bool is_login_or_check(View address, View page) {
  return contains_any(address, {"taobao.", "tmall.", "aliexpress."}) &&
         contains_any(page, {"The Best Value Online", "SecurityMatrix", "登录</", "滑动", "滑块", "机器人",
                             "快速登录"});
}

Text whole_address(const Text& line) {
  if (line.starts_with("//")) return "http:" + line;
  return begins_with(line, "http") ? line : "http://" + line;
}

enum class Verdict { valid, invalid, none };

Text page_behind_login(Visit& visit) {
  const auto stands = [&](View page) { return is_login_or_check(visit.link, page); };
  const Text address = login_page(visit.settings().services, visit.link);
  return visit.browser({address, {.needs_user = stands, .hint = "请按提示登录后再操作"}}).source;
}

Verdict check(Visit& visit, const LinkRules& rules) {
  const Reading came = visit.read({.url = visit.link}, [](View text) { return !text.empty(); });
  if (came.answer.gone()) return Verdict::invalid;
  if (!came.answer.ok()) return Verdict::none;
  if (came.text.empty()) return Verdict::invalid;
  const bool is_hidden = is_login_or_check(visit.link, came.text);
  const Text shown = is_hidden ? page_behind_login(visit) : came.text;
  const Text& page = shown.empty() ? came.text : shown;

  // Of a page whose letters were lost nobody could order. Those that only GBK lacks are none of them.
  const bool is_broken = !rules.words_mean_valid && contains(came.answer.body, "?????");
  const bool found =
      is_broken || std::ranges::any_of(rules.words, [&](const Text& word) { return contains(page, word); });
  if (!found && shown.empty()) return Verdict::none;
  return found == rules.words_mean_valid ? Verdict::valid : Verdict::invalid;
}

}  // namespace

CheckedLinks check_links(const CrawlRun& run, const std::vector<Text>& list, const LinkRules& rules) {
  const auto folders = std::ranges::count_if(list, is_subfolder_line);
  run.host.status("当前共：" + std::to_string(std::ssize(list) - folders) + " 个网址");
  HelpfulUser user(run.pages);
  CheckedLinks checked;
  for (std::size_t done = 0; done < list.size(); ++done) {
    const bool is_folder = is_subfolder_line(list[done]);
    const Text line = is_folder ? list[done] : whole_address(list[done]);
    const bool is_asked = !is_folder && !run.stop.stop_requested();
    Visit visit({run.host, run.http, user, run.stop}, "", line);
    const Verdict verdict = is_asked ? check(visit, rules) : Verdict::none;
    (verdict == Verdict::invalid ? checked.invalid : checked.valid).push_back(line);
    checked.valid_count += !is_folder && verdict != Verdict::invalid;
    checked.unopened += !is_folder && verdict == Verdict::none;
    run.host.progress(static_cast<int>(100 * (done + 1) / list.size()));
  }
  return checked;
}
