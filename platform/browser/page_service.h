#pragma once
// Serves pages from the built-in browser. It lives in the window thread; workers call what Pages declares.
#include <deque>
#include <set>

#include "platform/browser/page_visit.h"
#include "platform/cookies.h"
#include "platform/files.h"

class CookieBridge;

class PageService final : public QObject, public Pages {
 public:
  struct Options {
    Path folder{};  // the browser's own data; it keeps logins until the next start
    PageVisit::Limits limits{};
    std::function<Text(View shop)> account{};
    std::function<void(View shop, View account)> save_account{};
    std::function<void(bool now)> waits_for_user{};  // it is called on the window thread
  };
  PageService(CookieJar&, Options);  // the jar must outlive the service
  ~PageService() override;

  BrowserPage get(const PageRequest&, std::stop_token) override;
  void forget() override;

  // Opens the user's own browser window, which has an address line. When he closes it, it is only hidden, and
  // comes back as it was.
  void open_browser(const PageProfile&, View address = {});
  void close();  // whoever waits for a page, or asks later, gets an answer

 private:
  void start();
  void serve_next();
  std::shared_ptr<PageOrder> next_order();
  std::unique_ptr<PageWindow> make_window(const PageProfile&, QWebEngineNewWindowRequest* = nullptr);
  void load_cookies();
  void save_cookies();
  bool is_seen(View cookie_domain) const;

  CookieJar& jar_;
  const Options options_;
  Bytes saved_cookies_;
  std::unique_ptr<QWebEngineProfile> profile_;
  std::unique_ptr<CookieBridge> cookies_;
  std::unique_ptr<PageWindow> browser_;
  std::unique_ptr<PageVisit> visit_;

  // The window of the latest list stays open for a while, because the list's next page may be wanted.
  struct List {
    Text address{};
    int number = 0;
    std::unique_ptr<PageWindow> window{};
  } list_;
  QTimer forgets_list_;

  mutable std::mutex mutex_;  // guards the members below
  std::deque<std::shared_ptr<PageOrder>> orders_;
  std::set<Text> seen_sites_;
  bool closed_ = false;
};
