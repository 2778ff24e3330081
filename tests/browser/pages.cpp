/*
 * Drives real browser windows against a test shop that answers for made-up hosts and notes what it
 * was asked. A worker thread asks the page service for an address and blocks, while the window
 * thread keeps its events going in wait_until, plays the user with clicks, keys and scripts, and
 * then takes the answer. What a page could do is judged mainly by the requests and cookies that
 * reached the shop. The shop lives as long as the program, so its pages and counts outlast a test;
 * some tests therefore compare with a count taken before.
 */
#include <gtest/gtest.h>
#include <netdb.h>
#include <unistd.h>

#include <QApplication>
#include <QDialog>
#include <QLibraryInfo>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QTranslator>
#include <QWebEnginePage>
#include <atomic>
#include <future>
#include <set>
#include <sstream>

#include "platform/browser/page_service.h"
#include "platform/browser/setup.h"
#include "platform/gui/text.h"
#include "platform/http.h"
#include "tests/browser/shop.h"
#include "tests/support/temporary_folder.h"
#include "toolkit/encoding.h"
#include "toolkit/html.h"
#include "toolkit/text.h"

using namespace std::chrono_literals;
using End = BrowserPage::End;

namespace {

// Far more time than these pages need, so that a busy machine doesn't end them early. Tests about
// running out of time set limits of their own.
constexpr PageVisit::Limits patient{.hidden = 60s, .user = 60s};

// Keeps a copy of the marker, because the function is called on pages that come after the caller's
// text is gone.
std::function<bool(View)> holds(const Text& marker) {
  return [marker](View page) { return page.find(marker) != View::npos; };
}

// A service with its HTTP client, and workers that ask while the window thread goes on.
struct Service {
  explicit Service(PageVisit::Limits limits = patient)
      : options{.folder = folder / "browser", .limits = limits} {}

  // Starts the request on a thread of its own, since get() blocks until the page is done. The
  // service must live until the future is ready.
  std::future<BrowserPage> ask(const Text& address, PageProfile profile = {}, std::stop_token stop = {},
                               int number = 1) {
    // Replaces whatever the profile says, so the tests that come through here share one settling
    // time.
    profile.settle = 200ms;
    return std::async(std::launch::async, [=, this] { return pages.get({address, profile, number}, stop); });
  }
  static BrowserPage answer(std::future<BrowserPage> page) {
    // Waiting in get() at once would block the window thread, and the page that it waits for needs
    // this thread to go on.
    EXPECT_TRUE(wait_until([&] { return page.wait_for(0s) == std::future_status::ready; }));
    return page.get();
  }

  // The order of these members counts. The options take their path from the folder, and the pages
  // take the client's cookies and the finished options. On the way out the pages go first, before
  // what they use.
  TemporaryFolder folder;
  std::unique_ptr<Http> http = make_http();
  PageService::Options options;
  PageService pages{http->cookies(), options};
};

// A page may not be ready for the first click.
bool click(const PageWindow& window, const std::function<bool()>& done) {
  // Looks before each click whether it is done, then clicks and gives the page half a second. The
  // point lies inside the bodies, 400 pixels high, that the tests use for clicking.
  return wait_until([&] {
    if (done()) return true;
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, QPoint(200, 200));
    return wait_until(done, 500ms);
  });
}

// Reads the latest request for an address, given as host and path with its query. The header "a=1;
// b=2" is split at blanks and cut at the semicolons, which gives "a=1" and "b=2" in a set, as
// their order doesn't matter.
std::set<Text> sent_cookies(View address) {
  const auto requests = shop().requests();
  for (auto request = requests.rbegin(); request != requests.rend(); ++request) {
    if (request->host + request->path != address) continue;
    std::set<Text> cookies;
    std::istringstream line(request->header("Cookie"));
    for (Text cookie; line >> cookie;) cookies.insert(cookie.substr(0, cookie.find(';')));
    return cookies;
  }
  // Differs from the empty set, so a request that was never sent isn't taken for one without
  // cookies.
  return {"no request"};
}

}  // namespace

TEST(Pages, HiddenPageIsBuiltByItsScripts) {
  const int before = shop().requests_for("built.com/item");
  // Only the first request fails, the next one gets the page below.
  shop().once("built.com/item", {.status = 503});
  // The marker is put together by the script, so it isn't in the text that was sent and can come
  // only from the built page. It also waits for an animation frame, which a browser may withhold
  // from a window that isn't shown.
  shop().page(
      "built.com/item",
      "<meta charset=utf-8><title>连衣裙</title><div id=list></div><script>"
      "setTimeout(() => requestAnimationFrame(() => { list.textContent = 'J_' + 'SmallImgs'; }), 500);"
      "</script>");
  Service service;
  const BrowserPage page =
      Service::answer(service.ask("http://built.com/item", {.ready = holds("J_SmallImgs"), .reloads = 3}));
  EXPECT_EQ(page.end, End::ready);
  // Two requests, the failed one and its repetition, although the profile would allow three
  // reloads.
  EXPECT_EQ(shop().requests_for("built.com/item"), before + 2)
      << "only a page that failed is loaded again at once";
  EXPECT_NE(page.source.find("<title>连衣裙"), Text::npos);
  EXPECT_EQ(page.address, "http://built.com/item");
}

TEST(Pages, SignedInOnceServesTheBrowserAndPlainRequests) {
  // The first visit meets the login form. Once that is sent, the same address gives the page with
  // "hideBox".
  shop().page("my.shop.com/item", "<div id=hideBox>");
  shop().once("my.shop.com/item",
              {.body = "<div class=login-form><form action=/login>", .type = "text/html"});
  // Scripts can't read an HttpOnly cookie, so the plain client can get it only from the browser's
  // own store.
  shop().answer("my.shop.com/login",
                {.status = 302, .headers = {"Location: /item", "Set-Cookie: user=7; Path=/; HttpOnly"}});
  // Set for the whole domain by one of its hosts, so it has to go to my.shop.com as well.
  shop().answer("api.shop.com/a", {.body = "a", .headers = {"Set-Cookie: plain=8; Domain=shop.com"}});
  shop().answer("other.com/a", {.body = "a", .headers = {"Set-Cookie: other=9"}});
  const PageProfile profile{.ready = holds("hideBox"), .needs_user = holds("login-form"), .hint = "请登录"};

  Service service;
  // These two requests put cookies into the client before the browser has opened a page. The
  // window must carry them along.
  service.http->send({.url = "http://api.shop.com/a"}, {});
  service.http->send({.url = "http://other.com/a"}, {});
  auto page = service.ask("https://my.shop.com/item", profile);
  ASSERT_TRUE(wait_until(window_on_screen));
  EXPECT_EQ(sent_cookies("my.shop.com/item"), std::set<Text>{"plain=8"});
  EXPECT_EQ(window_on_screen()->windowTitle(), to_qstring("shop.com：请登录"));
  window_on_screen()->page().runJavaScript(QStringLiteral("document.forms[0].submit()"));
  EXPECT_EQ(Service::answer(std::move(page)).end, End::ready);
  EXPECT_FALSE(window_on_screen());

  // Asks with the client alone, without the browser, and tells which cookies went with it.
  const auto plain_cookies = [&](const Text& host) {
    service.http->send({.url = "http://" + host + "/plain"}, {});
    return sent_cookies(host + "/plain");
  };
  EXPECT_EQ(plain_cookies("my.shop.com"), (std::set<Text>{"plain=8", "user=7"}));
  // The browser now has the cookie of other.com too, in a visit that the user saw nothing of.
  Service::answer(service.ask("http://other.com/a"));
  {
    // While this is held, forget() has to spare the cookies of a site that only the program
    // visited. It is released at the end of the block, and the same call then removes them.
    const auto visit = service.http->cookies().hold();
    service.pages.forget();
    EXPECT_EQ(plain_cookies("other.com"), std::set<Text>{"other=9"}) << "another window is at work there";
  }
  service.pages.forget();
  EXPECT_EQ(plain_cookies("my.shop.com"), (std::set<Text>{"plain=8", "user=7"})) << "the user saw this shop";
  EXPECT_EQ(plain_cookies("other.com"), std::set<Text>{});
  // The browser's own store must have forgotten the cookie as well, or it would come back with
  // this visit.
  Service::answer(service.ask("http://other.com/b"));
  EXPECT_EQ(sent_cookies("other.com/b"), std::set<Text>{});
}

