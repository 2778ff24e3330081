#include "platform/http.h"

#include <curl/curl.h>
#include <netdb.h>
#include <signal.h>
#include <strings.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <future>
#include <list>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <thread>
#include <utility>

#include "platform/files.h"
#include "platform/own_network.h"
#include "platform/release.h"
#include "platform/site_of.h"
#include "platform/test_hosts.h"
#include "platform/trimmed.h"

namespace {

using Easy = std::unique_ptr<CURL, Release<curl_easy_cleanup>>;
using Multi = std::unique_ptr<CURLM, Release<curl_multi_cleanup>>;
using Share = std::unique_ptr<CURLSH, Release<curl_share_cleanup>>;
using Lines = std::unique_ptr<curl_slist, Release<curl_slist_free_all>>;

void add(Lines& lines, const Text& line) {
  curl_slist* longer = curl_slist_append(lines.get(), line.c_str());
  [[maybe_unused]] auto* same = lines.release();
  lines.reset(longer);
}

bool has_control_characters(View text) {
  return std::any_of(text.begin(), text.end(), [](unsigned char c) { return c < ' ' || c == 0x7F; });
}

Text percent_coded(View bytes) {
  constexpr View digits = "0123456789ABCDEF";
  Text coded;
  for (const unsigned char c : bytes) {
    if (c > ' ' && c < 0x7F) {
      coded += static_cast<char>(c);
    } else {
      coded += {'%', digits[c >> 4], digits[c & 15]};
    }
  }
  return coded;
}

// Letters of the path are sent as UTF-8. Those of the query are GBK, as the pages of Chinese shops mean them,
// where GBK has them all.
Text wire_form(View address) {
  address = trimmed(address);
  const auto query = std::min(address.find('?'), address.size());
  return percent_coded(address.substr(0, query)) + percent_coded(gbk_or_utf8(address.substr(query)));
}

// Threads may share cookies, sessions and the like only when one at a time uses libcurl.
std::mutex one_at_a_time;

// Others take their turn while this thread waits for a server or writes a file.
class Break {
 public:
  Break() { one_at_a_time.unlock(); }
  ~Break() { one_at_a_time.lock(); }
  Break(const Break&) = delete;
  Break& operator=(const Break&) = delete;
};

Share share_of(std::initializer_list<curl_lock_data> parts) {
  Share share(curl_share_init());
  for (const auto part : parts) curl_share_setopt(share.get(), CURLSHOPT_SHARE, part);
  return share;
}

class SharedCookies : public CookieJar {
 public:
  explicit SharedCookies(CURLSH* share) : access_(curl_easy_init()) {
    curl_easy_setopt(access_.get(), CURLOPT_SHARE, share);
  }

  std::vector<Cookie> all() const override {
    const std::lock_guard lock(one_at_a_time);
    return list();
  }

  void put(const std::vector<Cookie>& cookies) override {
    const std::lock_guard lock(one_at_a_time);
    for (const Cookie& cookie : cookies) set(cookie);
  }

  // Each request looks through all cookies of a site: more than any honest one has would stop all downloads.
  // The caller has the turn.
  void forget_oldest() {
    constexpr std::size_t most = 1000;
    if (noted_ < most) return;
    noted_ = 0;
    std::map<Text, std::size_t> of_site;
    std::vector<Cookie> cookies = list();
    for (auto cookie = cookies.rbegin(); cookie != cookies.rend(); ++cookie) {
      if (++of_site[site_of(cookie->domain)] <= most) continue;
      cookie->expires = 1;
      set(*cookie);
    }
  }

  void note(const SetCookie& cookie) override {
    constexpr std::size_t most = 180;  // of a host, as in browsers
    const std::lock_guard lock(news_mutex_);
    ++noted_;
    auto& of_host = places_[cookie.url.substr(0, cookie.url.find('/', 8))];
    const Text name = cookie.line.substr(0, cookie.line.find('='));
    const auto older = of_host.find(name);
    if (older != of_host.end()) {
      news_.erase(older->second);
    } else if (of_host.size() == most) {
      return;
    }
    of_host[name] = news_.insert(news_.end(), cookie);
  }

  std::vector<SetCookie> take_news() override {
    const std::lock_guard lock(news_mutex_);
    places_.clear();
    const auto news = std::exchange(news_, {});
    return {news.begin(), news.end()};
  }

