/*
 * Sends requests through the HTTP client to a test shop that runs on this machine, and checks the
 * answers, the files written and the requests that arrived. A client made after the shop talks to
 * it whatever host a URL names, so most tests set up the shop first; one made before it connects
 * for real, which two tests need. The replies can stall, break off or trickle, so that failures
 * come about as they would on a network. Cookies, connections and the knowledge of https hosts
 * live in the client, so each test makes its own.
 */
#include "platform/http.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <sstream>
#include <thread>

#include "tests/support/small_disk.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_picture.h"
#include "tests/support/test_shop.h"

using End = Answer::End;
using namespace std::chrono_literals;

namespace {

// Low enough that the video of 3,000,000 bytes further down can't be held in memory and has to go
// into a file.
constexpr HttpLimits small{.body_in_memory = 100'000};

// Names no page, so the client takes the URL for one that the user gave himself, which may lead to
// places that a page may not. The empty stop token can't be stopped.
Answer get(Http& http, const Text& url) {
  return http.send({.url = url}, {});
}

// Counts entries of whatever name, so a half-written temporary file is noticed as well as a
// finished one.
bool empty(const TemporaryFolder& folder) {
  return std::filesystem::is_empty(folder.path());
}

}  // namespace

TEST(Http, TellsEveryFailureAndLeavesNoFile) {
  TestShop shop;
  // The impatient client gives up a silent transfer after one second and serves the stalling case
  // alone, which would otherwise wait for the default time.
  const auto http = make_http(small), impatient = make_http({.stalled = 1s});
  const Bytes body(200'000, 'x');
  shop.answer("a.com/gone", {.status = 404, .body = "gone"});
  shop.answer("a.com/ill", {.status = 503, .body = "ill"});
  shop.answer("a.com/stall", {.body = "half a word", .fault = Reply::Fault::stall});
  shop.answer("a.com/cut", {.body = body, .fault = Reply::Fault::cut});
  shop.redirect("a.com/loop", "http://a.com/loop");
  // A redirect must not open what could not be asked for directly: this ends as refused, like the
  // file address in the table.
  shop.redirect("a.com/local", "file:///etc/hostname");
  shop.answer("a.com/empty.jpg", {});
  // The line break before the doctype is there because a page must be recognised as one even when
  // it doesn't begin with its first byte.
  shop.page("a.com/page.jpg", "\r\n<!DOCTYPE html><p>请登录");
  // Here a comment comes before the tag. A drawing that can run script doesn't count as a picture,
  // whatever its type says.
  shop.answer("a.com/drawing.jpg", {.body = "<!-- 1 --><svg onload=\"run()\"/>", .type = "image/svg+xml"});
  shop.set_wrong_certificate("b.com");
  // The end tells how the transfer went, not what the server meant: 404 and 503 both arrive whole,
  // and the status alone makes the second worth another try. What is refused or no media would be
  // the same next time, so it isn't tried later.
  const struct {
    Request request;
    End end;
    bool try_later;
  } cases[] = {
      {{.url = "http://a.com/gone"}, End::whole, false},
      {{.url = "http://a.com/ill"}, End::whole, true},
      {{.url = "http://a.com/stall"}, End::broken, true},
      {{.url = "http://a.com/cut"}, End::broken, true},
      {{.url = "http://a.com/loop"}, End::broken, true},
      {{.url = "https://b.com/a.jpg"}, End::untrusted, true},
      {{.url = "http://a.com/empty.jpg", .media = true}, End::broken, true},
      {{.url = "http://a.com/page.jpg", .media = true}, End::no_media, false},
      {{.url = "http://a.com/drawing.jpg", .media = true}, End::no_media, false},
      {{.url = "http://a.com/local"}, End::refused, false},
      {{.url = "file:///etc/hostname"}, End::refused, false},
      {{.url = "http://a.com/\r\nX: 1"}, End::refused, false},
      {{.url = "https://a.com/" + Text(100'000, '1') + ".jpg"}, End::refused, false},
      {{.url = "http://a.com/a.jpg", .headers = {"A: b\r\nX: 1"}}, End::refused, false},
      {{.url = "http://a.com/a.jpg", .cookies = "a=b\nX: 1"}, End::refused, false},
  };
  TemporaryFolder folder;
  const Path file = folder / "a.jpg";
  for (const auto& [request, end, try_later] : cases) {
    // Runs every case twice, into memory and into a file, since both ways must tell the same end.
    for (const Path* into : {static_cast<const Path*>(nullptr), &file}) {
      const bool stalls = request.url.ends_with("stall");
      const Answer answer = (stalls ? impatient : http)->send(request, {}, into);
      EXPECT_EQ(answer.end, end) << request.url;
      EXPECT_EQ(answer.try_later(), try_later) << request.url;
      EXPECT_FALSE(answer.ok()) << request.url;
      // Asked after each request, so that a leftover is blamed on the URL that caused it.
      EXPECT_TRUE(empty(folder)) << request.url;
    }
  }
  // The loop is asked for twice, once into memory and once into the file, so 22 allows 11 requests
  // each time: the first and ten redirects.
  EXPECT_LE(shop.requests_for("a.com/loop"), 22);
}

TEST(Http, StreamsIntoAFile) {
  TestShop shop;
  const auto http = make_http(small);
  // Thirty times what the small client may hold in memory.
  const Bytes video(3'000'000, '\0');
  // The type is wrong on purpose. The request wants media and still succeeds, so a video isn't
  // turned away for a mislabelled header.
  shop.answer("v.com/a.mp4", {.body = video, .type = "text/html"});
  TemporaryFolder folder;
  // The folder doesn't exist yet and has to be made by the request. The second path uses the video
  // as if it were a folder, which fails for certain once the video has been written, so that
  // request comes last.
  const Path file = folder / "视频" / "a.mp4", below_a_file = file / "a.mp4";
  const Request request{.url = "https://v.com/a.mp4", .media = true};

  EXPECT_EQ(http->send(request, {}).end, End::refused);  // too big for the memory
  {
    // The disk is small until the end of this block; the same request succeeds after it.
    SmallDisk disk(1'000'000);
    const Answer full = http->send(request, {}, &file);
    EXPECT_EQ(full.end, End::disk_full);
    EXPECT_TRUE(full.try_later());
    // The folder was made before the disk ran full and stays, but nothing of the video may be left
    // in it.
    EXPECT_TRUE(std::filesystem::is_empty(file.parent_path()));
  }
  EXPECT_TRUE(http->send(request, {}, &file).ok());
  EXPECT_EQ(read_file(file), video);
  EXPECT_EQ(http->send(request, {}, &below_a_file).end, End::unwritable);
}

TEST(Http, WaitsLongOnlyForWhatGoesIntoAFile) {
  TestShop shop;
  // One second is the whole time for an answer kept in memory. The reply trickles in more slowly
  // than that, so the same URL breaks off in memory and arrives whole in a file.
  const auto http = make_http({.in_memory = 1s});
  shop.answer("v.com/a.mp4", {.body = Bytes(100'000, '\0'), .fault = Reply::Fault::trickle});
  TemporaryFolder folder;
  const Path file = folder / "a.mp4";
  EXPECT_EQ(http->send({.url = "http://v.com/a.mp4"}, {}).end, End::broken);
  EXPECT_TRUE(http->send({.url = "http://v.com/a.mp4"}, {}, &file).ok());
}

TEST(Http, EndsAtOnceWhenStopped) {
  TestShop shop;
  const auto http = make_http();
  // The stalled body would hold the request up; the stop has to end it, not the reply.
  shop.answer("v.com/a.mp4", {.body = Bytes(1'000'000, '\0'), .fault = Reply::Fault::stall});
  TemporaryFolder folder;
  const Path file = folder / "a.mp4";
  std::stop_source stop;
  // Declared after the shop and the stop source, which it uses by reference, so it is joined
  // before they go.
  std::jthread user([&] {
    while (shop.requests().empty()) std::this_thread::sleep_for(1ms);
    // The request has reached the shop by now. The pause lets the client get into waiting for the
    // body, so that the stop meets a running transfer and not one that has yet to begin.
    std::this_thread::sleep_for(100ms);
    stop.request_stop();
  });
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(http->send({.url = "http://v.com/a.mp4"}, stop.get_token(), &file).end, End::stopped);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, 25s);
  EXPECT_TRUE(empty(folder));
}

TEST(Http, SendsTheUsualHeadersWhereNoneIsGiven) {
  TestShop shop;
  const auto http = make_http();
  get(*http, " http://a.com/裙子 1.jpg?q=裙");
  // Names in small letters still replace the usual headers. Host and Content-Length are not the
  // caller's to set: the shop sees a.com and 3, the length of the body, instead of evil.com and
  // 99.
  http->send(
      {.url = "http://a.com/b",
       .post = true,
       .body = "a=1",
       .headers = {"user-agent: X", "accept: text/html", "Host: evil.com", "Content-Length: 99", "no colon"}},
      {});
  const auto requests = shop.requests();
  ASSERT_EQ(requests.size(), 2u);
  // The blank in front is dropped. 裙 becomes the UTF-8 bytes E8 A3 99 in the path but the GBK
  // bytes C8 B9 in the query, and the blank inside becomes %20.
  EXPECT_EQ(requests[0].path, "/%E8%A3%99%E5%AD%90%201.jpg?q=%C8%B9");
  EXPECT_EQ(requests[1].body, "a=1");
  // What the plain request and the post must have sent. An empty text stands for a header that is
  // missing.
  const struct {
    View name, got, posted;
  } cases[] = {
      {"User-Agent", "Mozilla/5.0", "X"},
      {"Accept", "*/*", "text/html"},
      {"Accept-Language", "zh-cn", "zh-cn"},
      {"Referer", "http://a.com/%E8%A3%99%E5%AD%90%201.jpg?q=%C8%B9", "http://a.com/b"},
      {"Content-Type", "", "application/x-www-form-urlencoded"},
      {"Host", "a.com", "a.com"},
      {"Content-Length", "", "3"},
      {"Expect", "", ""},
  };
  for (const auto& [name, got, posted] : cases) {
    EXPECT_EQ(requests[0].header(name), got) << name;
    EXPECT_EQ(requests[1].header(name), posted) << name;
  }
}

TEST(Http, KeepsOneSetOfCookies) {
  TestShop shop;
  const auto http = make_http();
  shop.answer("www.a.com/login",
              {.headers = {"set-cookie: user=1; domain=a.com; path=/", "Set-Cookie: b=2"}});
  shop.redirect("www.a.com/leave", "https://other.com/");
  get(*http, "http://www.a.com/login");
  // The first is for https only. The second expires in the distant past and so removes the b=2 of
  // the login. The third has a line break in its value, which would otherwise smuggle a header
  // into the request.
  http->cookies().put({{.domain = ".a.com", .name = "browser", .value = "3", .secure = true},
                       {.domain = "www.a.com", .name = "b", .expires = 1},
                       {.domain = "www.a.com", .name = "x", .value = "1\r\nX: 1"}});
  // Cookies come from three sides here: a header, the request's own field and the jar. They are
  // merged into one header, in which user=4 replaces the user=1 of the login.
  http->send({.url = "http://www.a.com/leave", .headers = {"Cookie: c=5"}, .cookies = "user=4; d=6"}, {});
  get(*http, "https://img.a.com/");

  const auto requests = shop.requests();
  ASSERT_EQ(requests.size(), 4u);
  EXPECT_EQ(requests[0].header("Cookie"), "");
  // No browser=3, as this request goes by plain http, and neither b nor x.
  EXPECT_EQ(requests[1].header("Cookie"), "c=5; d=6; user=4");
  // The redirect led to another site, so the cookies given for the first one stay behind.
  EXPECT_EQ(requests[2].header("Cookie"), "");
  // The user=4 of the earlier request now holds for the whole domain, while c and d don't reach
  // this host.
  EXPECT_EQ(requests[3].header("Cookie"), "browser=3; user=4");
  const auto all = http->cookies().all();
  const Cookie browser{.domain = ".a.com", .name = "browser", .value = "3", .secure = true};
  EXPECT_EQ(std::count(all.begin(), all.end(), browser), 1);
  EXPECT_EQ(all.size(), 4u);
}

// Nor when a redirect leads them there, nor where both names end alike.
TEST(Http, PicturesOnAnotherSiteNeitherGetTheLoginNorReplaceIt) {
  TestShop shop;
  const auto http = make_http();
  const std::vector<Cookie> login{{.domain = ".bank.com.cn", .name = "user", .value = "7"}};
  // The picture that tries to replace the login by user=8 whenever it is fetched.
  const Text pay = "https://www.bank.com.cn/pay.jpg";
  shop.answer(pay, {.body = "\xFF\xD8", .headers = {"Set-Cookie: user=8; Domain=bank.com.cn"}});
  shop.redirect("evil.com.cn/a.jpg", pay);
  shop.redirect("img.bank.com.cn/a.jpg", pay);
  // The page that shows the picture, the picture's URL, and the cookie that must reach the bank in
  // the end. An empty page means that the user asked for the picture himself.
  const struct {
    Text page, picture, sent;
  } cases[] = {
      {"http://evil.com.cn/", pay, ""},
      {"http://evil.com.cn/", "http://evil.com.cn/a.jpg", ""},
      {"http://item.bank.com.cn/", "http://evil.com.cn/a.jpg", ""},
      {"http://item.bank.com.cn/", "http://img.bank.com.cn/a.jpg", "user=7"},
      {"http://item.bank.com.cn/", pay, "user=7"},
      {"", "http://evil.com.cn/a.jpg", "user=7"},
  };
  for (const auto& [page, picture, sent] : cases) {
    // Puts user=7 back, since a case that sends the login also lets the answer replace it by 8.
    http->cookies().put(login);
    EXPECT_TRUE(http->send({.url = picture, .page = page, .media = true}, {}).ok());
    // The last request is the one at the bank, after a redirect if there was one. From the bank's
    // page by way of evil.com.cn, nothing is sent.
    EXPECT_EQ(shop.requests().back().header("Cookie"), sent) << page << " " << picture;
    // Where no login was sent, the answer's cookie must be ignored too.
    EXPECT_EQ(http->cookies().all() == login, sent.empty()) << page << " " << picture;
    // News is what answers have changed: the login just put in doesn't count, the 8 does.
    EXPECT_EQ(http->cookies().take_news().empty(), sent.empty()) << page << " " << picture;
  }
}

TEST(Http, FollowsRedirectsAsBrowsersDo) {
  TestShop shop;
  const auto http = make_http();
  // After a 302 the post becomes a GET without a body. The relative address resolves to /in, and
  // its raw query is sent as UTF-8 with a plus for the blank.
  shop.answer("a.com/log-in", {.status = 302, .headers = {"Location: ../in?name=裙 1"}});
  // A 307 keeps method and body. The address without a scheme takes https from the request.
  shop.answer("a.com/moved", {.status = 307, .headers = {"Location: //b.com/in"}});
  shop.answer("a.com/whole", {.status = 302, .headers = {"Location: https://b.com/a b.jpg"}});
  for (const Text path : {"log-in", "moved", "whole"})
    http->send({.url = "https://a.com/" + path, .post = true, .body = "a=1"}, {});
  std::ostringstream log;
  for (const SeenRequest& request : shop.requests()) log << request << '\n';
  // The log holds both steps of each redirect in order. The 404s are expected, as the shop was
  // given nothing for /in.
  EXPECT_EQ(log.str(),
            "302 POST a.com/log-in  a=1\n404 GET a.com/in?name=%e8%a3%99+1\n"
            "307 POST a.com/moved  a=1\n404 POST b.com/in  a=1\n"
            "302 POST a.com/whole  a=1\n200 GET b.com/a%20b.jpg\n");
}

TEST(Http, NoHostFloodsTheCookies) {
  TestShop shop;
  const auto http = make_http();
  // Deals 100,000 different names out to 500 hosts, 200 to each. No more than 180 are kept for one
  // host, which makes the 90,000 below.
  for (int i = 0; i < 100'000; ++i)
    http->cookies().note({"http://" + std::to_string(i % 500) + ".com/", std::to_string(i) + "=1"});
  EXPECT_EQ(http->cookies().take_news().size(), 500u * 180);

  Reply flood;
  for (int host = 0; host < 60; ++host) {
    // The reply is used again for each host; without this it would grow by 50 cookies each time.
    flood.headers.clear();
    // The names run on from host to host, 0 to 49, then 50 to 99, so none replaces another: 60
    // hosts send 3000 for the one domain, and at most 2000 may stay.
    for (int i = 0; i < 50; ++i)
      flood.headers.push_back("Set-Cookie: " + std::to_string(host * 50 + i) + "=1; Domain=a.com");
    const Text address = std::to_string(host) + ".a.com/";
    shop.answer(address, flood);
    get(*http, "http://" + address);
  }
  EXPECT_LE(http->cookies().all().size(), 2000u);
}

TEST(Http, KeepsToHttpsWhereAHostWantsNothingElse) {
  TestShop shop;
  const auto http = make_http();
  // Asked for by https, as the header counts for nothing over plain http.
  shop.answer("www.a.com/login", {.headers = {"Strict-Transport-Security: max-age=600; includeSubDomains"}});
  get(*http, "https://www.a.com/login");
  // All three are asked for by http. The first two must arrive by https, the second because
  // subdomains are included; b.com has asked for nothing and stays as it is.
  for (const Text host : {"www.a.com", "item.www.a.com", "b.com"}) get(*http, "http://" + host + "/a.jpg");
  const auto requests = shop.requests();
  ASSERT_EQ(requests.size(), 4u);
  EXPECT_TRUE(requests[1].secure);
  EXPECT_TRUE(requests[2].secure);
  EXPECT_FALSE(requests[3].secure);
}

TEST(Http, NoPageOfTheInternetLeadsToThisMachineOrItsNetwork) {
  TestShop shop;
  const auto http = make_http();
  const Text page = "http://a.com/";
  for (const Text host : {"192.168.1.1", "127.1", "0xA000001", "0", "100.64.0.1", "localhost", "localhost.",
                          "[::1]", "[::ffff:172.31.0.1]", "[fd12::1]", "[fe80::1]"}) {
    const Text url = "http://" + host + "/a.jpg";
    EXPECT_EQ(http->send({.url = url, .page = page}, {}).end, End::refused) << url;
    EXPECT_TRUE(get(*http, url).ok()) << url << " when the user names it";
    EXPECT_TRUE(http->send({.url = url, .page = url}, {}).ok()) << url << " when a page there does";
  }
  for (const Text host : {"172.32.0.1", "198.18.0.1", "[2001:db8::1]", "[fc00::1]", "b.com"})
    EXPECT_TRUE(http->send({.url = "http://" + host + "/a.jpg", .page = page}, {}).ok()) << host;

  // The user named only the first address, so his permission doesn't extend to where it redirects.
  // The request must not even be sent, since asking could already do harm there.
  shop.redirect("a.com/away", "http://192.168.1.1/restart");
  EXPECT_EQ(get(*http, "http://a.com/away").end, End::broken);
  EXPECT_EQ(shop.requests_for("192.168.1.1/restart"), 0);
}

TEST(Http, LooksWhereAConnectionLeads) {
  const auto http = make_http();  // before the shop: connects as the released program does
  TestShop shop;
  // The shop's environment text begins with its port, up to the colon.
  const Text port = shop.environment().substr(0, shop.environment().find(':')), page = "http://a.com/";
  // Filled with zeros and one byte longer than gethostname may use, so that a cut name still has
  // its end.
  char name[256]{};
  ::gethostname(name, sizeof name - 1);
  // Nothing in this URL tells that it leads to this machine; that shows when the name has been
  // resolved.
  const Text near = "http://" + Text(name) + ":" + port + "/a.jpg";
  if (!get(*http, near).ok()) GTEST_SKIP() << "this machine's own name leads elsewhere";
  EXPECT_EQ(http->send({.url = near, .page = page}, {}).end, End::broken);

  ::setenv("http_proxy", ("127.0.0.1:" + port).c_str(), 1);
  // The connection goes to this machine, but to the proxy that the user has set, so it is allowed.
  // The address behind the proxy is still judged by its URL, as the next line shows.
  EXPECT_TRUE(http->send({.url = "http://a.com/a.jpg", .page = page}, {}).ok());
  EXPECT_EQ(http->send({.url = "http://192.168.1.1/a.jpg", .page = page}, {}).end, End::refused);
  ::unsetenv("http_proxy");
}

TEST(Http, KnowsThatAHostDoesNotExist) {
  const auto http = make_http();  // without a shop: asks the name server as the released program does
  const Answer answer = get(*http, "http://" + Text(64, 'a') + ".com/a.jpg");  // no name may be that long
  // A host that doesn't exist is told apart from a broken connection, which would be worth another
  // try.
  EXPECT_EQ(answer.end, End::nowhere);
  EXPECT_TRUE(answer.gone());
  EXPECT_FALSE(answer.try_later());
}

TEST(Http, ReusesItsConnectionsFromEveryThread) {
  TestShop shop;
  const auto http = make_http();
  for (int i = 0; i < 10; ++i) {
    // The unnamed thread is joined at the end of its statement, so ten threads ask one after
    // another and can share a single connection.
    std::jthread([&] { EXPECT_TRUE(get(*http, "https://img.a.com/a.jpg").ok()); });
  }
  EXPECT_EQ(shop.connections(), 1);
  // Wants a new connection although one is free, which makes the second.
  EXPECT_TRUE(http->send({.url = "https://img.a.com/a.jpg", .anew = true}, {}).ok());
  EXPECT_EQ(shop.connections(), 2);
  http->send({.url = "https://img.a.com/a.jpg"}, {});
  EXPECT_EQ(shop.connections(), 2);

  constexpr int hosts = 12;  // as of a product
  // Goes round the hosts three times. Each connection must outlast the requests to the eleven
  // others, or the second round would open more than 12.
  for (int i = 0; i < 3 * hosts; ++i) get(*http, "https://" + std::to_string(i % hosts) + ".b.com/a.jpg");
  EXPECT_EQ(shop.connections(), 2 + hosts);

  std::vector<std::jthread> together;
  for (int i = 0; i < 8; ++i) {
    together.emplace_back([&, i] {
      for (int n = 0; n < 20; ++n) {
        // The thread's number is in the name, and the picture depends on the name, so an answer
        // that went to the wrong thread is noticed.
        const Text name = "img" + std::to_string(n % 3) + ".a.com/" + std::to_string(i) + ".jpg";
        EXPECT_EQ(get(*http, "https://" + name).body, test_picture(400, 300, name));
      }
    });
  }
  // Joins the threads, so that the count is final. Eight threads with three hosts need at most 24
  // further connections.
  together.clear();
  EXPECT_LE(shop.connections(), 2 + hosts + 8 * 3);
}

TEST(TestShop, AnswersFromItsFolder) {
  TestShop shop("example");
  const auto http = make_http();
  // The bodies are compared as raw bytes, so a marker has to be in the encoding in which the page
  // is sent.
  const Bytes gbk = file_bytes("连衣裙");
  const struct {
    Text address;
    View marker;
  } cases[] = {
      {"http://www.example.com/item.html", gbk},  // declares GBK and is sent so
      {"https://www.example.com/item.html?t=1&id=5", "五"},
      {"http://www.example.com/item.html?id=6", gbk},
      {"http://www.example.com/shop/list.json?page=1", gbk},
      {"http://img.example.com/dress_800x800.jpg", "\xFF\xD8"},
  };
  for (const auto& [address, marker] : cases) {
    EXPECT_NE(get(*http, address).body.find(marker), Bytes::npos) << address;
  }
  EXPECT_EQ(get(*http, "http://www.example.com/other.html").status, 404);
}