TEST(Pages, OtherSitesCantActWithTheLogin) {
  // By the rules for SameSite, the first cookie stays at home when another site loads a picture
  // from the bank, and the second one goes along.
  const auto cookies = [](const Text& user) {
    return std::vector<Text>{"Set-Cookie: user=" + user + "; Secure; SameSite=Lax",
                             "Set-Cookie: part=1; Secure; SameSite=None"};
  };
  shop().answer("bank.com/", {.body = "<p>there", .type = "text/html", .headers = cookies("7")});
  shop().answer("bank.com/renew", {.body = "a", .headers = cookies("8")});
  shop().page("bank.com/own", "<p>own");
  shop().answer("evil.com/", {.body = "<p>evil<img src=https://bank.com/pay.jpg>",
                              .type = "text/html",
                              .headers = {"Set-Cookie: track=1; Max-Age=1000"}});
  // Stands outside the loop, so the second round finds the browser's profile of the first, as
  // after a new start of the program.
  const TemporaryFolder folder;
  for (const char* start : {"first", "second"}) {
    const auto http = make_http();
    PageService pages(http->cookies(), {.folder = folder / "browser", .limits = patient});
    // A visible page counts as seen by the user, which decides whether the site's cookies are
    // kept.
    const auto ask = [&](const Text& address, bool visible = false) {
      const PageProfile profile{.visible = visible, .settle = 200ms};
      auto page = std::async(std::launch::async, [&] { return pages.get({address, profile}, {}); });
      EXPECT_EQ(Service::answer(std::move(page)).end, End::ready);
    };
    if (start == View("first")) {
      ask("https://bank.com/", true);
      // The client gets a newer login than the browser had, 8 instead of 7. The browser has to
      // take it over, and keep it for the second round.
      http->send({.url = "https://bank.com/renew"}, {});
    }
    ask("https://evil.com/");
    // The picture on the strange page may carry only the cookie that allows it. The login must be
    // missing although the browser knows it.
    EXPECT_EQ(sent_cookies("bank.com/pay.jpg"), std::set<Text>{"part=1"}) << start;
    // The cookie would live for 1000 seconds and so could last into the second round. It has to be
    // gone by then.
    EXPECT_EQ(sent_cookies("evil.com/"), std::set<Text>{}) << "the user never saw this site";
    ask("https://bank.com/own");
    // On its own site the bank gets both cookies, also in the second round, where nobody has
    // signed in again.
    EXPECT_EQ(sent_cookies("bank.com/own"), (std::set<Text>{"user=8", "part=1"})) << start;
  }
}

TEST(Pages, LeadNowhereInTheUsersNetworkUnlessTheyLieThere) {
  const Text router = "<img src=http://192.168.1.1/restart.jpg>";
  shop().page("192.168.1.2/", router);
  // These addresses look harmless and only redirect into the local network, so looking at the
  // first address isn't enough.
  for (const Text way : {"frame", "page"}) shop().redirect("far.com/" + way, "http://192.168.1.1/" + way);
  shop().page("far.com/worker.js", "new WebSocket('ws://192.168.1.1/worker')");
  // Tries the ways in which a page can load something: a picture, a sandboxed frame with its own
  // text, a redirected frame, and a socket from the page and from a shared worker. The last
  // picture is added half a second later.
  shop().page("far.com/", router + "<iframe sandbox srcdoc='" + router + "'></iframe>" +
                              "<iframe src=/frame></iframe><script>onload = () => setTimeout(() =>"
                              " { document.body.append(Object.assign(new Image, {src: '/last.jpg'})) }, 500);"
                              "new WebSocket('ws://192.168.1.1/socket');"
                              "new SharedWorker('/worker.js')</script>");
  Service service;
  // The marker ends in a quotation mark and a bracket, as the browser writes the finished element.
  // The script itself has a different sign behind the name and doesn't match.
  Service::answer(service.ask("http://far.com/", {.ready = holds("last.jpg\">")}));
  // The late picture shows that the page had time for its other requests. Without it, the zeros
  // below could just mean too early.
  EXPECT_TRUE(wait_until([] { return shop().requests_for("far.com/last.jpg") == 1; }));
  EXPECT_EQ(Service::answer(service.ask("http://far.com/page")).end, End::unreachable);
  for (const Text path : {"restart.jpg", "frame", "socket", "worker", "page"})
    EXPECT_EQ(shop().requests_for("192.168.1.1/" + path), 0) << path;
  // A page that lies in the local network may load from its neighbours, so the same picture is
  // fetched here.
  Service::answer(service.ask("http://192.168.1.2/"));
  EXPECT_EQ(shop().requests_for("192.168.1.1/restart.jpg"), 1);
}

// Its name leads to this machine, as one of a stranger's may.
TEST(Pages, LeadNowhereInTheUsersNetworkByNameUnlessHeNamesIt) {
  char name[256] = "";
  ::gethostname(name, sizeof name - 1);
  addrinfo* found = nullptr;
  // Without an address for the name there is nothing to refuse, and the test would prove nothing.
  if (::getaddrinfo(name, nullptr, nullptr, &found) != 0) GTEST_SKIP() << "nothing knows this machine's name";
  ::freeaddrinfo(found);
  const Text router = "http://" + Text(name);
  // The picture from the page's own host tells when the browser has got past the frame.
  shop().page("far.com/frame", "<iframe src=" + router + "/frame></iframe><img src=/frame.jpg>");
  // Sends a form, so that the whole page would move to the local address and not just a part of
  // it.
  shop().page("far.com/whole", "<form method=post action=" + router +
                                   "/whole></form><script>document.forms[0].submit()</script>");
  Service service;
  Service::answer(service.ask("http://far.com/frame"));
  EXPECT_TRUE(wait_until([] { return shop().requests_for("far.com/frame.jpg") == 1; }));
  Service::answer(service.ask("http://far.com/whole"));
  for (const Text path : {"/frame", "/whole"}) EXPECT_EQ(shop().requests_for(router + path), 0) << path;
  // The same address opens when it is asked for by name, so the zeros above come from the rule and
  // not from a host that can't be reached.
  EXPECT_EQ(Service::answer(service.ask(router + "/frame")).end, End::ready);
}

TEST(Pages, ASavedDescriptionShowsItsPicturesButDoesNothing) {
  // Mixes two plain pictures with things that act by themselves: an error handler, a frame,
  // embedded objects, a refresh, a script and a form with a focused button. Each would show as a
  // request of its own.
  shop().page("saved.com/",
              saved_page("<img src=/1_790x60.jpg><img src=/2_790x60.jpg>"
                         "<p>saved<img src=/a.jpg><img src=/none onerror=\"fetch('/handler')\">"
                         "<iframe src=/frame></iframe><object data=/object></object><embed src=/embed>"
                         "<META http-equiv=refresh content='0;url=/next'>"
                         "<script>fetch('/script')</script><form action=/login><button autofocus>"));
  Service service;
  auto page = service.ask("http://saved.com/", {.ready = holds("there"), .visible = true});
  PageWindow* window = window_showing(QStringLiteral("http://saved.com/"));
  ASSERT_TRUE(window);
  // The program may still run scripts in the window, and uses that here to press the button. Even
  // so the form must not be sent.
  window->page().runJavaScript(QStringLiteral("document.querySelector('button').click()"));
  EXPECT_FALSE(wait_until([] { return shop().requests_for("saved.com/login") > 0; }, 500ms));
  // Pictures have to load, otherwise the zeros below would also fit a page that shows nothing.
  EXPECT_EQ(shop().requests_for("saved.com/a.jpg"), 1);
  for (const Text part : {"handler", "script", "frame", "object", "embed", "next"})
    EXPECT_EQ(shop().requests_for("saved.com/" + part), 0) << part;

  // The first one doesn't move, because texts may lie on it.
  window->resize(1800, 600);
  // Shared with the callback, which may be called after the waiting here has ended.
  const auto one_below_the_other = std::make_shared<bool>(false);
  // At more than 1600 pixels, two pictures of 790 would fit side by side. The second must stand
  // below the first: at x = 8, the body's margin, and y = 8 + 60 = 68. The question is repeated,
  // since the window takes its new size later.
  EXPECT_TRUE(wait_until([&] {
    window->page().runJavaScript(
        QStringLiteral("innerWidth > 1600 && document.images[1].x == 8 && document.images[1].y == 68"),
        [one_below_the_other](const QVariant& told) { *one_below_the_other |= told.toBool(); });
    return *one_below_the_other;
  }));
  window->close();
  EXPECT_EQ(Service::answer(std::move(page)).end, End::closed);
}

