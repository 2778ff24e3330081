#include "platform/browser/page_service.h"

#include <QCoreApplication>
#include <QWebEngineNewWindowRequest>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <sstream>

#include "platform/browser/cookie_bridge.h"
#include "platform/browser/fence.h"
#include "platform/gui/text.h"
#include "platform/site_of.h"

namespace {

constexpr const char* cookie_file = "cookies.txt";    // the client's cookies; the browser keeps its own
constexpr const char* news_file = "new_cookies.txt";  // cookies that the browser gets at its next start

Text host_of(const SetCookie& cookie) {
  return QUrl::fromEncoded(QByteArray::fromStdString(cookie.url)).host().toStdString();
}

}  // namespace

PageService::PageService(CookieJar& jar, Options options) : jar_(jar), options_(std::move(options)) {
  connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this, &PageService::close);
  forgets_list_.setSingleShot(true);
  forgets_list_.setInterval(std::chrono::minutes(2));
  forgets_list_.callOnTimeout(this, [this] { list_ = {}; });
  load_cookies();
}

PageService::~PageService() {
  close();
}

BrowserPage PageService::get(const PageRequest& request, std::stop_token stop) {
  const auto order = std::make_shared<PageOrder>(request, std::move(stop));
  {
    const std::lock_guard lock(mutex_);
    if (closed_) return {.end = BrowserPage::End::closed};
    orders_.push_back(order);
    QMetaObject::invokeMethod(this, &PageService::serve_next, Qt::QueuedConnection);
  }
  return order->wait();
}

void PageService::start() {
  if (profile_) return;
  profile_ = std::make_unique<QWebEngineProfile>(QStringLiteral("kolvane"));
  profile_->setPersistentStoragePath(path_to_qstring(options_.folder));
  // The cache is so small that it is as good as none. Clearing it or turning it off would make the next page
  // hang.
  profile_->setHttpCacheMaximumSize(1);
  profile_->setPersistentCookiesPolicy(QWebEngineProfile::ForcePersistentCookies);
  profile_->setUrlRequestInterceptor(new Fence(profile_.get()));
  profile_->setHttpAcceptLanguage(QStringLiteral("zh-CN,zh;q=0.9"));
  profile_->settings()->setDefaultTextEncoding(QStringLiteral("GBK"));
  profile_->settings()->setUnknownUrlSchemePolicy(QWebEngineSettings::DisallowUnknownUrlSchemes);
  // The browser opens its store of cookies only with the first page.
  QWebEnginePage(profile_.get()).setUrl(QUrl(QStringLiteral("about:blank")));
  cookies_ = std::make_unique<CookieBridge>(*profile_->cookieStore(), jar_);
}

void PageService::serve_next() {
  if (visit_) return;
  const auto order = next_order();
  if (!order) return;
  start();
  const PageRequest& request = order->request;
  const auto next = [this, order] {
    if (auto window = visit_->take_list()) {
      list_ = {order->request.address, order->request.number, std::move(window)};
      forgets_list_.start();
    }
    visit_.reset();
    save_cookies();
    serve_next();
  };
  const bool goes_on = list_.window && list_.address == request.address && list_.number < request.number;
  if (goes_on) list_.window->conceal();
  visit_ = std::make_unique<PageVisit>(
      order, goes_on ? std::move(list_.window) : make_window(request.profile), goes_on ? list_.number : 0,
      options_.limits, PageVisit::Told{.waits_for_user = options_.waits_for_user, .over = [this, next] {
                                         QMetaObject::invokeMethod(this, next, Qt::QueuedConnection);
                                       }});
}

std::shared_ptr<PageOrder> PageService::next_order() {
  const std::lock_guard lock(mutex_);
  while (!orders_.empty()) {
    const auto order = std::move(orders_.front());
    orders_.pop_front();
    if (!order->stop.stop_requested()) return order;
  }
  return nullptr;
}