 private:
  std::vector<Cookie> list() const {
    curl_slist* lines = nullptr;
    curl_easy_getinfo(access_.get(), CURLINFO_COOKIELIST, &lines);
    const Lines owner(lines);
    std::vector<Cookie> cookies;
    for (; lines; lines = lines->next) {
      Cookie cookie = read_cookie_line(lines->data);
      if (cookie.expires == 0 || cookie.expires > std::time(nullptr)) cookies.push_back(std::move(cookie));
    }
    return cookies;
  }
  void set(const Cookie& cookie) {
    if (has_control_characters(cookie.domain + cookie.path + cookie.name + cookie.value)) return;
    curl_easy_setopt(access_.get(), CURLOPT_COOKIELIST, cookie_line(cookie).c_str());
  }

  Easy access_;
  std::atomic<std::size_t> noted_ = 0;  // since the oldest ones were forgotten
  std::mutex news_mutex_;
  std::list<SetCookie> news_;
  std::map<Text, std::map<Text, std::list<SetCookie>::iterator>> places_;  // by host and name
};

bool sent_to(const Cookie& cookie, View host) {
  return cookie.domain.starts_with('.') ? ("." + Text(host)).ends_with(cookie.domain) : host == cookie.domain;
}

// "a=1; b=2" for a host. A cookie of that name which the host gets already takes the new value, so that none
// is sent twice.
void put_own_cookies(CookieJar& jar, const Text& address, View text) {
  const Text host = host_of(address);
  std::vector<Cookie> known = jar.all(), changed;
  for (View rest = text; !rest.empty();) {
    const View item = trimmed(rest.substr(0, rest.find(';')));
    rest.remove_prefix(std::min(rest.find(';'), rest.size() - 1) + 1);
    const auto equals = item.find('=');
    if (equals == View::npos) continue;
    const View name = trimmed(item.substr(0, equals));
    const auto old = std::find_if(known.begin(), known.end(), [&](const Cookie& cookie) {
      return cookie.name == name && sent_to(cookie, host);
    });
    Cookie cookie = old == known.end() ? Cookie{.domain = host, .name = Text(name)} : *old;
    cookie.value = trimmed(item.substr(equals + 1));
    const Text domain = cookie.domain == host ? "" : "; Domain=" + cookie.domain;
    jar.note({address, Text(item) + "; Path=" + cookie.path + domain + (cookie.secure ? "; Secure" : "")});
    changed.push_back(std::move(cookie));
  }
  jar.put(changed);
}

// "accept-language" becomes "Accept-Language".
Text header_name(View name) {
  Text neat(name);
  for (std::size_t i = 0; i < neat.size(); ++i) {
    const bool first = i == 0 || neat[i - 1] == '-';
    if (first && neat[i] >= 'a' && neat[i] <= 'z') neat[i] = static_cast<char>(neat[i] - 'a' + 'A');
  }
  return neat;
}

struct Header {
  Text name, value;
};

bool is(const Header& header, const char* name) {
  return ::strcasecmp(header.name.c_str(), name) == 0;
}

// The request's own lines without those that only the client can know, and the usual ones where missing.
std::vector<Header> complete_headers(const Request& request, const Text& address, const Text& agent) {
  std::vector<Header> headers;
  for (const Text& line : request.headers) {
    const auto colon = line.find(':');
    if (colon == Text::npos) continue;
    Header header{header_name(trimmed(View(line).substr(0, colon))),
                  Text(trimmed(View(line).substr(colon + 1)))};
    const bool clients_own =
        is(header, "Host") || is(header, "Accept-Encoding") || is(header, "Content-Length");
    if (!clients_own) headers.push_back(std::move(header));
  }
  const auto usual = [&](const char* name, const Text& value) {
    const bool there =
        std::any_of(headers.begin(), headers.end(), [&](const Header& h) { return is(h, name); });
    if (!there) headers.push_back({name, value});
  };
  usual("User-Agent", agent);
  usual("Accept", "*/*");
  usual("Referer", address);
  usual("Accept-Language", "zh-cn");
  if (request.post) usual("Content-Type", "application/x-www-form-urlencoded");
  return headers;
}

// A page, or a part of one, or a drawing in SVG, which may run scripts. A picture that a script sends as
// "text/html" is a picture: texts hold no zero byte.
bool is_markup(View type, View beginning) {
  beginning.remove_prefix(std::min(beginning.find_first_not_of("\xEF\xBB\xBF \t\r\n"), beginning.size()));
  if (beginning.starts_with('<')) return true;
  const auto types = {"text/", "html", "javascript", "json", "/xml"};
  const auto is_in_type = [&](View name) { return type.find(name) != View::npos; };
  return std::any_of(types.begin(), types.end(), is_in_type) && beginning.find('\0') == View::npos;
}

bool is_port_of_proxy(const Text& port) {
  for (const char* name : proxy_variables)
    if (const char* proxy = std::getenv(name); proxy && port_of(proxy) == port) return true;
  return false;
}

// Routers trust whoever asks from here: a page of the internet must not lead to them, nor may a redirect.
class Fence {
 public:
  // `proxies`: those that were met so far, as "address port".
  Fence(CURL* easy, bool may_lead_here, std::set<Text>& proxies)
      : easy_(easy), may_lead_here_(may_lead_here), proxies_(proxies) {
    curl_easy_setopt(easy, CURLOPT_PREREQDATA, this);
    curl_easy_setopt(
        easy, CURLOPT_PREREQFUNCTION, +[](void* self, char* server, char*, int port, int) {
          return static_cast<Fence*>(self)->lets(server, port) ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
        });
  }
  bool led_here() const { return led_here_; }