TEST(Pages, EveryRequestEndsForItsOwnReason) {
  // Opens two questions while it loads. In a hidden page they must not hold up the test, as nobody
  // could answer them.
  shop().page("a.com/never", "<p>加载中<script>alert('请登录'), confirm('登录吗？')</script>");
  shop().page("a.com/last", "<p>last");
  shop().answer("a.com/slow", {.body = "<p>slow", .type = "text/html", .delay = 3s});
  const PageProfile shown{.ready = holds("there"), .hint = "请登录", .visible = true};
  // The hasty service gives up hidden pages after a second, the last one gives up on the user
  // after a second but lets hidden pages take their time. This way each limit is tested apart from
  // the other.
  Service service, hasty({.hidden = 1s, .user = 1s}), alone({.hidden = 60s, .user = 1s});

  auto closed = service.ask("http://a.com/never", shown);
  ASSERT_TRUE(wait_until(window_on_screen));
  window_on_screen()->close();
  EXPECT_EQ(Service::answer(std::move(closed)).end, End::closed);

  EXPECT_EQ(Service::answer(hasty.ask("http://a.com/never", {.ready = holds("there")})).end, End::timed_out);
  // A window that nobody touches ends like one that was closed, not like a page that took too
  // long.
  EXPECT_EQ(Service::answer(alone.ask("http://a.com/never", shown)).end, End::closed) << "the user is away";
  EXPECT_EQ(Service::answer(service.ask("http://127.0.0.1:1/")).end, End::unreachable);

  // The fault arises on the way through the service and has to come out at the one who asked,
  // through the future, without harming the requests that follow.
  const PageProfile faulty{.ready = [](View) -> bool { throw std::out_of_range("a fault in a reader"); }};
  EXPECT_THROW(Service::answer(service.ask("http://a.com/last", faulty)), std::out_of_range);

  std::stop_source stop;
  auto stopped = service.ask("http://a.com/slow", {}, stop.get_token());
  // Stops only when the request has reached the shop. Its answer takes three seconds, so the page
  // is sure to be on its way.
  ASSERT_TRUE(wait_until([] { return shop().requests_for("a.com/slow") > 0; }));
  // Asked before the stop, so it waits behind the slow page and is the one that could get the
  // wrong text.
  auto next = service.ask("http://a.com/last");
  stop.request_stop();
  EXPECT_EQ(Service::answer(std::move(stopped)).end, End::stopped);
  EXPECT_NE(Service::answer(std::move(next)).source.find("<p>last"), Text::npos)
      << "the page that comes late belongs to nobody";

  auto open = service.ask("http://a.com/never", shown);
  ASSERT_TRUE(wait_until(window_on_screen));
  // Has no window yet when the service closes. Both the open page and the waiting one must be
  // answered, or their threads would wait on.
  auto waiting = service.ask("http://a.com/last");
  service.pages.close();
  EXPECT_EQ(Service::answer(std::move(open)).end, End::closed);
  EXPECT_EQ(Service::answer(std::move(waiting)).end, End::closed);
  // After closing, a new request is answered at once instead of waiting for a window.
  EXPECT_EQ(Service::answer(service.ask("http://a.com/last")).end, End::closed);
}

TEST(Pages, AskUntouchedOnlyInTheUsersOwnBrowser) {
  // The answer to the question becomes a path, so that the shop's requests tell what the page was
  // told: "/true" or "/false".
  const Text question =
      "<meta charset=utf-8><script>fetch(origin + '/' + confirm('删除？')).then(() => alert('好'))</script>";
  for (const Text host : {"ask.com", "xn--sk-6kc.com"}) shop().page(host + "/", question);
  Service service;
  // In a page that the program opened and nobody has touched, the question is answered with no,
  // without a box.
  Service::answer(service.ask("http://ask.com/", {.visible = true}));
  EXPECT_TRUE(wait_until([] { return shop().requests_for("ask.com/false") == 1; }));

  std::vector<QString> seen;
  QTimer user;
  // Plays the user from a timer, because the box appears while the test itself is waiting. It
  // notes the address and the text, agrees to the first box, and closes the whole window at the
  // second.
  user.callOnTimeout([&] {
    for (QWidget* window : QApplication::topLevelWidgets()) {
      auto* box = qobject_cast<QMessageBox*>(window);
      if (!box || !box->isVisible()) continue;
      const auto* address = window_on_screen()->findChild<QLineEdit*>(QStringLiteral("address"));
      seen.insert(seen.end(), {address->text(), box->text()});
      if (seen.size() == 2) {
        box->button(QMessageBox::Ok)->click();
      } else {
        window_on_screen()->close();
      }
    }
  });
  user.start(50ms);
  // What stands before the "@" is a user name, not the host. The real host has one Russian letter,
  // so the address line must show it in its encoded form, "xn--sk-6kc.com".
  service.pages.open_browser({}, "http://login.bank.com%2F@аsk.com/");  // with a Russian "а"
  // Four texts, as each of the two boxes leaves an address and a message.
  EXPECT_TRUE(wait_until([&] { return seen.size() == 4 && !window_on_screen(); }));
  const QString place = QStringLiteral("http://xn--sk-6kc.com/");
  EXPECT_EQ(seen, (std::vector{place, QStringLiteral("删除？"), place, QStringLiteral("好")}));
  // Comes from the button that was pressed, in contrast to the "false" of the untouched page.
  EXPECT_TRUE(wait_until([] { return shop().requests_for("xn--sk-6kc.com/true") == 1; }));
}

// A question can be open when its window is wanted no longer.
TEST(Pages, AskWhoeverIsAtWorkInThemUntilTheirWindowGoes) {
  // The height makes the middle of the window clickable, where click() aims.
  const Text begin = "<meta charset=utf-8><body style='height: 400px' onclick=\"";
  shop().page("ask.com/confirm", begin + "fetch('/' + confirm('同意？'))\">");
  shop().page("ask.com/prompt", begin + "fetch('/' + prompt('验证码', 12))\">");
  // Asks again after each refusal, so turning the question down doesn't end it. Only the end of
  // the window does.
  shop().page("ask.com/ever", begin + "while (!confirm('同意？')); fetch('/never')\">");
  // One service for each case, as some of them close it. The pointer to the window becomes null
  // when Qt deletes the window.
  struct Visit {
    explicit Visit(std::chrono::seconds limit) : service({.hidden = 60s, .user = limit}) {}
    Service service;
    std::stop_source stop;
    QPointer<PageWindow> window;
  };
  // The answer is the path that the page fetches after its question, empty where the question is
  // cut off instead. In the last case nobody does anything, and the user's limit of five seconds
  // has to end it.
  const struct {
    Text page, answer;
    End end;
    std::function<void(Visit&, QDialog&)> act;
    std::chrono::seconds limit = 60s;
  } cases[] = {
      {"confirm", "true", End::closed, [](Visit&, QDialog& box) { box.findChild<QPushButton*>()->click(); }},
      {"confirm", "false", End::closed, [](Visit&, QDialog& box) { box.reject(); }},
      {"prompt", "12", End::closed, [](Visit&, QDialog& line) { line.accept(); }},
      {"prompt", "null", End::closed, [](Visit&, QDialog& line) { line.reject(); }},
      {"ever", "", End::closed, [](Visit& visit, QDialog&) { visit.window->close(); }},
      {"ever", "", End::stopped, [](Visit& visit, QDialog&) { visit.stop.request_stop(); }},
      {"ever", "", End::closed, [](Visit& visit, QDialog&) { visit.service.pages.close(); }},
      {"ever", "", End::closed, [](Visit&, QDialog&) {}, 5s}};
  for (const auto& [page, answer, end, act, limit] : cases) {
    Visit visit(limit);
    auto asked = visit.service.ask("http://ask.com/" + page, {.ready = holds("there"), .hint = "请登录"},
                                   visit.stop.get_token());
    visit.window = window_showing(to_qstring("http://ask.com/" + page));
    ASSERT_TRUE(visit.window);
    bool acted = false;
    QTimer user;
    // Acts once, on the first dialog that shows. The flag is set before acting, because the act
    // can bring up the next question while it still runs.
    user.callOnTimeout([&] {
      if (acted) return;
      for (auto* dialog : visit.window->findChildren<QDialog*>())
        if (dialog->isVisible() && !std::exchange(acted, true)) return act(visit, *dialog);
    });
    user.start(50ms);
    EXPECT_TRUE(click(*visit.window, [&] { return acted; }));
    // An answered question leaves the window open, so it is closed here once the answer has
    // arrived. In the other cases the act itself ends the visit.
    if (!answer.empty()) {
      EXPECT_TRUE(wait_until([&] { return shop().requests_for("ask.com/" + answer) > 0; })) << answer;
      visit.window->close();
    }
    EXPECT_EQ(Service::answer(std::move(asked)).end, end);
    EXPECT_FALSE(window_on_screen());
  }
}

