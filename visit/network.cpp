#include "visit/network.h"

#include <algorithm>
#include <future>

#include "platform/site_of.h"

using namespace std::chrono_literals;

namespace {

// "https://item.taobao.com" of "https://item.taobao.com/item.htm?id=7"
Text site_in(View address) {
  return Text(address.substr(0, address.find_first_of("/?#", address.find("//") + 2)));
}

bool proves_itself(View site) {
  return site.starts_with("https://");
}

}  // namespace

void Network::begin(const std::vector<Text>& links) {
  latest_.clear();
  answered_.clear();
  missing_.clear();
  sites_ = {"https://www.taobao.com", "https://www.jd.com", "https://www.baidu.com"};
  std::set<Text> names;  // one host of each site is enough
  for (const Text& link : links)
    if (contains(link, "//") && names.insert(site_of(host_of(link))).second) sites_.insert(site_in(link));
}

Text Network::problem() const {
  return Text(distrusts_ ? refused_certificate : "");
}

Answer Network::send(const Request& request, std::stop_token stop, const Path* into) {
  for (;;) {
    const auto begin = Clock::now();
    Answer answer = http_.send(request, stop, into);
    const bool distrusts = answer.end == Answer::End::untrusted;
    const bool has_no_host = answer.end == Answer::End::nowhere;
    if (has_no_host && is_missing(request.url)) return answer;
    const bool failed = distrusts || has_no_host || answer.end == Answer::End::broken;
    if (failed && waited(begin, stop)) continue;
    if (has_no_host) note_missing(request.url);
    if (!failed && answer.status > 0) note_answer(request.url);
    distrusts_ = distrusts_ || distrusts;
    return answer;
  }
}

BrowserPage Network::get(const PageRequest& request, std::stop_token stop) {
  for (;;) {
    const auto begin = Clock::now();
    BrowserPage page = pages_.get(request, stop);
    const bool failed = page.end == BrowserPage::End::unreachable || page.end == BrowserPage::End::timed_out;
    const bool lacks_part = page.end == BrowserPage::End::ready && request.profile.lacks_part(page.source);
    if ((!failed && !lacks_part) || !waited(begin, stop)) return page;
  }
}

void Network::note_answer(View address) {
  const std::lock_guard lock(mutex_);
  if (proves_itself(address) || !proves_itself(latest_)) latest_ = site_in(address);
  answered_.insert(host_of(address));
}

void Network::note_missing(View address) {
  const std::lock_guard lock(mutex_);
  missing_.insert(host_of(address));
}

// A host that has answered exists: when no name server knows it, that may be an outage.
bool Network::is_missing(View address) {
  const std::lock_guard lock(mutex_);
  return missing_.contains(host_of(address)) && !answered_.contains(host_of(address));
}

// Whether the network was away and has come back since the failed request began: it is then sent again.
bool Network::waited(Clock::time_point begin, const std::stop_token& stop) {
  const std::lock_guard lock(looking_);
  if (back_ > begin) return !stop.stop_requested();
  if (!is_away(begin, stop)) return false;
  host_.status("网络断开了，正在等待，恢复后会自动继续……");
  host_.progress(0);
  do host_.pause(2s, stop);
  while (is_away(begin, stop));
  back_ = Clock::now();
  if (!stop.stop_requested()) host_.status("网络恢复了，正在继续下载……");
  return !stop.stop_requested();
}

// Whether no look has found the network lately, and neither the site that answered last nor any other one
// answers now.
bool Network::is_away(Clock::time_point begin, const std::stop_token& stop) {
  if (stop.stop_requested()) return false;
  std::unique_lock lock(mutex_);
  const Text latest = latest_;
  const bool was_found = found_ > std::max(begin, Clock::now() - 5s);
  lock.unlock();
  const bool is_sure = proves_itself(latest);
  if (was_found || (!latest.empty() && answers(latest, is_sure, stop))) return false;

  std::stop_source enough;
  const std::stop_callback by_user(stop, [&] { enough.request_stop(); });
  const auto ask = [&](const Text& site) {
    if (answers(site, is_sure, enough.get_token())) enough.request_stop();
  };
  std::vector<std::future<void>> asking;
  for (const Text& site : sites_)
    if (site != latest) asking.push_back(std::async(std::launch::async, ask, site));
  for (std::future<void>& answer : asking) answer.get();
  return !enough.stop_requested();
}

// A connection that was kept works on without a name server. Once a site has proved itself, others must do
// so, too: a provider's sign-in page answers in the name of all.
bool Network::answers(const Text& site, bool must_prove_itself, const std::stop_token& stop) {
  if (must_prove_itself && !proves_itself(site)) return false;
  const auto begin = Clock::now();
  const Answer answer = http_.send({.url = site + "/favicon.ico", .anew = true}, stop, nullptr);
  if (answer.status == 0 && (must_prove_itself || answer.end != Answer::End::untrusted)) return false;
  if (answer.status > 0) note_answer(site);  // The one before may answer no more.
  const std::lock_guard lock(mutex_);
  found_ = begin;
  return true;
}