 private:
  // Only a proxy answers at another port than the address names; some have the port of pages. Where they
  // lead, the host alone can tell.
  bool lets(const Text& server, int number) {
    const char* url = nullptr;
    curl_easy_getinfo(easy_, CURLINFO_EFFECTIVE_URL, &url);
    const Text port = std::to_string(number), place = server + " " + port;
    if (port_of(url) != port || is_port_of_proxy(port)) proxies_.insert(place);
    led_here_ = in_own_network(proxies_.contains(place) ? host_of(url) : server);
    const bool lets = may_lead_here_ || !led_here_;
    may_lead_here_ = led_here_;
    return lets;
  }

  CURL* easy_;
  bool may_lead_here_, led_here_ = false;
  std::set<Text>& proxies_;
};

// Where one answer goes.
class Receiver {
 public:
  // `cookies`: null when the request went without the user's own, which its answer must not replace either.
  Receiver(CURL* easy, CookieJar* cookies, const Request& request, const Path* into, std::size_t bound)
      : easy_(easy), cookies_(cookies), media_(request.media), into_(into), bound_(bound) {
    curl_easy_setopt(easy, CURLOPT_HEADERDATA, this);
    curl_easy_setopt(
        easy, CURLOPT_HEADERFUNCTION, +[](char* data, std::size_t, std::size_t size, void* self) {
          static_cast<Receiver*>(self)->take_header({data, size});
          return size;
        });
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(
        easy, CURLOPT_WRITEFUNCTION, +[](char* data, std::size_t, std::size_t size, void* self) {
          return static_cast<Receiver*>(self)->take({data, size}) ? size : 0;
        });
  }