std::unique_ptr<PageWindow> PageService::make_window(const PageProfile& profile,
                                                     QWebEngineNewWindowRequest* request) {
  auto window = std::make_unique<PageWindow>(*profile_, profile.hint);
  if (request) request->openIn(&window->page());  // The page forgets what it was told before.
  connect(&window->page(), &QWebEnginePage::navigationRequested, cookies_.get(),
          &CookieBridge::bring_to_browser);
  window->when_seen = [this](const QUrl& url) {
    const std::lock_guard lock(mutex_);
    seen_sites_.insert(site_of(url.host().toStdString()));
  };
  window->make_second = [this, profile](QWebEngineNewWindowRequest& second) {
    return make_window(profile, &second);
  };
  if (profile.for_phones) window->pass_for_phone();
  if (const LoginForm& login = profile.login; !login.origin.empty()) {
    const auto save = [this, shop = login.shop](View account) {
      if (options_.save_account) options_.save_account(shop, account);
    };
    window->offer_login(login, options_.account ? options_.account(login.shop) : Text(), save);
  }
  return window;
}

void PageService::open_browser(const PageProfile& profile, View address) {
  start();
  if (!browser_) {
    browser_ = make_window(profile);
    browser_->offer_address_line();
    browser_->when_closed = [this] { save_cookies(); };
  }
  if (!address.empty()) browser_->open(address);
  browser_->reveal();
}

bool PageService::is_seen(View cookie_domain) const {
  const std::lock_guard lock(mutex_);
  return seen_sites_.contains(site_of(cookie_domain));
}

void PageService::forget() {
  if (jar_.held()) return;
  const auto keep = [this](View domain) { return is_seen(domain); };
  std::vector<Cookie> cookies = jar_.all();
  std::erase_if(cookies, [&](const Cookie& cookie) { return keep(cookie.domain); });
  for (Cookie& cookie : cookies) cookie.expires = 1;
  jar_.put(cookies);
  for (const SetCookie& cookie : jar_.take_news())
    if (keep(host_of(cookie))) jar_.note(cookie);
  QMetaObject::invokeMethod(this, [this, keep] {
    if (cookies_) cookies_->forget(keep);
  });
}

void PageService::close() {
  std::deque<std::shared_ptr<PageOrder>> waiting;
  {
    const std::lock_guard lock(mutex_);
    closed_ = true;
    waiting.swap(orders_);
  }
  for (const auto& order : waiting) order->answer({.end = BrowserPage::End::closed});
  visit_.reset();
  list_ = {};
  browser_.reset();
  save_cookies();
  if (cookies_) cookies_->forget([this](View domain) { return is_seen(domain); });
  Bytes news;
  for (const SetCookie& cookie : jar_.take_news())
    if (is_seen(host_of(cookie))) news += cookie.url + "\t" + cookie.line + "\n";
  if (!news.empty()) append_file(options_.folder / news_file, news);
}

// Keeps the cookies of sites that the user has seen, so that his logins last. The file lies in a folder that
// only he can read.
void PageService::save_cookies() {
  Bytes lines;
  for (const Cookie& cookie : jar_.all())
    if (is_seen(cookie.domain)) lines += cookie_line(cookie) + "\n";
  if (lines == saved_cookies_ || !make_private_folder(options_.folder)) return;
  if (write_file(options_.folder / cookie_file, lines)) saved_cookies_ = lines;
}

void PageService::load_cookies() {
  saved_cookies_ = read_file(options_.folder / cookie_file).value_or(Bytes());
  std::vector<Cookie> cookies;
  std::istringstream lines(saved_cookies_);
  for (Bytes line; std::getline(lines, line);) {
    cookies.push_back(read_cookie_line(line));
    seen_sites_.insert(site_of(cookies.back().domain));
  }
  jar_.put(cookies);
  std::istringstream news(read_file(options_.folder / news_file).value_or(Bytes()));
  for (Bytes url, line; std::getline(news, url, '\t') && std::getline(news, line);) jar_.note({url, line});
  remove_file(options_.folder / news_file);
}
