#include "collect/engine.h"

#include <algorithm>
#include <unordered_set>

#include "toolkit/html.h"
#include "visit/helpful_user.h"

namespace {

constexpr int most_failures = 3;  // After so many pages in a row that don't come, a list is given up.
constexpr PagePause between_searches{.least = 1, .most = 999};
constexpr std::size_t most_gaps_named = 10;
constexpr int no_end = 9999;
constexpr View empty_list = "这里没有宝贝！";

// Whether the text is a whole address, without letters that would break the line it stands on.
bool is_link(View link) {
  constexpr auto breaks_line = [](unsigned char c) { return c <= ' ' || c == '"' || c == '\'' || c == 0x7F; };
  return (link.starts_with("http://") || link.starts_with("https://")) &&
         std::ranges::none_of(link, breaks_line);
}

struct ListPage {
  std::vector<Text> links{};
  // The page or a part of it did not come. A page without links that did not fail ends the list.
  bool failed = false;
};

bool shows_nothing(const CrawlRoute& way, View page) {
  // Scripts know the words for an empty list before they show one.
  const Text shown = way.browser && way.browser->scrolls ? remove_scripts(page) : Text(page);
  return std::ranges::any_of(way.nothing_more,
                             [&](View mark) { return !mark.empty() && contains(shown, mark); });
}

// Whether the page belongs to the list. `links` gets the links that it has.
bool read_list(Crawl& crawl, const CrawlRoute& way, int number, View page, std::vector<Text>& links) {
  links = way.links(crawl, page);
  const int pages = way.pages ? way.pages(page) : 0;
  crawl.pages = std::max(crawl.pages, pages);  // Later pages may tell a smaller number.
  if (!links.empty()) return true;
  const bool is_of_the_list = (pages > 0 && !crawl.latest.empty()) || shows_nothing(way, page);
  // Shops count a few items that they don't show, so their last page may be empty. Searches count so many
  // that any page may be the last.
  return is_of_the_list && (way.browser || number >= crawl.pages);
}

// For sites that lead visitors whom they doubt to their login page.
const PageRequest login{
    .profile = {.ready = [](View page) { return holds(page, {any_html}); }, .hint = "请按提示登录后再操作"}};

ListPage ask(Crawl& crawl, const CrawlRoute& way, const Request& request, int number) {
  ListPage page;
  Gate gate{.stands = [](View) { return false; }, .show = [](View) { return login; }};
  if (way.check)
    gate = {.stands = [&](View text) { return !way.check(crawl, text).address.empty(); },
            .show = [&](View text) { return way.check(crawl, text); }};
  if (request.is_page) gate = gate_of_page(gate);
  Reading reading = crawl.read(
      request, [&](View text) { return read_list(crawl, way, number, text, page.links); }, gate);
  crawl.note(reading.answer);
  page.failed = reading.text.empty() || !reading.is_whole;  // Scripts may have removed some of the links.
  if (request.is_page)
    read_list(crawl, way, number, reading.text, page.links);  // The browser tried others, too.
  if (!reading.text.empty()) crawl.latest = std::move(reading.text);
  return page;
}

ListPage ask_browser(Crawl& crawl, const CrawlRoute& way, const Text& address, int number) {
  ListPage page;
  PageRequest request{address, *way.browser};
  request.profile.ready = [&](View text) { return read_list(crawl, way, number, text, page.links); };
  request.profile.tells_why = [](const Answer& answer, View text) {
    return refusal_of(answer, text) == Refusal::too_often;
  };
  if (!request.profile.pager.next.empty()) {
    request.number = number;
    request.profile.pager.items = [&](View text) { return way.links(crawl, text); };
  }
  const BrowserPage shown = crawl.browser(request);
  const BrowserPage::End end = shown.end;
  if (end != BrowserPage::End::ready) page.links.clear();
  page.failed = end != BrowserPage::End::ready && end != BrowserPage::End::no_such_page;
  crawl.note({.status = shown.status});
  crawl.no_answer = end == BrowserPage::End::unreachable;
  return page;
}

// Asks `page` and, when that fails, `instead`. The one that gave the latest page is asked first the next
// time.
ListPage ask_for_part(Crawl& crawl, CrawlRoute& way, int number, int part) {
  ListPage page;
  for (int i = 0; i < (way.instead ? 2 : 1); ++i) {
    const Request request = way.page(crawl, part);
    crawl.asked = request.url;
    if (!request.url.empty()) {
      page = way.browser ? ask_browser(crawl, way, request.url, number) : ask(crawl, way, request, number);
      if (!page.failed || !page.links.empty()) break;
    }
    if (way.instead) std::swap(way.page, way.instead);
  }
  return page;
}

ListPage ask_for_page(Crawl& crawl, CrawlRoute& way, int number) {
  ListPage whole;
  for (int part = 1 - way.parts; part <= 0; ++part) {
    const ListPage page = ask_for_part(crawl, way, number, number * way.parts + part);
    whole.links.insert(whole.links.end(), page.links.begin(), page.links.end());
    whole.failed |= page.failed;
    if (page.links.empty()) break;
  }
  return whole;
}

// The last page to ask for, as the user wishes and the list tells.
int last_page(const Crawl& crawl, const CrawlRoute& way) {
  const int wished = crawl.wish.last_page;
  const bool tells_its_end = wished > 0 || !way.nothing_more[0].empty();
  const int pages = crawl.pages > 0 ? crawl.pages : tells_its_end ? no_end : 1;
  return wished > 0 ? std::min(wished, pages) : pages;
}

// Gathers the links of all searches that one click starts.
class Collection {
 public:
  Collection(const CrawlRun& run, std::size_t searches, View list);
  bool search(const Search&);  // Returns whether everything came.
  void tell_the_end() const;