  Answer finish(CURLcode result) {
    long status = 0;
    const char *url = nullptr, *type = nullptr;
    curl_easy_getinfo(easy_, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(easy_, CURLINFO_EFFECTIVE_URL, &url);
    curl_easy_getinfo(easy_, CURLINFO_CONTENT_TYPE, &type);
    Answer answer{.status = static_cast<int>(status), .url = url ? url : "", .type = type ? type : ""};
    answer.media = media_;
    answer.end = end_ != Answer::End::whole ? end_ : end_of(result);
    if (answer.ok()) answer.end = check_file(answer.type);
    if (answer.end == Answer::End::whole && !into_) answer.body = std::move(body_);
    answer.sure_end = has_sure_end();
    answer.whole_size = whole_size();
    return answer;
  }

 private:
  const char* header(const char* name) const {
    curl_header* found = nullptr;
    return curl_easy_header(easy_, name, 0, CURLH_HEADER, -1, &found) == CURLHE_OK ? found->value : nullptr;
  }

  bool has_sure_end() const {
    long version = 0;
    curl_easy_getinfo(easy_, CURLINFO_HTTP_VERSION, &version);
    return version > CURL_HTTP_VERSION_1_1 || header("Content-Length") || header("Transfer-Encoding");
  }

  std::int64_t whole_size() const {  // "bytes 0-9/4000"
    const char* range = header("Content-Range");
    const char* slash = range ? std::strchr(range, '/') : nullptr;
    return slash ? std::atoll(slash + 1) : 0;
  }

  static Answer::End end_of(CURLcode result) {
    switch (result) {
      case CURLE_OK:
        return Answer::End::whole;
      case CURLE_URL_MALFORMAT:
      case CURLE_UNSUPPORTED_PROTOCOL:
        return Answer::End::refused;
      case CURLE_PEER_FAILED_VERIFICATION:
        return Answer::End::untrusted;
      default:
        return Answer::End::broken;
    }
  }

  void take_header(View line) {
    constexpr View set_cookie = "set-cookie:";
    if (!cookies_ || line.size() < set_cookie.size() ||
        ::strncasecmp(line.data(), set_cookie.data(), set_cookie.size()) != 0)
      return;
    const char* url = nullptr;
    curl_easy_getinfo(easy_, CURLINFO_EFFECTIVE_URL, &url);
    line = line.substr(0, line.find_first_of("\r\n"));
    cookies_->note({url, Bytes(trimmed(line.substr(set_cookie.size())))});
  }

  bool take(View part) {
    if (into_) return take_into_file(part);
    if (body_.size() + part.size() > bound_) end_ = Answer::End::refused;
    if (end_ == Answer::End::whole) body_ += part;
    return end_ == Answer::End::whole;
  }

  bool take_into_file(View part) {
    long status = 0;
    curl_easy_getinfo(easy_, CURLINFO_RESPONSE_CODE, &status);
    if (status < 200 || status >= 300) return true;
    const Break while_writing;
    if (!file_) file_.emplace(*into_);
    constexpr std::size_t enough_to_know = 512;
    if (body_.size() < enough_to_know) body_ += part.substr(0, enough_to_know);
    return file_->write(part) || file_failed();
  }

  bool file_failed() {
    end_ = file_->disk_full() ? Answer::End::disk_full : Answer::End::unwritable;
    return false;
  }

  // A file counts only with a body, and a picture only when it is no page.
  Answer::End check_file(View type) {
    if ((into_ || media_) && body_.empty()) return Answer::End::broken;
    // Baidu's picture server sends its logo in place of a picture, and only this header says so.
    if (media_ && header("Error-Message")) return Answer::End::broken;
    if (media_ && is_markup(type, View(body_).substr(0, 512))) return Answer::End::no_media;
    const Break while_writing;
    if (into_ && !file_->finish()) file_failed();
    return end_;
  }

  CURL* easy_;
  CookieJar* cookies_;
  bool media_;
  const Path* into_;
  std::size_t bound_;
  Bytes body_;  // only its beginning when it goes into a file
  std::optional<NewFile> file_;
  Answer::End end_ = Answer::End::whole;
};

class CurlHttp : public Http {
 public:
  CurlHttp(HttpLimits limits, Text name)
      : limits_(limits), name_(std::move(name)), test_hosts_(test_hosts()) {
    if (!test_hosts_) return;
    add(connect_to_, ":443:127.0.0.1:" + test_hosts_->https_port);
    add(connect_to_, "::127.0.0.1:" + test_hosts_->http_port);
  }

