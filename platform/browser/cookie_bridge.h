#pragma once
// Makes one set of the browser's cookies and the HTTP client's: what the browser stores reaches the client at
// once, what plain requests brought reaches the browser before its next page.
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
  void forget(const std::function<bool(View domain)>& keep);  // the browser's side only

 private:
  using Key = std::tuple<Text, Text, Text>;  // domain, path, name
  static Key key(const Cookie&);
  void added(const QNetworkCookie&);
  void removed(const QNetworkCookie&);

  QWebEngineCookieStore& store_;
  CookieJar& jar_;
  std::map<Key, QNetworkCookie> stored_;  // by the browser, since the program's start
};