 private:
  bool crawl_pages(Crawl&, CrawlRoute, const Text& folder);
  void take(Crawl&, const CrawlRoute&, const std::vector<Text>& links);
  void begin_folder();
  void name_gaps(const Text& folder, std::vector<int> pages, int at_the_end);
  void show_page(int number, int last) const;
  void pause(const Crawl&, const PagePause&) const;
  Text count() const { return "共获得 " + std::to_string(links_.size()) + " 个宝贝链接！"; }
  Text left_out() const {
    return left_out_ == 0 ? "" : "已过滤重复的商品 " + std::to_string(left_out_) + " 次。";
  }
  Text missing() const;

  const CrawlRun& run_;
  HelpfulUser user_;
  const std::shared_ptr<KnownSites> sites_ = std::make_shared<KnownSites>();
  const std::size_t searches_;
  std::size_t done_ = 0;
  int left_out_ = 0;
  std::unordered_set<Text> links_, folders_, taken_;
  Text folder_, latest_folder_, problem_ = CrawlRoute{}.nothing_found, limit_;
  std::vector<Text> gaps_;  // Pages and folders that did not come, so that the user can ask for them again.
  bool found_ = false;
};

Collection::Collection(const CrawlRun& run, std::size_t searches, View list)
    : run_(run), user_(run.pages), searches_(searches) {
  for (const Text& line : lines(list)) {
    if (is_link(line))
      links_.insert(http_form(line));
    else
      folders_.insert(latest_folder_ = line);
  }
  taken_ = links_;
}

bool Collection::search(const Search& search) {
  const std::size_t gaps_before = gaps_.size();
  Crawl crawl({run_.host, run_.http, user_, run_.stop, sites_}, search.wish, taken_);
  crawl.page_pause = run_.host.page_pause();
  if (done_ > 0 && !sites_->rests(crawl.link)) pause(crawl, between_searches);
  folder_ = search.folder.empty() ? Text() : subfolder_line(search.folder);
  if (!folders_.contains(folder_)) begin_folder();
  bool found = false;
  for (const CrawlRoute* way = search.route; way && !found && crawl.going(); way = way->otherwise) {
    found = crawl_pages(crawl, *way, search.folder);
    problem_ = crawl.why_nothing(way->nothing_found);
  }
  if (!found && !crawl.stop_asked())
    gaps_.push_back(search.folder + (problem_ == empty_list ? "（没有宝贝）" : ""));
  if (crawl.problem == asked_too_often) limit_ = crawl.problem;
  found_ |= found;
  ++done_;
  return gaps_.size() == gaps_before && !crawl.stop_asked();
}

// Returns false when the route can't be used here, or brings no links.
bool Collection::crawl_pages(Crawl& crawl, CrawlRoute way, const Text& folder) {
  crawl.order = way.orders.*crawl.wish.order;
  crawl.latest.clear();
  crawl.pages = 0;
  if (way.prepare && !way.prepare(crawl)) return false;
  std::unordered_set<Text> seen;
  std::vector<int> failed;
  int failures = 0;
  for (int number = crawl.wish.first_page;; ++number) {
    const ListPage page = ask_for_page(crawl, way, number);
    if (page.links.empty() && crawl.stop_asked()) return true;
    if (page.failed) failed.push_back(number);
    if (page.links.empty() && seen.empty() && failed.empty()) crawl.problem = empty_list;
    if (page.links.empty() && seen.empty() && way.otherwise) return false;
    failures = page.failed && page.links.empty() ? failures + 1 : 0;
    const int last = last_page(crawl, way);
    show_page(number, last);
    take(crawl, way, page.links);
    const std::size_t known = seen.size();
    seen.insert(page.links.begin(), page.links.end());
    const bool has_ended = page.links.empty() ? !page.failed : crawl.pages == 0 && seen.size() == known;
    if (number >= last || has_ended || failures == most_failures) break;
    if (!sites_->rests(crawl.asked)) pause(crawl, way.pause);
  }
  if (!seen.empty()) name_gaps(folder, std::move(failed), failures);
  return !seen.empty();
}

// Notes the pages that did not come. Of failed pages at the end only the first is named, with "起" for "from
// here on".
void Collection::name_gaps(const Text& folder, std::vector<int> pages, int at_the_end) {
  if (at_the_end > 1) pages.resize(pages.size() - static_cast<std::size_t>(at_the_end - 1));
  for (const int page : pages) {
    const bool and_on = at_the_end > 1 && page == pages.back();
    gaps_.push_back(folder + (folder.empty() ? "第 " : " 第 ") + std::to_string(page) +
                    (and_on ? " 页起" : " 页"));
  }
}

void Collection::take(Crawl& crawl, const CrawlRoute& way, const std::vector<Text>& links) {
  std::vector<Text> fresh;
  for (const Text& found : links) {
    const Text link = http_form(found);
    if (crawl.stop_asked()) break;
    if (!is_link(link) || links_.contains(link) || taken_.contains(link)) continue;
    if (way.wanted && !way.wanted(crawl, link)) {
      taken_.insert(link);  // Pages name an item more than once.
      ++left_out_;
      run_.host.counter(left_out());
      continue;
    }
    links_.insert(link);
    fresh.push_back(link);
  }
  if (fresh.empty()) return;
  begin_folder();
  run_.host.found(fresh);
  run_.host.status(count());
}

// Names the folder of the links that follow. One that the list has already is named again only for new links.
void Collection::begin_folder() {
  if (folder_.empty() || folder_ == latest_folder_) return;
  folders_.insert(latest_folder_ = folder_);
  run_.host.found({folder_});
}

void Collection::show_page(int number, int last) const {
  run_.host.counter("第 " + std::to_string(number) + " 页" +
                    (last == no_end ? "" : " / 共 " + std::to_string(last) + " 页"));
  const double share = static_cast<double>(number) / std::max(last, number);
  run_.host.progress(
      static_cast<int>(100 * (static_cast<double>(done_) + share) / static_cast<double>(searches_)));
}

void Collection::pause(const Crawl& crawl, const PagePause& pause) const {
  using Milliseconds = std::chrono::milliseconds;
  const auto slider = static_cast<double>(run_.host.page_pause().count());
  crawl.wait(
      Milliseconds(static_cast<int>(slider * pause.of_slider) + random_between(pause.least, pause.most)));
}

Text Collection::missing() const {
  Text names;
  for (std::size_t i = 0; i < std::min(gaps_.size(), most_gaps_named); ++i)
    names += (i > 0 ? "、" : "") + gaps_[i];
  return names + (gaps_.size() > most_gaps_named ? "等" : "");
}

void Collection::tell_the_end() const {
  run_.host.counter(left_out());
  if (run_.stop.stop_requested()) return run_.host.status("已停止，" + count());
  if (!found_) return run_.host.status(problem_);
  run_.host.status(gaps_.empty() ? count() : count() + "没有取到：" + missing() + "。" + limit_);
}

}  // namespace

std::vector<bool> collect_links(const CrawlRun& run, const std::vector<Search>& searches, View list) {
  // Sites that hold back their lists know visitors by their cookies, so these go. The cookies of the user's
  // logins stay.
  if (!run.host.settings().store.batch.keeps_cookies) run.pages.forget();
  run.host.status("正在初始化中…请稍等！");
  Collection collection(run, searches.size(), list);
  std::vector<bool> whole(searches.size());
  for (std::size_t i = 0; i < searches.size() && !run.stop.stop_requested(); ++i)
    whole[i] = collection.search(searches[i]);
  collection.tell_the_end();
  return whole;
}