  Answer send(const Request& request, std::stop_token stop, const Path* into) override {
    const auto harmful = [](const Text& line) { return has_control_characters(line); };
    // No server takes such a long address, and curl would wait with the rest of it.
    constexpr std::size_t too_long = 20'000;
    if (request.url.size() > too_long || harmful(request.url) || harmful(request.cookies) ||
        std::any_of(request.headers.begin(), request.headers.end(), harmful)) {
      return {.url = request.url, .end = Answer::End::refused};
    }
    Text address = wire_form(request.url);
    const Lines headers = take_headers(request, address);
    const std::lock_guard lock(one_at_a_time);
    const bool may_lead_here = request.page.empty() || hosts_here_.contains(host_of(request.page));
    if (!may_lead_here && in_own_network(host_of(address)))
      return {.url = request.url, .end = Answer::End::refused};
    cookies_.forget_oldest();
    const Easy owner(curl_easy_init());
    CURL* easy = owner.get();
    set_rules(easy);
    if (request.post) set_body(easy, request.body);
    if (request.anew) {
      curl_easy_setopt(easy, CURLOPT_FRESH_CONNECT, 1L);
      curl_easy_setopt(easy, CURLOPT_DNS_CACHE_TIMEOUT, 0L);
    }
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, headers.get());
    const Fence fence(easy, may_lead_here, proxies_);
    const auto latest = Clock::now() + limits_.in_memory;
    constexpr int most_redirects = 10;
    bool with_cookies = true;
    for (int redirects = 0;; ++redirects) {
      if (with_cookies && is_foreign(request, address)) with_cookies = leave_cookies(easy);
      curl_easy_setopt(easy, CURLOPT_URL, address.c_str());
      if (!into) set_time(easy, latest);
      Receiver receiver(easy, with_cookies ? &cookies_ : nullptr, request, into, limits_.body_in_memory);
      const auto result = run(easy, address, stop);
      Answer answer = receiver.finish(result.value_or(CURLE_ABORTED_BY_CALLBACK));
      if (!result) answer.end = Answer::End::stopped;
      if (result == CURLE_COULDNT_RESOLVE_HOST && is_unknown(host_of(address), stop))
        answer.end = Answer::End::nowhere;
      if (answer.status != 0) note_place(host_of(answer.url), fence.led_here());
      address = answer.end == Answer::End::whole ? led_on(easy, answer.status) : "";
      if (!request.follows) answer.leads_to = std::exchange(address, {});
      if (address.empty()) return answer;
      if (redirects == most_redirects) return {.status = answer.status, .end = Answer::End::broken};
    }
  }

  CookieJar& cookies() override { return cookies_; }

 private:
  using Clock = std::chrono::steady_clock;

  // Whether the user's cookies stay away, since whoever wrote the page must not act with his login.
  static bool is_foreign(const Request& request, const Text& address) {
    if (request.url.is_own || (request.page.empty() && !request.login_hosts)) return false;
    const Text host = host_of(address);
    if (const auto* hosts = request.login_hosts) return std::ranges::find(*hosts, host) == hosts->end();
    return site_of(host_of(request.page)) != site_of(host);
  }
  bool leave_cookies(CURL* easy) const {
    curl_easy_setopt(easy, CURLOPT_SHARE, without_cookies_.get());
    curl_easy_setopt(easy, CURLOPT_COOKIEFILE, "");  // for those that this request gets on its way
    return false;
  }

  // Where a redirect leads; "": it is none. Only a few repeat what was posted.
  static Text led_on(CURL* easy, int status) {
    const char* address = nullptr;
    curl_easy_getinfo(easy, CURLINFO_REDIRECT_URL, &address);
    if (address && status < 307) curl_easy_setopt(easy, CURLOPT_HTTPGET, 1L);
    return address ? percent_coded(address) : "";  // servers send blanks and letters as they are
  }