// All pages stand still while one waits for an answer.
TEST(Pages, HoldUpOthersWithAQuestionOnlyForAWhile) {
  // Asks again until somebody agrees, which nobody does here.
  shop().page("ask.com/own", "<script>while (!confirm('?'));</script>");
  shop().answer("ask.com/other", {.body = "<p>other", .type = "text/html", .delay = 2s});
  // The other page needs two of its five seconds to load. If the question held up the browser for
  // good, that page would run out of time.
  Service service({.hidden = 5s, .user = 60s});
  service.pages.open_browser({}, "http://ask.com/own");
  EXPECT_EQ(Service::answer(service.ask("http://ask.com/other")).end, End::ready);
}

TEST(Pages, WorkWithASecondWindowThatGoesWithTheirs) {
  // Tries to open nine windows at once, each under a name of its own. Only one of them may appear.
  const Text click_to = "<meta charset=utf-8><body style='height: 400px' onclick=\"",
             many = "for (let i = 0; i < 9; ++i) open('https://partner.com/?' + i, i, 'width=500')";
  // Sends the first window on to the item, as some logins do, instead of closing itself.
  shop().page("partner.com/", click_to + "opener.location = 'https://shop.com/item'\">登录");
  shop().page("partner.com/closes", click_to + "window.close()\">登录");
  shop().page("shop.com/item", "<p>there");
  // Opens its windows twice, on a click and also while loading, where no user has asked for them.
  shop().page("shop.com/many", click_to + many + "\"><script>" + many + "</script>");
  // Opens an empty window, gives it an address a little later and waits until it is closed. This
  // needs a real link between both windows, not just a new page.
  shop().page("shop.com/empty",
              click_to +
                  "const other = window.open('');"
                  "setTimeout(() => { other.location = 'https://partner.com/closes' }, 100);"
                  "setInterval(() => { if (other.closed) location = '/item' }, 100)\">");
  // Writes straight into the empty window, whose content then calls a function of the first one.
  // There is no address to load at all.
  shop().page(
      "shop.com/writes",
      "<script>function sign_in() { location = '/item' }</script>" + click_to +
          "window.open('').document.write('<body style=height:400px onclick=opener.sign_in()>登录')\">");
  shop().page("shop.com/router", click_to + "window.open('http://192.168.1.1/', '', 'popup')\">");
  // Finds the window that belongs to another one. With none or more than one visible it gives
  // null, so a flood of windows fails the test just as a missing one does.
  const auto second = []() -> PageWindow* {
    std::vector<PageWindow*> found;
    for (QWidget* widget : QApplication::topLevelWidgets())
      if (auto* window = dynamic_cast<PageWindow*>(widget); window && window->parent() && window->isVisible())
        found.push_back(window);
    return found.size() == 1 ? found.front() : nullptr;
  };
  Service service;
  const auto ask = [&](const Text& page, std::stop_token stop = {}) {
    return service.ask("https://shop.com/" + page,
                       {.ready = holds("<p>there"), .hint = "请登录", .for_phones = true}, stop);
  };
  for (const Text page : {"many", "empty", "writes"}) {
    auto asked = ask(page);
    const PageWindow* first = window_showing(to_qstring("https://shop.com/" + page));
    ASSERT_TRUE(first);
    EXPECT_FALSE(second()) << "nobody has clicked";
    ASSERT_TRUE(click(*first, second)) << page;
    // A window that was only written into has no host to name, so its title is the hint alone.
    const QString title = to_qstring(page == "writes" ? "请登录" : "partner.com：请登录");
    EXPECT_TRUE(wait_until([&] { return second()->windowTitle() == title; })) << page;
    // The click in the second window finishes the work in the first one, and the request must be
    // answered without anybody closing a window.
    EXPECT_TRUE(click(*second(), [&] { return asked.wait_for(0s) == std::future_status::ready; })) << page;
    EXPECT_EQ(asked.get().end, End::ready) << page;
    EXPECT_FALSE(window_on_screen());
  }
  const auto requests = shop().requests();
  // Takes the first request to the partner's host. The second window has to pose as a phone, as
  // the first one does.
  const auto request = std::ranges::find(requests, "partner.com", &SeenRequest::host);
  EXPECT_EQ("User-Agent: " + request->header("User-Agent"), phone_agent);

  std::stop_source stop;
  auto stopped = ask("router", stop.get_token());
  const PageWindow* first = window_showing(QStringLiteral("https://shop.com/router"));
  ASSERT_TRUE(first && click(*first, second));
  // The browser shows its own error page in place of the refused address, which is how the test
  // knows that the attempt is over.
  EXPECT_TRUE(wait_until([&] { return second()->page().url().scheme() == QStringLiteral("chrome"); }));
  EXPECT_EQ(shop().requests_for("192.168.1.1/"), 0);
  // Stopping the request has to take the second window away together with the first.
  stop.request_stop();
  EXPECT_EQ(Service::answer(std::move(stopped)).end, End::stopped);
  EXPECT_TRUE(wait_until([] { return !window_on_screen(); }));
}

TEST(Pages, AdvertsOpenOnlyWhatTheUserClicksAndNotAsThePageAroundThem) {
  // The frame has no margin and is 500 pixels wide and high, so the click at 200, 200 lands in the
  // advert and not in the shop's page.
  shop().answer("shop.com/",
                {.body = "<body style='margin: 0'><iframe src=https://advert.com/ width=500 height=500>",
                 .type = "text/html",
                 .headers = {"Set-Cookie: own=1; Secure; SameSite=Strict",
                             "Set-Cookie: user=7; Secure; SameSite=Lax"}});
  shop().page("advert.com/",
              "<body style='height: 400px' onclick=\"window.open('https://shop.com/slow')\">"
              "<script>window.open('https://shop.com/account/delete')</script>");
  // The delay leaves time to look at the address line before the new page shows.
  shop().answer("shop.com/slow", {.body = "<p>there", .type = "text/html", .delay = 2s});
  Service service;
  service.pages.open_browser({}, "https://shop.com/");
  const auto* address = window_on_screen()->findChild<QLineEdit*>(QStringLiteral("address"));
  EXPECT_TRUE(click(*window_on_screen(), [] { return shop().requests_for("shop.com/slow") > 0; }));
  // A request that starts from another site leaves out the Strict cookie but carries the Lax one
  // when it opens a whole page. Had it gone out in the shop's own name, both would be there.
  EXPECT_EQ(sent_cookies("shop.com/slow"), std::set<Text>{"user=7"});
  EXPECT_EQ(address->text(), QStringLiteral("https://shop.com/")) << "until the other page shows";
  EXPECT_TRUE(wait_until([&] { return address->text() == QStringLiteral("https://shop.com/slow"); }));
  // The advert tried this by its script alone, without a click.
  EXPECT_EQ(shop().requests_for("shop.com/account/delete"), 0);
  window_on_screen()->close();
}

