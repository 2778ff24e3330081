#include "platform/browser/cookie_bridge.h"

#include <QDateTime>
#include <QTimer>
#include <QUrl>
#include <utility>

using namespace std::chrono_literals;

namespace {

Cookie to_cookie(const QNetworkCookie& cookie) {
  return {.domain = cookie.domain().toStdString(),
          .path = cookie.path().toStdString(),
          .name = cookie.name().toStdString(),
          .value = cookie.value().toStdString(),
          .expires = cookie.isSessionCookie() ? 0 : cookie.expirationDate().toSecsSinceEpoch(),
          .secure = cookie.isSecure(),
          .http_only = cookie.isHttpOnly()};
}

// `old` keeps what the client doesn't know: whether pages of another site may send the cookie along. Shops
// are spread over several sites, so a new one may be.
QNetworkCookie to_browser_cookie(const Cookie& cookie, QNetworkCookie old) {
  if (old.name().isEmpty() && cookie.secure) old.setSameSitePolicy(QNetworkCookie::SameSite::None);
  old.setName(QByteArray::fromStdString(cookie.name));
  old.setValue(QByteArray::fromStdString(cookie.value));
  old.setPath(QString::fromStdString(cookie.path));
  // A domain would make it hold for sub-domains, too.
  old.setDomain(cookie.domain.starts_with('.') ? QString::fromStdString(cookie.domain) : QString());
  old.setExpirationDate(cookie.expires ? QDateTime::fromSecsSinceEpoch(cookie.expires) : QDateTime());
  old.setSecure(cookie.secure);
  old.setHttpOnly(cookie.http_only);
  return old;
}

QUrl origin(const Cookie& cookie) {
  QUrl url;
  url.setScheme(cookie.secure ? QStringLiteral("https") : QStringLiteral("http"));
  url.setHost(QString::fromStdString(cookie.domain.substr(cookie.domain.starts_with('.') ? 1 : 0)));
  url.setPath(QString::fromStdString(cookie.path));
  return url;
}

// The browser keeps expiry times to the microsecond and may shorten them.
bool same(const Cookie& a, const Cookie& b) {
  return a.value == b.value && (a.expires == 0) == (b.expires == 0) && std::abs(a.expires - b.expires) < 60;
}

}  // namespace

CookieBridge::CookieBridge(QWebEngineCookieStore& store, CookieJar& jar) : store_(store), jar_(jar) {
  connect(&store_, &QWebEngineCookieStore::cookieAdded, this, &CookieBridge::added);
  connect(&store_, &QWebEngineCookieStore::cookieRemoved, this, &CookieBridge::removed);
}

CookieBridge::Key CookieBridge::key(const Cookie& cookie) {
  return {cookie.domain, cookie.path, cookie.name};
}

void CookieBridge::added(const QNetworkCookie& raw) {
  const Cookie cookie = to_cookie(raw);
  stored_[key(cookie)] = raw;
  jar_.put({cookie});
}

// A cookie with a new value is reported as removed and added again: only what stays away is gone.
void CookieBridge::removed(const QNetworkCookie& raw) {
  Cookie cookie = to_cookie(raw);
  if (stored_.erase(key(cookie)) == 0) return;
  QTimer::singleShot(50ms, this, [this, cookie]() mutable {
    if (stored_.contains(key(cookie))) return;
    cookie.expires = 1;
    jar_.put({cookie});
  });
}

void CookieBridge::bring_to_browser() {
  const std::set<Key> before = std::exchange(shared_, {});
  for (const Cookie& cookie : jar_.all()) {
    shared_.insert(key(cookie));
    const auto old = stored_.find(key(cookie));
    if (old != stored_.end() && same(to_cookie(old->second), cookie)) continue;
    store_.setCookie(to_browser_cookie(cookie, old == stored_.end() ? QNetworkCookie() : old->second),
                     origin(cookie));
  }
  // What the client never took stays with the browser alone.
  for (const auto& [key, cookie] : stored_)
    if (before.contains(key) && !shared_.contains(key))
      store_.deleteCookie(cookie, origin(to_cookie(cookie)));
}

void CookieBridge::forget(const std::function<bool(View domain)>& keep) {
  std::erase_if(stored_, [&](const auto& entry) {
    const Cookie cookie = to_cookie(entry.second);
    if (keep(cookie.domain)) return false;
    store_.deleteCookie(entry.second, origin(cookie));
    return true;
  });
}
