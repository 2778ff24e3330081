#pragma once
// The browser and the HTTP client have the same cookies: what the browser stores reaches the client at once,
// and what the client's answers brought reaches the browser before its next page.
#include <QNetworkCookie>
#include <QObject>
#include <QWebEngineCookieStore>
#include <functional>
#include <map>
#include <tuple>

#include "platform/cookies.h"

class CookieBridge final : public QObject {
 public:
  CookieBridge(QWebEngineCookieStore&, CookieJar&);
  void bring_to_browser();
  void forget(const std::function<bool(View domain)>& keep);  // not those of the client

 private:
  using Key = std::tuple<Text, Text, Text>;  // domain, path, name
  static Key key(const Cookie&);
  void added(const QNetworkCookie&);
  void removed(const QNetworkCookie&);

  QWebEngineCookieStore& store_;
  CookieJar& jar_;
  std::map<Key, QNetworkCookie> stored_;  // what the browser has stored since the program's start
};