TEST(Pages, AlwaysShowTheEndOfTheirHost) {
  // Begins like a well-known login page and ends with the host that counts. At 176 letters it is
  // too long for the address line.
  const Text host =
      "login.shop.com." + Text(50, 'a') + "." + Text(50, 'b') + "." + Text(50, 'c') + ".evil.com";
  shop().page(host + "/", "<input type=password>");
  // A page made from a blob has an address that begins with "blob:" and names its origin behind
  // that.
  shop().page("evil.com/",
              "<script>location = URL.createObjectURL(new Blob(['<input type=password>'],"
              " {type: 'text/html'}))</script>");
  Service service;
  service.pages.open_browser({}, "http://" + host + "/?" + Text(200, 'd'));
  auto* address = window_on_screen()->findChild<QLineEdit*>(QStringLiteral("address"));
  const QString shown = to_qstring("http://" + host);
  EXPECT_TRUE(wait_until([&] { return address->text().startsWith(shown); }));
  // Tells which letter stands at a given place in the line, and so which part of the address can
  // be seen.
  const auto letter_at = [&](int x) { return address->cursorPositionAt({x, address->height() / 2}); };
  // The line shows 183 letters up to the end of the host. The last 8 are "evil.com", so the
  // visible part must begin at letter 175 or earlier and reach letter 183.
  EXPECT_LE(letter_at(0), shown.size() - 8);
  EXPECT_GE(letter_at(address->width()), shown.size());
  service.pages.open_browser({}, "http://evil.com/");
  EXPECT_TRUE(
      wait_until([&] { return address->text().startsWith(QStringLiteral("blob:http://evil.com/")); }));
  window_on_screen()->close();
}

TEST(Pages, ThatAskWhetherToBeLeftAreLeft) {
  QTranslator chinese;  // They ask in the program's language.
  ASSERT_TRUE(
      chinese.load(QStringLiteral("qtwebengine_zh_CN"), QLibraryInfo::path(QLibraryInfo::TranslationsPath)));
  QApplication::installTranslator(&chinese);
  // Asks on leaving, both when a click leads on and when the window closes. Browsers heed this
  // only after the user has touched the page, which the click does.
  shop().page("leave.com/",
              "<body style='height: 100vh' onclick=\"location = '/login'\">"
              "<script>onbeforeunload = event => event.returnValue = 'x'</script>");
  Service service;
  auto page = service.ask("http://leave.com/", {.ready = holds("there"), .visible = true});
  ASSERT_TRUE(wait_until(window_on_screen));
  EXPECT_TRUE(click(*window_on_screen(), [] { return shop().requests_for("leave.com/login") > 0; }));
  window_on_screen()->close();
  // Comes to an end only if closing wasn't held up by the question.
  Service::answer(std::move(page));
}

TEST(Pages, WhoeverIsLedToALoginOrACheckSeesIt) {
  shop().page("item.shop.com/8", "<p>there");
  Service service;
  // Different forms of address for a login or a check. One of them has "search.html" in its query,
  // which must not make it pass for a search.
  for (const Text wall : {"login.shop.com/new", "mobile.shop.com/login.html?from=search.html",
                          "item.shop.com/_____tmd_____/punish?x5secdata=1",
                          "www.shop.com/website-login/captcha?redirectPath=7"}) {
    shop().page("item.shop.com/7", "<script>location.href='https://" + wall + "'</script>");
    shop().page(wall, "<p>Scan me");  // in words that nobody has met yet
    // Any text without "login-form" counts as ready here, so "Scan me" would be taken for the
    // item. Only the address can tell that it isn't.
    auto page =
        service.ask("http://item.shop.com/7", {.ready = std::not_fn(holds("login-form")), .hint = "请登录"});
    ASSERT_TRUE(wait_until(window_on_screen)) << wall;
    EXPECT_EQ(window_on_screen()->page().url().toString(), to_qstring("https://" + wall));
    // Plays the user who has got through. The request ends with the item's page without being
    // asked anew.
    window_on_screen()->page().runJavaScript(QStringLiteral("location.href = 'http://item.shop.com/8'"));
    EXPECT_EQ(Service::answer(std::move(page)).end, End::ready);
  }
}

// To the front page, say.
TEST(Pages, AreOpenedOnceTheyComeWhereALoginLeadsElsewhere) {
  const Text login = "https://led.com/login";
  const Reply item{.body = "<p>there", .type = "text/html"},
      wall{.status = 302, .headers = {"Location: " + login}};
  shop().page(login, "<input type=password>");
  // Keeps the page's thread busy for 300 milliseconds, four times a second at most, so that
  // answers reach the page late.
  const Text busy = "setInterval(() => { for (const end = Date.now() + 300; Date.now() < end;); }, 250)";
  shop().page("led.com/", "<p>Welcome<script>" + busy + "</script>");
  // A single question from the page may take 800 milliseconds, little beside the busy script.
  Service service({.hidden = 60s, .user = 60s, .question = 800ms});
  const PageProfile profile{.ready = holds("there"),
                            .needs_user = holds("password"),
                            .hint = "请登录",
                            .decode = page_bytes_to_text,
                            .asks_for_rest = [](const Answer& answer, View) { return answer.limited(); }};
  // The login leads to the front page and not to the item, so the window would wait there for ever
  // if nobody looked whether the item can be had by now.
  const auto pass_login = [&] {
    ASSERT_TRUE(window_showing(to_qstring(login)));
    window_on_screen()->page().runJavaScript(QStringLiteral("location = '/'"));
  };
  // The numbers say how often the item is asked for in the background and how often it is opened
  // in the window. A limit or another login in the background must not open it again.
  const struct {
    Reply answer, page;  // what the site gives to a question, and to the window that comes back
    int questions, pages;
  } cases[] = {{item, item, 2, 2}, {item, wall, 1, 2}, {{.status = 429}, item, 1, 1}, {wall, item, 1, 1}};
  for (const auto& [answer, page, questions, pages] : cases) {
    std::atomic<int> asked = 0, opened = 0;
    shop().set_guard([&](const SeenRequest& request) -> std::optional<Reply> {
      if (request.host + request.path != "led.com/item") return {};
      // Browsers send "empty" as the destination for what a script fetches. This tells a question
      // in the background from the opening of a page.
      if (request.header("Sec-Fetch-Dest") == "empty") return ++asked, answer;
      // The first opening meets the login, which is how each case begins.
      return ++opened == 1 ? wall : page;
    });
    const int logins = shop().requests_for(login);
    auto wanted = service.ask("http://led.com/item", profile);
    pass_login();
    EXPECT_TRUE(wait_until([&] { return opened == pages && asked >= questions; }));
    // In the second case the reopened item leads to the login once more, and the user passes that
    // as well.
    if (opened == 2 && page.status == wall.status) pass_login();
    const bool is_there =
        wait_until([&] { return wanted.wait_for(0s) == std::future_status::ready; }, 2500ms);
    EXPECT_EQ(is_there, pages == 2 && page.status == item.status);
    // As long as the answer is still a login, the question is repeated. A limit ends it after the
    // first one.
    EXPECT_EQ(asked > questions, answer.status == wall.status) << "only a login is waited for";
    EXPECT_EQ(opened, pages);
    // One login for the first opening and one more if the reopened item leads there again. The
    // questions in the background get the redirection too, but must not follow it.
    EXPECT_EQ(shop().requests_for(login), logins + 1 + (page.status == wall.status))
        << "no question disturbs it";
    if (!is_there) window_on_screen()->close();
    EXPECT_EQ(Service::answer(std::move(wanted)).address,
              is_there ? "https://led.com/item" : "https://led.com/");
  }
  shop().set_guard({});
}

TEST(Pages, TellWhenTheyWaitForTheUserAndWhereHeIs) {
  shop().page("login.shop.com/", "<p>login-form");
  Service service;
  std::vector<bool> waits;
  // A second service with the same folder and limits, as the callback has to be in the options
  // before the service is made.
  PageService::Options options = service.options;
  options.waits_for_user = [&](bool now) { waits.push_back(now); };
  PageService pages(service.http->cookies(), options);
  const PageProfile profile{
      .ready = holds("there"), .needs_user = holds("login-form"), .hint = "请登录", .settle = 200ms};
  auto page = std::async(std::launch::async, [&] {
    return pages.get({"https://login.shop.com/?to=item", profile}, {});
  });
  ASSERT_TRUE(wait_until(window_on_screen));
  // Told once when the window appears, not again for each change in the page.
  EXPECT_EQ(waits, std::vector<bool>{true});
  const auto* address = window_on_screen()->findChild<QLineEdit*>(QStringLiteral("address"));
  EXPECT_TRUE(address->isVisible() && address->isReadOnly());
  EXPECT_EQ(address->text(), QStringLiteral("https://login.shop.com/?to=item"));
  window_on_screen()->close();
  EXPECT_EQ(Service::answer(std::move(page)).end, End::closed);
  // The end is told on the window's side and can come a little after the answer, so it is waited
  // for.
  EXPECT_TRUE(wait_until([&] { return waits == std::vector<bool>{true, false}; }));
}

