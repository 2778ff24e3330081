#include "visit/network.h"

#include <algorithm>
#include <thread>

#include "platform/site_of.h"

using namespace std::chrono_literals;

namespace {

// "https://item.taobao.com" of "https://item.taobao.com/item.htm?id=7"
Text site_in(View address) {
  return Text(address.substr(0, address.find_first_of("/?#", address.find("//") + 2)));
}

}  // namespace

void Network::begin(const std::vector<Text>& links) {
  sites_ = {"https://www.taobao.com", "https://www.jd.com", "https://www.baidu.com"};
  std::set<Text> names;  // one host of each site is enough
  for (const Text& link : links)
    if (contains(link, "//") && names.insert(site_of(host_of(link))).second) sites_.insert(site_in(link));
}

void Network::begin_link(Text status_front) {
  status_front_ = std::move(status_front);
  distrusts_ = false;
}

Text Network::problem() const {
  return Text(distrusts_ ? refused_certificate : "");
}

Answer Network::send(const Request& request, std::stop_token stop, const Path* into) {
  for (;;) {
    const auto begin = Clock::now();
    Answer answer = http_.send(request, stop, into);
    distrusts_ = distrusts_ || answer.end == Answer::End::untrusted;
    if (answer.end != Answer::End::broken) {
      if (answer.status > 0) note_answer(request.url);
      return answer;
    }
    if (!waited(begin, stop)) return answer;
  }
}

BrowserPage Network::get(const PageRequest& request, std::stop_token stop) {
  for (;;) {
    const auto begin = Clock::now();
    BrowserPage page = pages_.get(request, stop);
    const bool failed = page.end == BrowserPage::End::unreachable || page.end == BrowserPage::End::timed_out;
    if (!failed || !waited(begin, stop)) return page;
  }
}

void Network::note_answer(View address) {
  const std::lock_guard lock(mutex_);
  latest_ = site_in(address);
  answered_ = Clock::now();
}

// For a request that failed, and began then.
bool Network::waited(Clock::time_point begin, const std::stop_token& stop) {
  const std::lock_guard lock(looking_);
  if (back_ > begin) return !stop.stop_requested();
  if (!is_away(begin, stop)) return false;
  host_.status(status_front_ + "网络断开了，正在等待，恢复后会自动继续……");
  host_.progress(0);
  do host_.pause(2s, stop);
  while (is_away(begin, stop));
  back_ = Clock::now();
  if (!stop.stop_requested()) host_.status(status_front_ + "网络恢复了，正在继续下载……");
  return !stop.stop_requested();
}

// Nothing has answered lately, nor does the site that did so last, nor any other one.
bool Network::is_away(Clock::time_point begin, const std::stop_token& stop) {
  if (stop.stop_requested()) return false;
  std::unique_lock lock(mutex_);
  const Text latest = latest_;
  const bool another_came = answered_ > std::max(begin, Clock::now() - 5s);
  lock.unlock();
  if (another_came || (!latest.empty() && answers(latest, stop))) return false;

  std::stop_source enough;
  const std::stop_callback by_user(stop, [&] { enough.request_stop(); });
  const auto ask = [&](const Text& site) {
    if (answers(site, enough.get_token())) enough.request_stop();
  };
  std::vector<std::jthread> asking;
  for (const Text& site : sites_)
    if (site != latest) asking.emplace_back(ask, site);
  for (std::jthread& thread : asking) thread.join();
  return !enough.stop_requested();
}

bool Network::answers(const Text& site, const std::stop_token& stop) {
  const Answer answer = http_.send({.url = site + "/favicon.ico"}, stop, nullptr);
  if (answer.status > 0) note_answer(site);
  return answer.status > 0 || answer.end == Answer::End::untrusted;
}
