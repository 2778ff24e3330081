#include "collect/engine.h"

#include <algorithm>
#include <unordered_set>

namespace {

using namespace std::chrono_literals;

constexpr int tries = 3;
constexpr auto pause_between_tries = 500ms;
constexpr PagePause between_searches{.least = 1, .most = 999};
constexpr std::size_t most_gaps_named = 10;

// A whole address, and nothing that would break the line it stands on.
bool is_link(View link) {
  constexpr auto breaks_line = [](unsigned char c) { return c <= ' ' || c == '"' || c == '\'' || c == 0x7F; };
  return (link.starts_with("http://") || link.starts_with("https://")) &&
         std::ranges::none_of(link, breaks_line);
}

struct ListPage {
  std::vector<Text> links{};
  int pages = 0;
  bool is_one() const { return !links.empty() || pages > 0; }
};

ListPage read_page(Crawl& crawl, const CrawlRoute& way, View text) {
  if (text.empty()) return {};
  return {way.links(crawl, text), way.pages ? way.pages(text) : 0};
}

ListPage ask(Crawl& crawl, const CrawlRoute& way, int number) {
  const Gate gate{.stands =
                      [&](View text) {
                        return way.check && !way.check(crawl, text).address.empty() &&
                               !read_page(crawl, way, text).is_one();
                      },
                  .show = [&](View text) { return way.check(crawl, text); }};
  ListPage page;
  for (int i = 0; i < tries && page.links.empty() && !crawl.stop_asked(); ++i) {
    if (i > 0) crawl.wait(pause_between_tries);
    const Request request = way.page(crawl, number);
    if (request.url.empty()) break;
    crawl.asked = request.url;
    Text text = crawl.get(request, gate);
    page = read_page(crawl, way, text);
    if (page.is_one()) crawl.latest = std::move(text);
  }
  return page;
}

ListPage ask_for_whole_page(Crawl& crawl, const CrawlRoute& way, int number) {
  ListPage whole;
  for (int part = 1 - way.parts; part <= 0; ++part) {
    const ListPage page = ask(crawl, way, number * way.parts + part);
    whole.links.insert(whole.links.end(), page.links.begin(), page.links.end());
    whole.pages = std::max(whole.pages, page.pages);
  }
  return whole;
}

// How far to go: as the user said and the list tells.
int last_page(const Wish& wish, const CrawlRoute& way, int pages) {
  if (pages == 0) return wish.last_page ? wish.last_page : way.most_pages;
  return wish.last_page ? std::min(wish.last_page, pages) : pages;
}

// What one click gathers, over all its searches.
class Collection {
 public:
  Collection(const CrawlRun& run, std::size_t searches, View list);
  void search(const Search&);
  void tell_the_end() const;

 private:
  bool crawl_pages(Crawl&, const CrawlRoute&, const Text& folder);
  void take(Crawl&, const CrawlRoute&, const std::vector<Text>& links);
  void begin_folder(const Text& name);
  void show_page(int number, int last) const;
  void pause(const Crawl&, const PagePause&) const;
  Text count() const { return "共获得 " + std::to_string(links_.size()) + " 个宝贝链接！"; }
  Text left_out() const {
    return left_out_ == 0 ? "" : "已过滤重复的商品 " + std::to_string(left_out_) + " 次。";
  }
  Text missing() const;

  const CrawlRun& run_;
  const std::size_t searches_;
  std::size_t done_ = 0;
  int left_out_ = 0;
  std::unordered_set<Text> links_, taken_;
  Text latest_folder_, problem_ = "网络超时，请重试！";
  std::vector<Text> gaps_;  // pages and folders that the user could ask for once more
  bool found_ = false;
};

Collection::Collection(const CrawlRun& run, std::size_t searches, View list)
    : run_(run), searches_(searches) {
  for (const Text& line : lines(list)) {
    if (is_link(line))
      links_.insert(http_form(line));
    else
      latest_folder_ = line;
  }
}

void Collection::search(const Search& search) {
  Crawl crawl({run_.host, run_.http, run_.pages, run_.stop}, search.wish, taken_);
  if (done_ > 0) pause(crawl, between_searches);
  if (!search.folder.empty()) begin_folder(search.folder);
  bool found = false;
  for (const CrawlRoute* way = search.route; way && !found && crawl.going(); way = way->otherwise) {
    problem_ = way->nothing_found;
    found = crawl_pages(crawl, *way, search.folder);
  }
  if (!found && !crawl.stop_asked()) gaps_.push_back(search.folder);
  found_ |= found;
  ++done_;
}

// False when this way is closed, or its first page shows no item.
bool Collection::crawl_pages(Crawl& crawl, const CrawlRoute& way, const Text& folder) {
  const Wish& wish = crawl.wish;
  const char* order = way.orders[static_cast<std::size_t>(wish.order)];
  crawl.order = order ? order : "";
  crawl.latest.clear();
  if (way.prepare && !way.prepare(crawl)) return false;
  std::unordered_set<Text> seen;
  for (int number = wish.first_page, pages = 0;; ++number) {
    const ListPage page = ask_for_whole_page(crawl, way, number);
    if (page.links.empty() && (number == wish.first_page || crawl.stop_asked())) return crawl.stop_asked();
    if (page.pages > 0) pages = page.pages;
    const std::size_t known = seen.size();
    seen.insert(page.links.begin(), page.links.end());
    const int last = last_page(wish, way, pages);
    const bool ends = number >= last || (pages == 0 && seen.size() == known);
    show_page(number, last);
    take(crawl, way, page.links);
    if (page.links.empty() && (pages > 0 || wish.last_page > 0))
      gaps_.push_back(folder + (folder.empty() ? "第 " : " 第 ") + std::to_string(number) +
                      (ends && number < last ? " 页起" : " 页"));
    if (ends) return true;
    pause(crawl, way.pause);
  }
}

void Collection::take(Crawl& crawl, const CrawlRoute& way, const std::vector<Text>& links) {
  std::vector<Text> fresh;
  for (const Text& found : links) {
    const Text link = http_form(found);
    if (crawl.stop_asked()) break;
    if (!is_link(link) || links_.contains(link) || taken_.contains(link)) continue;
    if (way.wanted && !way.wanted(crawl, link)) {
      taken_.insert(link);  // pages name an item more than once
      ++left_out_;
      run_.host.counter(left_out());
      continue;
    }
    links_.insert(link);
    fresh.push_back(link);
  }
  if (fresh.empty()) return;
  run_.host.found(fresh);
  run_.host.status(count());
}

void Collection::begin_folder(const Text& name) {
  const Text line = folder_line(name);
  if (line == latest_folder_) return;
  latest_folder_ = line;
  run_.host.found({line});
}

void Collection::show_page(int number, int last) const {
  run_.host.counter("第 " + std::to_string(number) + " 页 / 共 " + std::to_string(last) + " 页");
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
  run_.host.status(gaps_.empty() ? count() : count() + "没有取到：" + missing() + "。");
}

}  // namespace

Text folder_line(View name) {
  return "-------->" + Text(name) + "<--------";
}

bool is_folder_line(View line) {
  return contains(line, "<--------");
}

void collect_links(const CrawlRun& run, const std::vector<Search>& searches, View list) {
  // Sites that hold back their lists know visitors by their cookies. Those of the user's logins stay.
  if (!run.host.settings().store.batch.xx15) run.pages.forget();
  run.host.status("正在初始化中…请稍等！");
  Collection collection(run, searches.size(), list);
  for (const Search& search : searches) {
    if (run.stop.stop_requested()) break;
    collection.search(search);
  }
  collection.tell_the_end();
}