// Their windows come while the user types something else, maybe a password.
TEST(Pages, GetNoKeysUntilTheUserClicksIntoThem) {
  // The page takes the focus for its password field in two ways. Inside the window this is
  // allowed, but it may not bring the keys there.
  shop().page("keys.com/",
              "<body style='height: 400px'><input type=password autofocus><script>"
              "document.querySelector('input').focus(); onkeydown = () => fetch('/key')</script>");
  Service service;
  auto page = service.ask("http://keys.com/", {.ready = holds("there"), .visible = true});
  PageWindow* window = window_showing(QStringLiteral("http://keys.com/"));
  ASSERT_TRUE(window);
  // Space and Return would also press a button that has the focus, such as the one that loads the
  // page again.
  const auto page_gets_keys = [=] {
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return}) QTest::keyClick(window->windowHandle(), key);
    return wait_until([] { return shop().requests_for("keys.com/key") > 0; }, 500ms);
  };
  EXPECT_FALSE(page_gets_keys());
  EXPECT_EQ(shop().requests_for("keys.com/"), 1) << "no key loads it again";
  // From this click on the keys belong to the page, which shows that they were held back before
  // and not lost for good.
  QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, QPoint(200, 200));
  EXPECT_TRUE(wait_until(page_gets_keys));
  window->close();
  EXPECT_EQ(Service::answer(std::move(page)).end, End::closed);
}

TEST(Pages, WindowWorksWhileAModalOneIsOpen) {
  shop().page("modal.com/", "<p>登录");
  Service service;
  auto page = service.ask("http://modal.com/", {.ready = holds("there"), .visible = true});
  PageWindow* window = window_showing(QStringLiteral("http://modal.com/"));
  ASSERT_TRUE(window);
  // Clicks at the button's place through the window system's entrance and counts requests. Calling
  // the button's click() would get past the block that a modal window sets up.
  const auto click_reload = [=](std::chrono::milliseconds most = 60s) {
    const auto* button = window->findChild<QPushButton*>(QStringLiteral("按钮1"));
    const int before = shop().requests_for("modal.com/");
    QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, button->geometry().center());
    return wait_until([&] { return shop().requests_for("modal.com/") > before; }, most);
  };
  EXPECT_TRUE(click_reload());
  {
    QDialog collector;
    collector.setModal(true);
    // Shown without exec(), so that the test goes on while the dialog blocks other windows.
    collector.show();
    // The page's window is given free with some delay. If this first click worked, the dialog
    // would block nothing and the next line would prove nothing.
    EXPECT_FALSE(click_reload(500ms)) << "blocked, else this test shows nothing";
    EXPECT_TRUE(wait_until([&] { return click_reload(500ms); }));
  }
  EXPECT_TRUE(click_reload()) << "it outlives the modal window";
  window->close();
  EXPECT_EQ(Service::answer(std::move(page)).end, End::closed);
}

TEST(Pages, LoginStaysInTheProfileAndTheAccountOnItsOwnHost) {
  const Text form = "<input id=fm-login-id><script>document.cookie='user=5'</script>";
  shop().page("login.shop.com/", form);
  shop().page("login.fake.com/", form);
  Service service;
  // The name contains both kinds of quotation marks, which would end a string early in the script
  // that fills the field.
  std::map<Text, Text> accounts{{"速卖通", "卖家'\"1"}};
  PageService::Options options = service.options;
  options.account = [&](View name) { return accounts[Text(name)]; };
  options.save_account = [&](View name, View account) { accounts[Text(name)] = Text(account); };
  const PageProfile profile{
      .ready = holds("there"),
      .visible = true,
      .login = {.shop = "速卖通", .origin = "https://login.shop.com", .field = "fm-login-id"}};
  // Opens the address with a new service on the same folder, tells what the field was filled with,
  // then saves "new" as the user would.
  const auto filled = [&](const Text& address) {
    PageService pages(service.http->cookies(), options);
    auto page = std::async(std::launch::async, [&] { return pages.get({address, profile}, {}); });
    const PageWindow* window = window_showing(to_qstring(address));
    if (!window) return Text("no page");
    // The script that fills the field was sent when loading ended, and so runs before this one.
    std::optional<Text> account;
    window->page().runJavaScript(QStringLiteral("document.getElementById('fm-login-id').value"),
                                 [&](const QVariant& found) { account = from_qstring(found.toString()); });
    EXPECT_TRUE(wait_until([&] { return account.has_value(); }));
    window->findChild<QLineEdit*>(QStringLiteral("account"))->setText(QStringLiteral("new"));
    window->findChild<QPushButton*>(QStringLiteral("save"))->click();
    // Answers the request, so that waiting for the worker on the next line can't hold up this
    // thread for ever.
    pages.close();
    page.wait();
    return account.value_or("no answer");
  };
  EXPECT_EQ(filled("https://login.shop.com/"), "卖家'\"1");
  EXPECT_EQ(accounts["速卖通"], "new");
  // The same host without encryption is another origin, so the name that is saved by now must stay
  // out of the field.
  EXPECT_EQ(filled("http://login.shop.com/"), "");
  EXPECT_EQ(filled("https://login.fake.com/"), "");

  // A new client begins without cookies and can get them only from the browser's profile in the
  // folder.
  const auto next_start = make_http();
  PageService pages(next_start->cookies(), options);
  pages.forget();  // as before the first link
  // Two hosts have set a cookie, login.shop.com and login.fake.com. The visit by http shares the
  // one of its host, as cookies don't depend on the scheme.
  EXPECT_TRUE(wait_until([&] { return next_start->cookies().all().size() == 2; }));
}

// A search whose cards come while it is read, and whose button replaces them: the address stays.
constexpr char search_page[] = R"(<!doctype html><meta charset=utf-8><title>连衣裙 - 商品搜索</title>
<a href=/>首页</a><div id=cards></div><div id=foot></div>
<script>
const pages = 3, rows = 2;
let page = 1, row = 0;
function card(sku) {
  return `<div class="_wrapper_1x plugin_goodsCardWrapper" data-sku="${sku}" style="height: 500px">连衣裙</div>`;
}
function more() {
  if (row == rows) return;
  cards.insertAdjacentHTML('beforeend', (row == 0 ? card(999) : '') + card(page * 100 + ++row) + card(page * 100 + 50 + row));
  if (row < rows) return watch();
  const off = page == pages ? ' _pagination_next_disabled_x1' : '';
  foot.innerHTML = `<div class="_pagination_next_x1${off}"><span>下一页</span></div><em>共${pages}页</em>`;
  foot.firstChild.onclick = () => {
    if (page == pages) return;
    setTimeout(() => { cards.innerHTML = ''; foot.innerHTML = ''; }, 100);
    setTimeout(() => { ++page; row = 0; more(); }, 300);
  };
}
function watch() {
  new IntersectionObserver((seen, observer) => {
    if (!seen[0].isIntersecting) return;
    observer.disconnect();
    setTimeout(more, 100);
  }).observe(cards.lastChild);
}
setTimeout(more, 100);
</script>)";

