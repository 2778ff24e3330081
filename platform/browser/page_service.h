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
    Path folder{};  // the browser's own data: a login lasts from one start to the next
    PageVisit::Limits limits{};
    std::function<Text(View shop)> account{};
    std::function<void(View shop, View account)> save_account{};
    std::function<void(bool now)> waits_for_user{};  // on the window thread
  };
  PageService(CookieJar&, Options);  // the jar outlives the service
  ~PageService() override;

  BrowserPage get(const PageRequest&, std::stop_token) override;
  void forget() override;

  // A browser window with an address line. Closed, it is only hidden, and comes back as it was.
  void open_browser(const PageProfile&, View address = {});
  void close();  // answers everyone who waits, and whoever comes later

 private:
  void start();
  void serve_next();
  std::shared_ptr<PageOrder> next_order();
  std::unique_ptr<PageWindow> make_window(const PageProfile&);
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

  // The latest list whose next page may be wanted.
  struct List {
    Text address{};
    int number = 0;
    std::unique_ptr<PageWindow> window{};
  } list_;
  QTimer forgets_list_;

  mutable std::mutex mutex_;  // guards what follows
  std::deque<std::shared_ptr<PageOrder>> orders_;
  std::set<Text> seen_sites_;
  bool closed_ = false;
};
