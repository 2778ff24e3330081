#pragma once
// One visit to a site: asking it, passing its logins and checks, telling the user, saving files whole. The
// engines of items, link collectors and albums derive from it.
#include <atomic>
#include <functional>

#include "platform/browser/pages.h"
#include "toolkit/encoding.h"
#include "toolkit/json.h"
#include "toolkit/links.h"
#include "toolkit/names.h"
#include "toolkit/settings.h"
#include "toolkit/text.h"
#include "visit/folder_book.h"
#include "visit/known_sites.h"
#include "visit/outcome.h"
#include "visit/refusals.h"
#include "visit/silent_hosts.h"

// The window as a worker sees it. Every call may come from any thread.
class VisitHost {
 public:
  virtual ~VisitHost() = default;
  virtual Settings settings() = 0;          // The user's settings as they stand now.
  virtual void status(const Text&) = 0;     // The line that says what is being done.
  virtual void counter(const Text&) = 0;    // The small line below the status.
  virtual void progress(int position) = 0;  // The position is a number from 0 to 100.
  virtual void pause(std::chrono::milliseconds, const std::stop_token&);  // A stop request ends the pause.
};

struct VisitRun {
  VisitHost& host;
  Http& http;
  Pages& pages;
  std::stop_token stop;
  std::shared_ptr<KnownSites> sites = std::make_shared<KnownSites>();  // The visits of a batch share them.
};

// An answer counts only when it holds one of its marks: the texts that its reader looks for next. A login, a
// check or "busy" comes with status 200, too.
using Marks = std::vector<Text>;
// The mark for a piece of HTML that has no text of its own: everything counts that is no login.
inline const Text any_html = "\1html";
inline const Text any_style_sheet = "\1css";
bool holds(View answer, const Marks&);
bool asks_for_login(const Answer&);  // Whether an answer without its mark wants a login or a check.
// In place of marks, for readers that look closer: whether an answer is what was asked for.
using AnswerTest = std::function<bool(View answer)>;

// What the user can do where an answer is `untrusted`.
inline constexpr View refused_certificate =
    "网站的安全证书无法通过验证！请检查电脑的日期和时间，以及杀毒软件是否在扫描加密网页。";

// What came of a question.
struct Reading {
  Text text{};  // "": the answer is not what was asked for.
  Answer answer{.end = Answer::End::stopped};
  bool is_whole = true;             // False: the text may lack something, because the site's scripts made it.
  Refusal refusal = Refusal::none;  // Why there is no text, where the site says so.
};

// What becomes of an item's link when an answer doesn't come.
enum class Lacking {
  holds,    // The link stays in the box, unless the answer is gone for good.
  told,     // The link stays, too, but goes when the site refuses: it answers only its members.
  is_fine,  // Another source stands in for the answer, or nobody misses it.
};

// A login or a check that a site may answer with in place of what was asked.
struct Gate {
  std::function<bool(View page)> stands{};  // Whether a page is such a login or check.
  // The page where the user passes it. Of a page for people it is the page itself, unless an address is
  // named: once it is there, it counts as the answer.
  std::function<PageRequest(View page)> show{};
};
// The same gate in front of a page for people: the page itself is shown, with the gate's caption.
Gate gate_of_page(const Gate&);

class Visit {
 public:
  // `key` names the site in the user's section 网址设置. Without a key each role names its site itself, as in
  // "jd.item".
  Visit(const VisitRun&, View key, View link);
  Visit(const Visit&) = delete;
  Visit& operator=(const Visit&) = delete;

  Text link;          // The link as the user typed it, with its http or https.
  Text page_address;  // The latest page, at first the link. Relative addresses are completed against it.

  // The one way to ask for a text. What a site refuses to the client is a matter of `Request::is_page`: a
  // page for people is then opened in the built-in browser, and each later one of this site at once. An
  // address may begin with "//", "http:" or "https:", or be relative. While the answer has no mark, it is
  // asked for again after a pause. When a login or check stands in front of it, the user may pass the gate;
  // when he doesn't, no other gate of this visit is shown.
  Reading read(const Request&, const Marks&, const Gate& = {});
  Reading read(const Request&, const AnswerTest&, const Gate& = {});
  Answer send(Request);
  // The page as a relay server gets it. The user may name such a server as "relay.host" in the section
  // 网址设置. "": he named none, or it didn't answer in time.
  Text request_page_via_relay(View url);
  BrowserPage browser(PageRequest);
  // From now on the browser opens the site's pages at once.
  void leave_to_browser(View address) { run_.sites->note_browser(address); }
  bool kept_out() const { return gate_closed_; }  // Whether the user didn't pass a login or check.
  // Fetches a picture, a video or another file, and tries once more where that may help. With a path it goes
  // into that file. Any thread may call.
  Answer fetch_file(const Text& address, const Path* into = nullptr) {
    return fetch_file(Request{.url = address, .media = true}, into);
  }
  Answer fetch_file(const Request&, const Path* into = nullptr);

  // The host of an interface or a picture server: the known one, else that of the link. The user may name
  // another one as "SITE.ROLE" in the section 网址设置. An `Address` that begins with this host is asked for
  // with the user's login.
  Address host(View role, View known = {}) const;
  // A key or signature that a service wants, which the user may change in the same section.
  Text setting(View role, View known) const;
  Text cookie(View domain, View name) const;
  const Settings& settings() const { return settings_; }  // The settings as they stood when the step began.
  void take_settings();                                   // From now on they are as they stand now.
  void ask_silent_hosts_again() { http_.begin_anew(); }   // For the next of several albums.

  bool going();    // Each piece of work asks it first; false ends the visit.
  void give_up();  // The link leads nowhere: nothing more is done, and the link stays in the box.
  bool given_up() const { return given_up_; }
  bool stop_asked() const { return run_.stop.stop_requested(); }
  void wait(std::chrono::milliseconds) const;  // A stop request ends the wait.

  void begin_step(View status);  // It takes the settings, too.
  void status(View text);
  void counter(View text);
  void progress(int position);

  // Counts an answer that did not come, and keeps the link where a later try may bring it. `what` is how the
  // user knows it.
  void missed(const Answer&, Lacking = Lacking::holds, const Text& what = {});
  void count_missing(const Text& what = {});  // Counts something that no later try brings.
  void count_new_file();

  Outcome outcome{};

 private:
  Request named_by_page(Request) const;
  Reading read_page(const Request&, const Text& address, const AnswerTest&, const Gate&);
  Reading ask_client(const Request&, const AnswerTest&, const Gate&);
  BrowserPage open_page(const Request&, PageRequest, const AnswerTest&, const Gate&);

  const VisitRun run_;
  const std::shared_ptr<void> cookies_;  // While a visit holds them, nobody clears the cookies.
  WithoutSilentHosts http_;
  const Text key_;
  Settings settings_;
  bool given_up_ = false;
  std::atomic<bool> gate_closed_ = false;
};

// Fetches a file without a visit.
Answer fetch_file(Http&, std::stop_token, const Request&, const Path* into = nullptr);