TEST(Pages, ListsAreReadToTheirEndAndTurned) {
  shop().page("search.shop.com/s", search_page);
  shop().page("other.shop.com/", "<p>other");
  // Looks only between the cards' container and the script, because the script's own text contains
  // "data-sku" too.
  const auto skus = [](View page) { return entries(piece(page, "id=\"cards\"", "<script>"), "data-sku=\""); };
  const PageProfile list{.ready = [=](View page) { return !skus(page).empty(); },
                         .hint = "请登录",
                         .scrolls = true,
                         .pager = {.next = "下一页", .items = skus},
                         .settle = 400ms};
  const Text address = "https://search.shop.com/s?keyword=a";
  Service service({.hidden = 60s, .user = 60s, .step = 100ms});
  const auto page = [&](int number) { return Service::answer(service.ask(address, list, {}, number)); };
  const int before = shop().requests_for("search.shop.com/s");
  // Each page begins with the same card 999. Then each of its two rows adds a pair, 100 + 1 and
  // 100 + 50 + 1, then 102 and 152. The second row comes only when the page has been scrolled to
  // the end.
  EXPECT_EQ(skus(page(1).source), (std::vector<Text>{"999", "101", "151", "102", "152"}));
  Service::answer(service.ask("http://other.shop.com/"));  // another window's work
  EXPECT_EQ(skus(page(2).source), (std::vector<Text>{"999", "201", "251", "202", "252"}));
  // The second page came by the button in the window that was kept, so the address was loaded just
  // once, in spite of the other visit between.
  EXPECT_EQ(shop().requests_for("search.shop.com/s"), before + 1);
  EXPECT_EQ(skus(page(3).source).at(1), "301");
  // The button is marked as disabled on page 3, and pressing it would change nothing.
  EXPECT_EQ(page(4).end, End::no_such_page);
  EXPECT_FALSE(window_on_screen());

  const Text login = "https://passport.shop.com/new/login.aspx?ReturnUrl=x";
  shop().page(login, "<p>登录");
  shop().once("search.shop.com/s", {.status = 302, .headers = {"Location: " + login}});
  auto second = service.ask(address, list, {}, 2);
  ASSERT_TRUE(wait_until(window_on_screen));
  // After the login the search starts at its first page again, and the service still has to turn
  // to the second. Card 201 shows that it did, as card 999 in front is the same on each page.
  window_on_screen()->page().runJavaScript(QStringLiteral("location.href = '%1'").arg(to_qstring(address)));
  EXPECT_EQ(skus(Service::answer(std::move(second)).source).at(1), "201") << "asked again, it begins anew";
}

// Waiting for them all takes longer than 80 steps down the page.
TEST(Pages, WhosePartsComeLateAreReadToTheirEnd) {
  // Part 1 comes at once, and the 17 others each 600 milliseconds after the one before has been
  // seen: 10.2 seconds, against 8 for 80 steps of 100 milliseconds.
  shop().page("slow.com/", R"(<script>
let part = 0;
function add() {
  document.body.insertAdjacentHTML('beforeend', `<p style="height: 900px">part ${++part}`);
  new IntersectionObserver((seen, observer) => {
    if (!seen[0].isIntersecting || part == 18) return;
    observer.disconnect();
    setTimeout(add, 600);
  }).observe(document.body.lastChild);
}
onload = add;
</script><body>)");
  // The page takes twice as long as the hidden limit, so reading must be allowed to go on while
  // parts still come.
  Service service({.hidden = 5s, .step = 100ms});
  // Asks the service directly, because Service::ask would set a settling time of 200 milliseconds,
  // shorter than the pause between two parts.
  auto page = std::async(std::launch::async, [&] {
    return service.pages.get({"http://slow.com/", {.scrolls = true}}, {});
  });
  EXPECT_TRUE(contains(Service::answer(std::move(page)).source, "part 18"));
}

TEST(Pages, TellWhatTheirScriptsHeld) {
  // The value exists for only half a second, so it must be caught while it is there. Its text
  // contains the end of a script.
  shop().page("held.com/",
              "<meta charset=utf-8><script>setTimeout(() => {"
              "  window.rawData = {store: {name: '连衣裙<\\/script>', list: [{goodsID: 7}]}};"
              "  setTimeout(() => delete window.rawData, 500);"
              "}, 1000)</script><p>there");
  Service service;
  // The marker has no blanks around the "=", unlike the script that was sent, so it matches only
  // what the service itself has written into the page.
  const BrowserPage page = Service::answer(
      service.ask("http://held.com/", {.ready = holds("window.rawData={"), .script_value = "rawData"}));
  // The slash inside the name is escaped. Otherwise the text would end there, and a reader that
  // looks for the end of the script would get half the value.
  EXPECT_EQ(text_between_markers(page.source, "<script>window.rawData=", "</script>"),
            R"({"store":{"name":"连衣裙<\/script>","list":[{"goodsID":7}]}})");
}

TEST(Pages, ForPhonesAreAskedForByOne) {
  // The page writes down the name that its scripts see. A site may compare it with the one in the
  // request, so both have to agree.
  const Text telling =
      "<p><script>document.querySelector('p').textContent = navigator.userAgent</script>"
      "<img src=http://192.168.1.1/phone.jpg>";
  shop().page("phone.com/", telling);
  Service service;
  for (const bool for_phones : {true, false}) {
    const BrowserPage page = Service::answer(service.ask("http://phone.com/", {.for_phones = for_phones}));
    const Text sent = "User-Agent: " + shop().requests().back().header("User-Agent");
    EXPECT_EQ(sent == phone_agent, for_phones) << sent;
    // Cuts off the 12 characters of "User-Agent: " to compare the name alone.
    EXPECT_NE(page.source.find("<p>" + sent.substr(12)), Text::npos) << page.source;
  }
  // The way for phones has to keep the rule about the local network as well.
  EXPECT_EQ(shop().requests_for("192.168.1.1/phone.jpg"), 0);
}

TEST(Pages, ComeAsTheSiteSentThem) {
  // The script removes the list, so the built page lacks the marker. It can be found only in the
  // text as the site sent it, here in GBK.
  const Text item =
      "<!DOCTYPE html><html><head><meta charset='gbk'>\n<title>连衣裙</title></head><body>"
      "<ul id=list title='a'><li data-src=//a.com/1.jpg></ul>\n"
      "<script>document.getElementById('list').remove()</script></body></html>\n";
  // Lets inline scripts run but forbids the page to fetch anything, so the text can't be had by a
  // question from inside the page.
  const Text own = "Content-Security-Policy: default-src 'none'; script-src 'unsafe-inline'";
  shop().answer("sent.com/free", {.body = gbk_bytes(item), .type = "text/html", .delay = 1s});
  shop().answer("sent.com/fenced", {.body = gbk_bytes(item), .type = "text/html", .headers = {own}});
  // The answers are used up in this order: the page itself, then a question that stays silent for
  // a minute, then a page again for whoever asks another way.
  shop().once("sent.com/silent", {.body = gbk_bytes(item), .type = "text/html"});
  shop().once("sent.com/silent", {.delay = 60s});  // It leaves the page's own question open.
  shop().answer("sent.com/silent", {.body = gbk_bytes(item), .type = "text/html"});
  const Text check = "<button>I am here</button>";  // It answers the page's own question alone.
  // The window gets the good page and the question behind it gets the check, so the check must not
  // be returned in its place.
  for (const Text& page : {Text("<p>id=list"), check})
    shop().once("sent.com/checked", {.body = page, .type = "text/html"});
  shop().answer("sent.com/checked", {.body = "<p>id=list", .type = "text/html", .delay = 3s});
  shop().page("sent.com/built",
              "<script>setTimeout(() => document.body.innerHTML = '<ul id=' + 'list>', 500)</script>");
  Service service;
  const PageProfile profile{.ready = holds("id=list"),
                            .needs_user = holds("login-form"),
                            .hint = "请登录",
                            .decode = page_bytes_to_text};
  // The login form comes behind the wanted list. A whole page that has what is looked for must
  // count, though it offers a login as well.
  const Text offers_login = "<div class=login-form></div><img src=/silent.jpg>" + Text(30000, ' ');
  shop().answer("sent.com/silent.jpg", {.delay = 60s});
  shop().answer("sent.com/whole", {.body = gbk_bytes(item + offers_login), .type = "text/html"});
  // What scripts make of the same page is read only after eight seconds, because a picture is silent.
  Service other;
  // Has no decoder, so it has to wait for the built page. It runs beside the next request to
  // compare how long the two take.
  auto as_built = other.ask("http://sent.com/whole", {.ready = holds("login-form")});
  EXPECT_TRUE(Service::answer(service.ask("http://sent.com/whole", profile)).is_whole);
  EXPECT_NE(as_built.wait_for(0s), std::future_status::ready) << "it waits for a silent picture";
  for (const Text page : {"free", "fenced", "silent"}) {
    const BrowserPage shown = Service::answer(service.ask("http://sent.com/" + page, profile));
    EXPECT_TRUE(shown.is_whole) << page;
    // Line breaks are left out of the comparison, everything else has to be as it was sent.
    EXPECT_EQ(trim(replace(shown.source, "\n", "")), trim(replace(item, "\n", ""))) << page;
    EXPECT_EQ(shown.address, "http://sent.com/" + page);
  }
  EXPECT_EQ(shop().requests_for("sent.com/free"), 2) << "the page, and one question for it";
  EXPECT_TRUE(Service::answer(service.ask("http://sent.com/checked", profile)).is_whole);
  PageProfile built = profile;
  // The quotation marks are those that the browser adds when it writes out its page. They keep the
  // text from the site, which has none, from matching.
  built.ready = holds("id=\"list\"");
  const BrowserPage shown = Service::answer(service.ask("http://sent.com/built", built));
  EXPECT_EQ(shown.end, End::ready);
  // What scripts have built is not the text that the site sent, and the answer has to say so.
  EXPECT_FALSE(shown.is_whole);
  EXPECT_EQ(Service::answer(std::move(as_built)).end, End::ready);
}