  // Whether the name server says that there is no such host. Without a network curl has the same error.
  static bool is_unknown(const Text& host, const std::stop_token& stop) {
    std::promise<int> answer;
    std::future<int> error = answer.get_future();
    const Break while_asking;
    std::thread([host, answer = std::move(answer)]() mutable {
      addrinfo* found = nullptr;
      answer.set_value(::getaddrinfo(host.c_str(), nullptr, nullptr, &found));
      if (found) ::freeaddrinfo(found);
    }).detach();  // nobody can end it
    const auto latest = Clock::now() + std::chrono::seconds(10);
    while (error.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
      if (stop.stop_requested() || Clock::now() > latest) return false;
    return error.get() == EAI_NONAME;
  }

  void note_place(const Text& host, bool is_here) {
    if (is_here) {
      hosts_here_.insert(host);
    } else {
      hosts_here_.erase(host);
    }
  }

  // Cookies that were written as a header line go into the jar, too.
  Lines take_headers(const Request& request, const Text& address) {
    Lines lines;
    add(lines, "Expect:");
    Text own_cookies = request.cookies;
    for (const Header& header : complete_headers(request, address, name_)) {
      if (is(header, "Cookie")) {
        own_cookies += "; " + header.value;
      } else {
        add(lines, header.name + (header.value.empty() ? ";" : ": " + header.value));
      }
    }
    if (!own_cookies.empty()) put_own_cookies(cookies_, address, own_cookies);
    return lines;
  }

  void set_rules(CURL* easy) const {
    curl_easy_setopt(easy, CURLOPT_SHARE, share_.get());
    curl_easy_setopt(easy, CURLOPT_COOKIEFILE, "");  // reads no file, but turns the cookies on
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);  // a stop doesn't wait for a name server
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_DEFAULT_PROTOCOL, "http");
    curl_easy_setopt(easy, CURLOPT_ACCEPT_ENCODING, "");
    curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT, static_cast<long>(limits_.connecting.count()));
    curl_easy_setopt(easy, CURLOPT_LOW_SPEED_TIME, static_cast<long>(limits_.stalled.count()));
    curl_easy_setopt(easy, CURLOPT_LOW_SPEED_LIMIT, 1000L);
    curl_easy_setopt(easy, CURLOPT_CAPATH, nullptr);  // one file holds them all, and is kept in memory
    if (!test_hosts_) return;
    curl_easy_setopt(easy, CURLOPT_CONNECT_TO, connect_to_.get());
    curl_easy_setopt(easy, CURLOPT_CAINFO, test_hosts_->ca_file.c_str());
    curl_easy_setopt(easy, CURLOPT_PROXY, "");
  }

  static void set_body(CURL* easy, const Bytes& body) {
    curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
    curl_easy_setopt(easy, CURLOPT_POSTFIELDS, body.data());
  }

  static void set_time(CURL* easy, Clock::time_point latest) {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(latest - Clock::now());
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, std::max(1L, static_cast<long>(left.count())));
  }

  // Nothing when it was stopped.
  std::optional<CURLcode> run(CURL* easy, const Text& address, const std::stop_token& stop) {
    const Text site = address.substr(0, address.find('/', View("https://").size()));
    Connections connections = borrow_connections(site);
    CURLM* multi = connections.multi.get();
    // The usual 4 are fewer than the hosts of one product's pictures.
    curl_multi_setopt(multi, CURLMOPT_MAXCONNECTS, 30L);
    curl_multi_add_handle(multi, easy);
    {
      const std::stop_callback wake(stop, [multi] { curl_multi_wakeup(multi); });
      int running = 1;
      while (running && !stop.stop_requested()) {
        curl_multi_perform(multi, &running);
        const Break while_waiting;
        if (running) curl_multi_poll(multi, nullptr, 0, 1000, nullptr);
      }
    }
    int left = 0;
    const CURLMsg* message = curl_multi_info_read(multi, &left);
    const auto result = message ? std::optional(message->data.result) : std::nullopt;
    curl_multi_remove_handle(multi, easy);
    connections.sites.insert(site);
    idle_.push_back(std::move(connections));
    return result;
  }

  // What a transfer leaves to a later one.
  struct Connections {
    Multi multi{curl_multi_init()};
    std::set<Text> sites{};  // where they lead, as "https://img.alicdn.com"
  };

  // Those used last that lead to the site, else any.
  Connections borrow_connections(const Text& site) {
    if (idle_.empty()) return {};
    const auto leads_there = [&](const Connections& idle) { return idle.sites.contains(site); };
    const auto found = std::find_if(idle_.rbegin(), idle_.rend(), leads_there);
    if (found != idle_.rend()) std::swap(*found, idle_.back());
    Connections connections = std::move(idle_.back());
    idle_.pop_back();
    return connections;
  }

  const HttpLimits limits_;
  const Text name_;
  std::optional<TestHosts> test_hosts_;
  Lines connect_to_;
  Share share_ =
      share_of({CURL_LOCK_DATA_COOKIE, CURL_LOCK_DATA_DNS, CURL_LOCK_DATA_SSL_SESSION, CURL_LOCK_DATA_HSTS});
  Share without_cookies_ = share_of({CURL_LOCK_DATA_DNS, CURL_LOCK_DATA_SSL_SESSION, CURL_LOCK_DATA_HSTS});
  SharedCookies cookies_{share_.get()};
  std::vector<Connections> idle_;
  std::set<Text> proxies_, hosts_here_;  // hosts that lie on this machine or in its network
};

}  // namespace

std::unique_ptr<Http> make_http(HttpLimits limits, Text name) {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  ::signal(SIGPIPE, SIG_IGN);  // a server that hangs up is an error code, not the end of the program
  return std::make_unique<CurlHttp>(limits, std::move(name));
}
