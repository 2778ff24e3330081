#pragma once
// One visit to a site: asking it, passing its logins and checks, telling the user, saving files whole. The
// engines of items, link collectors and albums derive from it.
#include <functional>
#include <set>

#include "platform/browser/pages.h"
#include "toolkit/encoding.h"
#include "toolkit/json.h"
#include "toolkit/links.h"
#include "toolkit/names.h"
#include "toolkit/settings.h"
#include "toolkit/text.h"
#include "visit/folder_book.h"
#include "visit/outcome.h"
#include "visit/silent_hosts.h"

// The window as a worker sees it. Every call may come from any thread.
class VisitHost {
 public:
  virtual ~VisitHost() = default;
  virtual Settings settings() = 0;          // as they stand now; asked anew when a step begins
  virtual void status(const Text&) = 0;     // the line that says what is being done
  virtual void counter(const Text&) = 0;    // the small line below it
  virtual void progress(int position) = 0;  // 0 to 100
  virtual void pause(std::chrono::milliseconds, const std::stop_token&);  // a stop request ends it
};

struct VisitRun {
  VisitHost& host;
  Http& http;
  Pages& pages;
  std::stop_token stop;
};

// What an answer must hold to be one: one of these texts, which its reader looks for next. A login, a check
// or "busy" comes with status 200, too.
using Marks = std::vector<Text>;
// For pieces of HTML without a text of their own: all that is no login. `""` says that there is none.
inline const Text any_html = "\1html";
inline const Text any_style_sheet = "\1css";
bool holds(View answer, const Marks&);
bool is_login_address(View);         // a request may be led there
bool asks_for_login(const Answer&);  // or for a password: for answers without their mark
// For readers that look closer: whether an answer is what was asked for.
using AnswerTest = std::function<bool(View answer)>;

// What came of a question.
struct Reading {
  Text text{};  // "" unless it is what was asked for
  Answer answer{.end = Answer::End::stopped};
};

// What becomes of an item's link when an answer doesn't come.
enum class Lacking {
  holds,    // it stays in the box, unless that answer is gone for good
  told,     // a refusal lets it go: the site answers only its members
  is_fine,  // another source stands in for it, or nobody misses it
};

// A login or a check that a site may answer with in place of what was asked.
struct Gate {
  std::function<bool(View page)> stands{};       // whether that is one
  std::function<PageRequest(View page)> show{};  // where the user passes it
  int times = 3;                                 // at most, for one request
};

class Visit {
 public:
  // `key` names the site in the section 网址设置. "": each role comes with its own, as in "jd.item".
  Visit(const VisitRun&, View key, View link);
  Visit(const Visit&) = delete;
  Visit& operator=(const Visit&) = delete;

  Text link;          // with the scheme that it has
  Text page_address;  // at first the link; relative addresses are completed against it

  // The one way to ask for a text. An address may come as "//x", "http:", "https:" or relative.
  // Asked again after a pause while no mark comes. The user may pass the gate that stands in front of it;
  // when he doesn't, nothing more of this visit bothers him.
  Reading read(const Request&, const Marks&, const Gate& = {});
  Reading read(const Request&, const AnswerTest&, const Gate& = {});
  Answer send(Request);
  // The page as a relay server gets it, which the user names as "relay.host" in the section 网址设置. ""
  // without one, or when it doesn't answer in time.
  Text request_page_via_relay(View url);
  BrowserPage browser(const PageRequest&);
  bool kept_out() const { return gate_closed_; }  // the user didn't pass a login or check
  // A picture, video or other file, once more where that may help. With a path it goes into that file. Any
  // thread may call.
  Answer fetch_file(const Text& address, const Path* into = nullptr) {
    return fetch_file(Request{.url = address, .media = true}, into);
  }
  Answer fetch_file(const Request&, const Path* into = nullptr);  // one with headers of its own

  // Of an interface or picture server: the link's, unless a known one is named. The user's section 网址设置
  // may hold another one, as "SITE.ROLE". An `Address` that begins with it goes with the user's login.
  Address host(View role, View known = {}) const;
  // A key or signature that a service wants, from the same section.
  Text setting(View role, View known) const;
  Text cookie(View domain, View name) const;
  const Settings& settings() const { return settings_; }  // as they stood when the step began
  void take_settings();                                   // as they stand now
  void ask_silent_hosts_again() { http_.begin_anew(); }   // for the next of several albums

  bool going();    // asked before each piece of work; false ends them all
  void give_up();  // the link leads nowhere: nothing more is done, and it stays in the box
  bool given_up() const { return given_up_; }
  bool stop_asked() const { return run_.stop.stop_requested(); }
  void wait(std::chrono::milliseconds) const;  // a stop request ends it

  void begin_step(View status);  // takes the settings, too
  void status(View text);
  void counter(View text);
  void progress(int position);

  // Counts what did not come, and keeps the link where a later try may bring it. `what` tells the user.
  void missed(const Answer&, Lacking = Lacking::holds, const Text& what = {});
  void count_missing(const Text& what = {});  // what no later try brings
  void count_new_file();

  Outcome outcome{};

 protected:
  Text status_front_{};  // in front of each status

 private:
  Request named_by_page(Request) const;

  const VisitRun run_;
  const std::shared_ptr<void> cookies_;  // nobody clears them
  WithoutSilentHosts http_;
  const Text key_;
  Settings settings_;
  bool given_up_ = false, gate_closed_ = false;
};

// The same without a visit.
Answer fetch_file(Http&, std::stop_token, const Request&, const Path* into = nullptr);