// Adverts do so.
TEST(Pages, ThatNeverStopChangingAreThereAllTheSame) {
  // Adds a picture each 100 milliseconds, so the page is never quiet for the 200 that settling
  // takes. The script is left open here for the two pages that add to it.
  const Text page = "<p>there</p><script>setInterval(() => document.body.append(new Image), 100);";
  shop().page("restless.com/item", page + "</script>");
  // Has the marker at first and becomes a login a second later. Returned too early, it would pass
  // for the item.
  shop().page("restless.com/login",
              page + "setTimeout(() => document.body.innerHTML = '<form class=login-form>', 1000)</script>");
  // Writing after the page has loaded replaces the whole document, so the marker is lost.
  shop().page("restless.com/next", page + "setTimeout(() => document.write('<form>'), 1000)</script>");
  // The restless item can be returned only by giving up on quiet, and has to come within these
  // four seconds.
  Service service({.hidden = 4s, .user = 60s});
  const PageProfile profile{.ready = holds("there"),
                            .needs_user = holds("login-form"),
                            .is_for_people = true,
                            .tells_why = [](const Answer&, View) { return false; }};
  const BrowserPage item = Service::answer(service.ask("http://restless.com/item", profile));
  EXPECT_EQ(item.end, End::ready);
  EXPECT_TRUE(contains(item.source, "there"));
  EXPECT_EQ(Service::answer(service.ask("http://restless.com/login", profile)).end, End::unreachable);
  EXPECT_EQ(Service::answer(service.ask("http://restless.com/next", profile)).end, End::timed_out);
}

TEST(Pages, ThatNobodyCanOpenShowNoWindow) {
  shop().answer("gone.com/404", {.status = 404, .body = "<p>no such page", .type = "text/html"});
  shop().answer("gone.com/429", {.status = 429, .body = "<p>slowly", .type = "text/html"});
  shop().answer("gone.com/503", {.status = 503, .body = "<h1>Service Unavailable</h1>", .type = "text/html"});
  shop().page("gone.com/sold", "<p>已下架");
  shop().answer("gone.com/refused",
                {.status = 403, .body = "<meta charset=utf-8><p>已下架", .type = "text/html"});
  // A file to download leaves no page in the window, hence the status 0 below.
  shop().answer("gone.com/file", {.body = "PK", .type = "application/zip"});
  shop().answer("gone.com/403", {.status = 403, .body = "<p>who are you?", .type = "text/html"});
  shop().answer("gone.com/check", {.status = 429, .body = "<form class=login-form>", .type = "text/html"});
  Service service;
  const PageProfile profile{.ready = holds("there"),
                            .needs_user = holds("login-form"),
                            .hint = "请登录",
                            .decode = page_bytes_to_text,
                            .is_for_people = true,
                            .tells_why = [](const Answer&, View page) { return contains(page, "已下架"); }};
  for (const auto& [page, status] :
       {std::pair{"404", 404}, {"429", 429}, {"503", 503}, {"sold", 200}, {"refused", 403}, {"file", 0}}) {
    auto asked = service.ask("http://gone.com/" + Text(page), profile);
    bool seen = false;
    EXPECT_TRUE(wait_until([&] {
      // Looks again at each turn of the waiting, as a window could come and go before the answer.
      seen |= window_on_screen() != nullptr;
      return asked.wait_for(0s) == std::future_status::ready;
    }));
    EXPECT_EQ(asked.get().status, status);
    EXPECT_FALSE(seen) << page;
  }
  // Closing a page in unknown words means that the user let it go by. Closing a known login means
  // that he didn't want to sign in, even though this one comes with the status of a limit.
  for (const auto& [page, end] : {std::pair{"403", End::let_by}, {"check", End::closed}}) {
    auto refused = service.ask("http://gone.com/" + Text(page), profile);
    ASSERT_TRUE(wait_until(window_on_screen)) << page;
    window_on_screen()->close();
    EXPECT_EQ(Service::answer(std::move(refused)).end, end);
  }
}

// It may be a check, and nobody may sit there.
TEST(Pages, InUnknownWordsWaitOnlyForWhoTouchesThem) {
  shop().page("unknown.com/", "<p>?<button>!</button>");
  Service service({.hidden = 60s, .user = 60s, .unknown = 1s});
  const PageProfile profile{.ready = holds("there"),
                            .needs_user = holds("login"),
                            .hint = "请登录",
                            .decode = page_bytes_to_text,
                            .is_for_people = true,
                            .tells_why = [](const Answer&, View) { return false; }};
  // Nobody touches the window, and after a second the page ends as if it had been let by.
  EXPECT_EQ(Service::answer(service.ask("http://unknown.com/", profile)).end, End::let_by);
  auto page = service.ask("http://unknown.com/", profile);
  ASSERT_TRUE(wait_until(window_on_screen));
  // One key is enough to show that somebody is there. The window then has to stay open for twice
  // the time that it would have had.
  QTest::keyClick(window_on_screen()->focusWidget(), Qt::Key_Tab);
  EXPECT_FALSE(wait_until([&] { return page.wait_for(0s) == std::future_status::ready; }, 2s));
  window_on_screen()->close();
  EXPECT_EQ(Service::answer(std::move(page)).end, End::let_by);
}

// Though he has let another one of the site go by before.
TEST(Pages, InUnknownWordsStayOpenWhileTheUserGoesOn) {
  shop().page("steps.com/", "<form class=login-form>");
  shop().answer("steps.com/next", {.status = 403, .body = "<p>?<button>!</button>", .type = "text/html"});
  shop().page("steps.com/last", "<p>there");
  Service service;
  const PageProfile profile{.ready = holds("there"),
                            .needs_user = holds("login-form"),
                            .hint = "请登录",
                            .is_for_people = true,
                            .was_let_by = [](const Answer&, View) { return true; }};
  // Opened directly, such a page ends without having been let by anew.
  EXPECT_EQ(Service::answer(service.ask("http://steps.com/next", profile)).end, End::timed_out);
  auto page = service.ask("http://steps.com/", profile);
  ASSERT_TRUE(wait_until(window_on_screen));
  const auto go_to = [](const char* address) {
    window_on_screen()->page().runJavaScript(QStringLiteral("location = '%1'").arg(QLatin1String(address)));
  };
  go_to("/next");
  // Here the user has come to the same page by himself, from a login that he is working on. The
  // window must stay open, although the page was let by before.
  EXPECT_FALSE(wait_until([&] { return page.wait_for(0s) == std::future_status::ready; }, 3s));
  go_to("/last");
  EXPECT_EQ(Service::answer(std::move(page)).end, End::ready);
}

TEST(Pages, AreAskedForUnderTheNameThatTheClientHas) {
  shop().page("name.com/", "<p>there");
  Service service;
  Service::answer(service.ask("http://name.com/"));
  // Cookies are shared between the client and the browser, and a site that sees both with one
  // login should find the same name in each.
  EXPECT_EQ(shop().requests().back().header("User-Agent"), browser_name());
}
