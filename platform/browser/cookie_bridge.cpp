#include "platform/browser/cookie_bridge.h"

#include <QDateTime>
#include <QTimer>
#include <QUrl>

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

QUrl origin(const Cookie& cookie) {
  QUrl url;
  url.setScheme(cookie.secure ? QStringLiteral("https") : QStringLiteral("http"));
  url.setHost(QString::fromStdString(cookie.domain.substr(cookie.domain.starts_with('.') ? 1 : 0)));
  url.setPath(QString::fromStdString(cookie.path));
  return url;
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

// The browser reports a cookie that gets a new value as removed and then as added. So the client's cookie
// goes only if the browser's stays away, and if the client has no newer value by then.
void CookieBridge::removed(const QNetworkCookie& raw) {
  const Cookie cookie = to_cookie(raw);
  stored_.erase(key(cookie));
  QTimer::singleShot(50ms, this, [this, cookie] {
    if (stored_.contains(key(cookie))) return;
    for (Cookie& known : jar_.all()) {
      if (key(known) != key(cookie) || known.value != cookie.value) continue;
      known.expires = 1;
      jar_.put({known});
    }
  });
}

void CookieBridge::bring_to_browser() {
  for (const SetCookie& news : jar_.take_news())
    for (const QNetworkCookie& cookie : QNetworkCookie::parseCookies(QByteArray::fromStdString(news.line)))
      store_.setCookie(cookie, QUrl::fromEncoded(QByteArray::fromStdString(news.url)));
}

void CookieBridge::forget(const std::function<bool(View domain)>& keep) {
  std::erase_if(stored_, [&](const auto& entry) {
    const Cookie cookie = to_cookie(entry.second);
    if (keep(cookie.domain)) return false;
    store_.deleteCookie(entry.second, origin(cookie));
    return true;
  });
}
