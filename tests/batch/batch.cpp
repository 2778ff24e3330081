/*
 * Runs download batches from a pasted list of links to the final status, and compares the files,
 * the list box, the table of problems and the status texts with what a user should find. The
 * fixture wires a batch to a fake window, desktop, page source and event loop; HTTP comes either
 * from a small fake or from the real client talking to a scripted shop. Workers post to the loop,
 * and the test's thread runs that work until the window is told that the batch is idle. Fixture
 * state outlives a run, so a test can run several lists in a row and check what the later ones
 * know of the earlier. A few tests leave the batch aside and drive the network layer directly.
 */
#include "app/batch/batch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <regex>
#include <semaphore>
#include <stdexcept>

#include "app/batch/link_list.h"
#include "tests/support/desktop_recorder.h"
#include "tests/support/item_world.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_disk.h"
#include "tests/support/test_shop.h"
#include "toolkit/links.h"

namespace {

// The test's own thread plays the window's; pauses take no time.
class Loop : public EventLoop {
 public:
  // Only posts from other threads count towards the fault. With until_fault at 2, the first worker
  // post lowers it to 1 and the second to 0, which throws before the work is queued, so that work
  // is lost. The default of 0 drops to -1 at once and so does not fire.
  void post(std::function<void()> work) override {
    const std::lock_guard lock(mutex_);
    if (std::this_thread::get_id() != window_ && --until_fault == 0) throw std::runtime_error("a fault");
    waiting_.push_back(std::move(work));
    came_.notify_one();
  }
  // The pause is dropped but the work is still queued, never run on the spot, so it keeps its
  // place behind work that already waits. A pause below one millisecond fails the test.
  void after(std::chrono::milliseconds pause, std::function<void()> work) override {
    EXPECT_GE(pause.count(), 1);
    post(std::move(work));
  }
  int until_fault = 0;  // So many posts of workers later, one throws.
  // Asks busy() again before each piece of work, so work still queued when the batch turns idle
  // stays there for the next run. If nothing arrives for 60 seconds it throws, so that a stuck
  // batch fails its test instead of hanging it.
  void run_while(const std::function<bool()>& busy) {
    while (busy()) {
      std::unique_lock lock(mutex_);
      if (!came_.wait_for(lock, std::chrono::seconds(60), [&] { return !waiting_.empty(); }))
        throw std::runtime_error("the batch stands still");
      const auto work = std::move(waiting_.front());
      waiting_.pop_front();
      // The work may post more work itself, and the mutex is not recursive, so it has to be
      // released first.
      lock.unlock();
      work();
    }
  }

 private:
  // Taken when the fixture is built, so the thread that runs the test counts as the window's.
  const std::thread::id window_ = std::this_thread::get_id();
  std::mutex mutex_;
  std::condition_variable came_;
  std::deque<std::function<void()>> waiting_;
};

// Stands in for the main window and records what the batch tells it. The records pile up over
// several runs of one test; only the box is set anew by each run, while marked holds the latest
// list it was given.
struct Window : BatchWindow {
  void state(BatchState now) override { running = now != BatchState::idle; }
  // Stores the text before calling the hook, so a hook that looks at statuses.back() sees the text
  // it was called for.
  void status(const Text& text) override {
    statuses.push_back(text);
    if (on_status) on_status(text);
  }
  void counter(const Text&) override {}
  void progress(int) override {}
  void message(const Text& text) override { messages.push_back(text); }
  // Keeps the list as it looks without the links known from before, which is what the box shows
  // from then on.
  void list(const Text&, const Text& without_known) override { box = lines(without_known); }
  void remark(const Text& text) override { remarks.push_back(text); }
  // Takes out the first equal line only. The line must be in the box.
  void remove_line(const Text& line) override { box.erase(std::ranges::find(box, line)); }
  void mark_lines(const std::vector<Text>& failed) override { marked = failed; }
  AfterBatch after_batch() override { return after; }
  void quit() override { ++quits; }

  bool running = false;
  std::vector<Text> statuses, remarks, messages, box, marked;
  std::function<void(const Text&)> on_status;
  AfterBatch after;
  int quits = 0;
};

// Every address holds a file, but for those that a test makes special.
struct FakeHttp : Http {
  // The words "throw" and "full" in an address choose a fault before a file is written. Otherwise
  // the address itself becomes the content, so files from different addresses differ.
  Answer send(const Request& request, std::stop_token, const Path* into) override {
    if (contains(request.url, "throw")) throw std::runtime_error("a fault in a downloader");
    if (contains(request.url, "full")) return {.end = Answer::End::disk_full};
    if (into) write_file(*into, request.url);
    return {.status = 200, .body = request.url};
  }
  CookieJar& cookies() override { return http_->cookies(); }

 private:
  // Serves only to lend its cookie jar; the fake sends nothing through it.
  const std::unique_ptr<Http> http_ = make_http();
};

class BatchTest : public testing::Test {
 protected:
  BatchTest() { settings.options.save_folder = folder / "save"; }

  // Builds a new Batch for each call, so what one run knows of an earlier one must come from the
  // data and save folders. The box is filled before start, because the batch may replace or
  // shorten it. If start refuses the list, running stays false and the loop returns at once.
  void run(const Text& list, Http& http) {
    Batch batch({window, loop, http, pages, desktop, folder / "data"});
    batch.use(settings);
    window.box = lines(list);
    batch.start(list);
    // The batch has started by now, but none of the work it posted has run yet. This is where a
    // test can get hold of the batch to stop it.
    if (before_loop) before_loop(batch);
    loop.run_while([&] { return window.running; });
  }
  void run(const Text& list) {
    FakeHttp http;
    run(list, http);
  }
  // Lists the files below the save folder by relative path, the table of problems included, sorted
  // because the directory iterator promises no order. The save folder must exist.
  std::vector<std::string> files() const {
    std::vector<std::string> found;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "save"))
      if (entry.is_regular_file()) found.push_back(entry.path().lexically_relative(folder / "save"));
    std::ranges::sort(found);
    return found;
  }

  TemporaryFolder folder;
  Settings settings;
  Loop loop;
  Window window;
  NoPages pages;
  DesktopRecorder desktop;
  std::function<void(Batch&)> before_loop;
};

}  // namespace

TEST_F(BatchTest, MixedList) {
  TestShop shop;
  shop.answer("img.jscdn.cn/gone.jpg", {.body = "<html>gone</html>", .type = "text/html"});
  // Fails the first request only, so the picture has to be asked for again and must not count as
  // failed.
  shop.once("img.a.cn/2.png", {.status = 503});
  shop.answer("img.a.cn/shop.css", {.body = "a {}", .type = "text/css"});
  const auto http = make_http();
  // A file of the user's takes the plain name, so the two new pictures called 1.jpg must become
  // 1_2.jpg and 1_3.jpg.
  write_file(folder / "save" / "1.jpg", "his own");
  settings.options.remove_finished_links = settings.store.batch.skips_history =
      settings.store.batch.no_dated_folder = true;
  // Holds seven links: 2.png of img.a.cn stands there twice but counts once. The arrow lines name
  // the subfolder for the links below them, and the slash in the first name becomes a hyphen, as
  // it could not stand in a folder's name.
  run("https://img.a.cn/1.jpg\n"
      "https://img.b.cn/1.jpg\n"
      "-------->女装/春季<--------\n"
      "http://img.a.cn/2.png\n"
      "http://img.b.cn/2.png http://img.a.cn/2.png\n"
      "http://me.yupoo.com/albums/5\n"
      "-------->男装<--------\n"
      "http://img.jscdn.cn/gone.jpg\n"
      "http://img.a.cn/shop.css?v=3\n",
      *http);

  const std::vector<std::string> expected{
      "1.jpg", "1_2.jpg", "1_3.jpg", "女装-春季/2.png", "女装-春季/2_2.png", "男装/shop.css", "缺少文件.xls"};
  EXPECT_EQ(files(), expected);
  EXPECT_EQ(read_file(folder / "save" / "1.jpg"), "his own");
  // A heading stays as long as a link below it does: the album under the first, the failed picture
  // under the second.
  EXPECT_EQ(window.box, (std::vector<Text>{"-------->女装/春季<--------", "http://me.yupoo.com/albums/5",
                                           "-------->男装<--------", "http://img.jscdn.cn/gone.jpg"}));
  EXPECT_EQ(window.statuses.back(),
            "（7/7）1个链接下载失败，已在地址框中标出。原因见文件夹“save”里的“缺少文件.xls”。"
            "1个又拍相册没有下载，请用又拍相册下图功能。最近的问题：（6/7）文件下载失败！");
  EXPECT_EQ(std::ranges::count(window.statuses, Text("子文件夹：《男装》已创建成功！")), 1);
  // The album is left undone but is no failure, so it is not marked, though it stays in the box.
  EXPECT_EQ(window.marked, std::vector<Text>{"http://img.jscdn.cn/gone.jpg"});
  EXPECT_EQ(window.messages.size(), 1u);  // about the album, and only once all is done
  // The history keeps links in their http form, even those pasted with https, and keeps the query.
  // The album and the failed picture are missing from it, so they can be tried again.
  EXPECT_EQ(
      History(folder / "data" / to_path("历史下图.txt")).items(),
      (std::unordered_set<Text>{"http://img.a.cn/1.jpg", "http://img.b.cn/1.jpg", "http://img.a.cn/2.png",
                                "http://img.b.cn/2.png", "http://img.a.cn/shop.css?v=3"}));
  EXPECT_EQ(desktop.sounds, 1);
  // One for each of the seven links except the album, which is not downloaded.
  EXPECT_EQ(pages.forgotten, 6);

  run("http://me.yupoo.com/albums/5");
  EXPECT_EQ(window.statuses.back(), "（1/1）1个又拍相册没有下载，请用又拍相册下图功能。");
}

// The program may end with the batch, and finished links leave the list.
TEST_F(BatchTest, ATableTellsWhatWentWrong) {
  TestShop shop("daling");
  shop.answer("img.daling.com/a_800x800.jpg", {.status = 404});
  shop.answer("img.a.cn/1.jpg", {.status = 404});
  const auto http = make_http();
  settings.options.remove_finished_links = settings.store.batch.no_dated_folder = true;
  const Text item = "https://www.daling.com/detail-5.html?data-gid=5", album = "http://me.yupoo.com/albums/5";
  // A row holds folder, address and problem, divided by tabs. The address is in its http form, and
  // the problem starts with the link's place in its batch, here the first of three.
  const Text gap =
      "5_Kolvane_红色／白色连衣裙\thttp://www.daling.com/detail-5.html?data-gid=5\t"
      "（1/3）有1个文件下载失败！缺少：主图第1张\r\n";
  const Text other = "\t" + album + "\t这是又拍相册，请用又拍相册下图功能\r\n";
  const auto table = [&] { return read_text(folder / "save" / to_path("缺少文件.xls")); };
  run(item + "\nhttps://img.a.cn/1.jpg\n" + album, *http);
  // The item leaves the box although a picture is missing, since its gap is noted in the table.
  // The picture that failed as a whole and the album stay.
  EXPECT_EQ(window.box, (std::vector<Text>{"https://img.a.cn/1.jpg", album}));
  EXPECT_TRUE(contains(window.statuses.back(), "1个链接缺少部分文件")) << window.statuses.back();
  EXPECT_EQ(table(),
            "文件夹\t网址\t问题\r\n" + gap + "\thttp://img.a.cn/1.jpg\t（2/3）文件下载失败！\r\n" + other);

  // The picture can now be had. Its row must leave the table, while the rows of links that are not
  // in this batch stay as they are.
  shop.answer("img.a.cn/1.jpg", {.body = "picture", .type = "image/jpeg"});
  run("https://img.a.cn/1.jpg", *http);
  EXPECT_EQ(table(), "文件夹\t网址\t问题\r\n" + gap + other);

  const Text small_copy = "http://img.alicdn.com/2.jpg_60x60.jpg";  // The version before asked for it.
  // Puts a row for the small copy into the table by hand. The run must find that row by this
  // address and take it out, which leaves the table as it was before.
  append_text(folder / "save" / to_path("缺少文件.xls"), "\t" + small_copy + "\t（1/1）文件下载失败！\r\n");
  run(small_copy, *http);
  EXPECT_EQ(table(), "文件夹\t网址\t问题\r\n" + gap + other);
}

TEST_F(BatchTest, AnItemWithHiddenPricesLeavesTheListAndStandsInTheTable) {
  TestShop shop("taobao_today");
  const auto http = make_http();
  settings.options.remove_finished_links = settings.store.batch.no_dated_folder = true;
  const Text item = "https://item.taobao.com/item.htm?id=680012";
  const Text page = read_file(shops() / "taobao_today/item.taobao.com/item.htm?id=680012").value();
  // Takes the price text out of the page and sets the flag that says other prices are hidden, so
  // the shop's page itself admits the gap.
  const Text hidden =
      rewritten(page, {{"\"price\":{\"priceText\":\"45\"},"},
                       {"\"skuCore\":{", "\"skuCore\":{\"skuItem\":{\"hideOtherPrice\":\"true\"},"}});
  const Path table = folder / "save" / to_path("缺少文件.xls");
  // The second round must replace the item's row, not add another, and must find the item again
  // although it left the list.
  for (int time = 0; time < 2; ++time) {
    shop.page(item, hidden);
    run(item, *http);
    EXPECT_TRUE(window.box.empty());
    EXPECT_TRUE(contains(window.statuses.back(), "1个链接缺少")) << window.statuses.back();
    for (const Text& status : window.statuses) EXPECT_FALSE(contains(status, "失败")) << status;
    EXPECT_EQ(read_text(table),
              "文件夹\t网址\t问题\r\n680012_Kolvane_春季碎花连衣裙 收腰-新款\t" + http_form(item) +
                  "\t（1/1）网页没有显示部分规格的价格，数据包里用了商品价格。缺少：部分规格的价格\r\n");
  }
  // With the prices back, the last row goes, and a table without rows is deleted, not left behind
  // empty.
  shop.page(item, page);
  run(item, *http);
  EXPECT_EQ(window.statuses.back(), "（1/1）全部下载完毕！");
  EXPECT_FALSE(file_exists(table));

  shop.page(item, hidden);
  const Text shared = "https://m.tb.cn/h.5";
  // The shared link leads nowhere yet. The status must name its problem, (1/2), although the item
  // with hidden prices comes after it in the list.
  run(shared + "\n" + item, *http);
  EXPECT_TRUE(contains(window.statuses.back(), "最近的问题：（1/2）")) << window.statuses.back();
  // Once the shared link leads to the item, the row under the shared address must go too.
  shop.redirect(shared, item);
  run(shared, *http);
  EXPECT_FALSE(contains(read_text(table), "m.tb.cn")) << read_text(table);
}

TEST_F(BatchTest, LinksSharedFromPhonesAreSavedAsTheirItems) {
  TestShop shop("weidian");
  const Text item = "https://weidian.com/item.html?itemID=2233", first = "https://k.youshop10.com/a",
             second = "https://k.youshop10.com/b", other = "https://k.youshop10.com/c";
  // One link leads to the item directly, the second by way of a relative address and a further
  // hop, and the third to a shop's front page, which is no item. The spider parameter differs each
  // time and must not make a different item of it.
  shop.redirect(first, "https://weidian.com/item.html?spider=1&itemID=2233");
  shop.redirect(second, "/d");
  shop.redirect("k.youshop10.com/d", "https://weidian.com/item.html?itemID=2233&spider=2");
  shop.redirect(other, "https://weidian.com/?userid=12");
  shop.page("weidian.com/", "<title>茶铺</title>");
  const auto http = make_http();
  settings.store.batch.no_dated_folder = true;
  run(item, *http);
  const std::vector<std::string> saved = files();

  settings.options.remove_finished_links = settings.store.batch.skips_history = true;
  run(first + "\n" + other, *http);
  EXPECT_EQ(window.box, std::vector<Text>{other});
  EXPECT_TRUE(contains(window.statuses.back(), "打开的是店铺")) << window.statuses.back();
  const Text problems = read_text(folder / "save" / to_path("缺少文件.xls"));
  EXPECT_TRUE(contains(problems, http_form(other))) << problems;
  // Without the table, the comparison below is about the item's own files only.
  remove_file(folder / "save" / to_path("缺少文件.xls"));
  EXPECT_EQ(files(), saved);  // in the same folder, and nothing is there twice

  // From here on the item's data must not be asked for again. The second link was never in a
  // batch, so it can only be recognised by where it leads; the first is known by itself, which is
  // why its address was requested just once in the whole test.
  const int asked = shop.requests_for("thor.weidian.com/detail/getItemInfo/1.0");
  run(second + "\n" + first, *http);
  EXPECT_TRUE(contains(window.statuses.back(), "跳过2个")) << window.statuses.back();
  run(item, *http);
  EXPECT_TRUE(contains(window.statuses.back(), "以前都已下载过")) << window.statuses.back();
  EXPECT_EQ(shop.requests_for("thor.weidian.com/detail/getItemInfo/1.0"), asked);
  EXPECT_EQ(shop.requests_for(first), 1);
}

// Adverts, and Juhuasuan's pages that are gone: all is as by the item's usual link, before and after it.
TEST_F(BatchTest, OtherWaysToAnItemLeaveNoTrace) {
  TestShop shop;
  const Text offer = "https://detail.1688.com/offer/731.html",
             item = "https://item.taobao.com/item.htm?id=520",
             group = "https://detail.ju.taobao.com/home.htm";
  shop.redirect("dj.1688.com/ci_bb?e=1", "https://m.1688.com/offer/731.html?tracelog=p4p");
  shop.redirect("click.simba.taobao.com/cc_im?p=1", item + "&ali_refid=a3");
  // Two ways for a group page to be gone: an error, and a redirect to the front page. In both
  // cases the item's number in the link's query must lead to the item.
  shop.answer(group + "?id=1", {.status = 404});
  shop.redirect(group + "?id=2", "https://www.taobao.com/");
  shop.page("www.taobao.com/", "<title>淘宝</title><ul class=thumbnails></ul>");
  const auto http = make_http();
  settings.store.batch.no_dated_folder = settings.options.remove_finished_links = true;
  settings.store.records = {.title_and_link = true, .main_pictures = true, .tables = true};
  const Path save = folder / "save";
  // Removing the data folder makes the program forget its history and notes. The save folder is
  // made again because files() needs it.
  const auto start_anew = [&] {
    for (const Path& place : {save, folder / "data"}) std::filesystem::remove_all(place);
    make_folders(save);
  };
  // Maps file names to contents, but reads only links, tables and texts; for other files the name
  // is all that is compared. The 14 digits of a package's time become _TIME, so the packages of
  // two batches fall together under one key, and two runs can equal one.
  const auto saved_by = [&](const Text& link) {
    run(link, *http);
    EXPECT_EQ(window.box, std::vector<Text>{}) << window.statuses.back();
    std::map<std::string, Text> saved;
    for (const std::string& file : files())  // Each batch has a data package of its own.
      saved[std::regex_replace(file, std::regex("_\\d{14}"), "_TIME")] =
          contains_any(file, {".url", ".xls", ".txt"}) ? read_text(save / file) : "";
    return saved;
  };
  for (const auto& [way, usual] : {std::pair{Text("https://dj.1688.com/ci_bb?e=1"), offer},
                                   {"https://click.simba.taobao.com/cc_im?p=1", item},
                                   {group + "?id=1&item_id=520", item},
                                   {group + "?id=2&itemId=520", item}}) {
    settings.store.batch.skips_history = false;
    start_anew();
    // What the usual link alone leaves is the measure. The other way must change nothing after it,
    // must give the same in an empty folder, and must then be left unchanged by the usual link.
    const auto expected = saved_by(usual);
    EXPECT_TRUE(expected.contains("KolvaneCSV复合数据包_TIME.csv"));
    EXPECT_EQ(saved_by(way), expected);
    start_anew();
    EXPECT_EQ(saved_by(way), expected);
    EXPECT_EQ(saved_by(usual), expected);

    settings.store.batch.skips_history = true;
    // In either order the second link must count as known, and the item's page must not be
    // requested again to find that out.
    for (const auto& [first, second] : {std::pair{way, usual}, {usual, way}}) {
      start_anew();
      saved_by(first);
      const int asked = shop.requests_for(usual);
      run(second, *http);
      EXPECT_TRUE(contains(window.statuses.back(), "以前")) << second << window.statuses.back();
      EXPECT_EQ(shop.requests_for(usual), asked);
    }
  }

  start_anew();  // A site that wants a rest gets it.
  // After a 429 the second link, on another host of the same site, must fail without a request, so
  // the count stays and both links are marked.
  shop.answer("detail.1688.com/offer/7.html", {.status = 429});
  const int asked = shop.requests_for("dj.1688.com/ci_bb");
  run("https://detail.1688.com/offer/7.html\nhttps://dj.1688.com/ci_bb?e=1", *http);
  EXPECT_EQ(shop.requests_for("dj.1688.com/ci_bb"), asked);
  EXPECT_EQ(window.marked.size(), 2u);

  start_anew();  // A shop that is only busy may show its page again.
  // A 503 does not mean that the page is gone, so the item is not fetched by its usual link and
  // the link stays in the box.
  shop.answer(group + "?id=3", {.status = 503});
  run(group + "?id=3&item_id=520", *http);
  EXPECT_EQ(window.box.size(), 1u);

  run(group + "?id=7&item_id=5123", *http);  // One that still shows its page keeps its own way.
  EXPECT_EQ(window.box.size(), 0u);
  EXPECT_EQ(shop.requests_for(group + "?id=7"), 1);
}

TEST_F(BatchTest, AnItemKeepsItsFolderUnderEachOfItsAddresses) {
  TestShop shop("ebay_today");
  // Makes one picture fail in both of its formats, so that the item gets a row in the table. That
  // row tells which folder the item was given.
  for (const Text ending : {".jpg", ".webp"})
    shop.answer("i.ebayimg.com/images/g/mugAAOSw1/s-l1600" + ending, {.status = 404});
  const auto http = make_http();
  settings.store.batch.no_dated_folder = true;
  const Text item = "https://www.ebay.com/itm/256012345678";
  run(item + "?_trkparms=x&var=7", *http);
  const std::vector<std::string> saved = files();
  const Path table = folder / "save" / to_path("缺少文件.xls");
  const Text folder_of_item = before(lines(read_text(table)).at(1), "\t");
  EXPECT_NE(folder_of_item, "");
  run(item + "?hash=item41a", *http);
  EXPECT_EQ(files(), saved);
  const std::vector<Text> rows = lines(read_text(table));
  // The heading and one row: the second address must replace the row of the first.
  ASSERT_EQ(rows.size(), 2u);
  EXPECT_EQ(before(rows[1], "\t"), folder_of_item);
}

TEST_F(BatchTest, WaitsForTheNetworkButForNoSingleShop) {
  struct Outage : FakeHttp {  // for some time only; other hosts never answer in this network
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      begun |= contains(request.url, "3.jpg");
      // The count only falls for requests to a.cn once 3.jpg has been asked for. From 3, the first
      // three bring it to 2, 1 and 0 and stay unanswered; the next two are answered and leave it
      // at -2, the value checked below.
      const bool silent = !contains(request.url, "//a.cn/") || (begun && --left >= 0);
      return silent ? Answer{.end = Answer::End::broken} : FakeHttp::send(request, stop, into);
    }
    bool begun = false;
    int left = 3;
  } http;
  run("http://dead.cn/0.jpg\nhttp://a.cn/1.jpg\nhttp://dead.cn/2.jpg\nhttp://a.cn/3.jpg", http);
  EXPECT_EQ(window.marked, (std::vector<Text>{"http://dead.cn/0.jpg", "http://dead.cn/2.jpg"}));
  // The dead host fails twice without a wait, as a.cn answers in between. Only the silence of
  // a.cn, at the fourth link, is taken for an outage, and the user is told once.
  EXPECT_EQ(std::ranges::count(window.statuses, "（4/4）网络断开了，正在等待，恢复后会自动继续……"), 1);
  EXPECT_EQ(http.left, -2);  // the look at the network, and the picture
}

// A site that has enough of its visitor may leave each question open for half a minute.
TEST_F(BatchTest, LooksForTheNetworkWhereSomethingAnswers) {
  struct Tired : FakeHttp {
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      // Counts the requests for the site's icon, by which the network is looked for at this host.
      // The icon gets no answer either, while other hosts do answer, so the two pictures must fail
      // and not wait for an outage to end.
      looks += contains(request.url, "//a.cn/favicon");
      const bool is_silent = contains(request.url, "//a.cn/") && !contains(request.url, "first");
      return is_silent ? Answer{.end = Answer::End::broken} : FakeHttp::send(request, stop, into);
    }
    std::atomic<int> looks = 0;
  } http;
  run("https://a.cn/first.jpg\nhttps://a.cn/2.jpg\nhttps://a.cn/3.jpg", http);
  EXPECT_EQ(window.marked.size(), 2u);
  // The second silent picture must not make the program try the same host's icon again.
  EXPECT_EQ(http.looks, 1);
}

// Without a name server, kept connections work on; a provider's sign-in page answers in the name of all
// sites.
TEST_F(BatchTest, WaitsForTheNetworkAlsoWhereSomethingAnswers) {
  struct Outage : FakeHttp {
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      if (contains(request.url, "//untrusted.cn/")) return {.end = Answer::End::untrusted};
      // A request marked anew counts like one to a new host. In an outage without a sign-in page
      // only these fail, while the others go on as over kept connections.
      const bool is_new = contains(request.url, "//new.cn/") || request.anew;
      if (!was_told && contains(request.url, "//new.cn/")) lasts = true;
      // With a sign-in page each https request fails while plain http still gets an answer, so an
      // http answer alone does not prove that the network is there.
      if (lasts && (has_sign_in_page ? request.url.starts_with("https") : is_new)) return {.end = fault};
      return FakeHttp::send(request, stop, into);
    }
    bool has_sign_in_page = false;
    Answer::End fault = Answer::End::broken;
    // Atomic because the window's thread changes them while workers read them in send.
    std::atomic<bool> lasts = false, was_told = false;
  };
  for (const auto fault : {Answer::End::broken, Answer::End::nowhere, Answer::End::untrusted}) {
    Outage http;
    http.fault = fault;
    http.has_sign_in_page = fault == Answer::End::untrusted;
    window.statuses.clear();
    window.on_status = [&](const Text& text) {
      // The order matters: if lasts were cleared first, a request to new.cn on a worker's thread
      // could still find was_told false and start the outage again, this time with no end.
      if (contains(text, "网络断开了")) http.was_told = true, http.lasts = false;
    };
    run("https://a.cn/1.jpg\nhttps://untrusted.cn/2.jpg\nhttp://a.cn/3.jpg\nhttps://new.cn/4.jpg", http);
    // One site with a bad certificate is that site's own failure and is marked. The link that met
    // the outage is downloaded once it is over.
    EXPECT_EQ(window.marked, std::vector<Text>{"https://untrusted.cn/2.jpg"}) << static_cast<int>(fault);
    EXPECT_EQ(std::ranges::count(window.statuses, "（4/4）网络断开了，正在等待，恢复后会自动继续……"), 1);
  }
}

// Descriptions show dozens of pictures of such hosts. Any of them may be the first to notice an outage.
TEST_F(BatchTest, LooksForTheNetworkOnceForAHostThatIsGone) {
  struct Outage : FakeHttp {  // from the last picture on
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      if (contains(request.url, "5.jpg")) has_begun = true;
      // Counts the looks before the outage only. The missing host must cost one look, however many
      // of its pictures are in the list.
      looks += request.anew && !has_begun;
      if (has_begun && !was_told) return {.end = fault};
      // In the round with "nowhere", the host answers for 4.jpg. When 5.jpg then fails in the same
      // way as 2.jpg did, the earlier verdict on the host must not hide the outage.
      const bool is_back = fault == Answer::End::nowhere && contains(request.url, "4.jpg");
      const bool is_gone = contains(request.url, "//gone.cn/") && !is_back;
      return is_gone ? Answer{.end = Answer::End::nowhere} : FakeHttp::send(request, stop, into);
    }
    Answer::End fault = Answer::End::broken;
    std::atomic<int> looks = 0;
    std::atomic<bool> has_begun = false, was_told = false;
  };
  for (const auto fault : {Answer::End::broken, Answer::End::nowhere}) {
    Outage http;
    http.fault = fault;
    window.on_status = [&](const Text& text) {
      // Keeps the value once it is true, as later statuses do not contain the text and would start
      // the outage again.
      http.was_told = http.was_told || contains(text, "网络断开了");
    };
    run("https://a.cn/1.jpg\nhttp://gone.cn/2.jpg\nhttp://gone.cn/3.jpg\nhttp://gone.cn/4.jpg\n"
        "http://gone.cn/5.jpg",
        http);
    EXPECT_EQ(http.looks, 1);
    EXPECT_TRUE(http.was_told) << static_cast<int>(fault);
  }
}

// An answer that was on its way when an outage began says nothing of a host that is asked during it.
TEST_F(BatchTest, LooksForTheNetworkAgainForWhatIsAskedDuringALook) {
  struct Gone : FakeHttp {
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      if (request.url == "https://b.cn") is_asked.release();
      if (request.anew && ++looks == 1) {
        // The future is kept in a member because one from std::async waits in its destructor: a
        // local one would hold up this look until the other request is over.
        other = std::async(std::launch::async, [&] { network->send({.url = "https://b.cn"}, {}, {}); });
        // Lets the first look answer only after b.cn has been asked, so that its failure surely
        // falls within the look.
        is_asked.acquire();
      }
      const bool is_there = request.anew || request.url == "https://a.cn";
      return is_there ? FakeHttp::send(request, stop, into) : Answer{.end = Answer::End::nowhere};
    }
    Network* network = nullptr;
    std::future<void> other;
    std::binary_semaphore is_asked{0};
    std::atomic<int> looks = 0;
  } http;
  ItemWorld host;
  Network network(http, host, host);
  http.network = &network;
  // The first address answers, the second does not and so causes the first look.
  for (const char* address : {"https://a.cn", "https://gone.cn"}) network.send({.url = address}, {}, {});
  // Waits for the other request, so that its look is counted before the check, and passes on an
  // exception from its thread.
  http.other.get();
  EXPECT_EQ(http.looks, 2);
}

// Its scripts ask in vain, too.
TEST_F(BatchTest, OpensAPageAgainThatLacksAPartForWantOfTheNetwork) {
  // Plays the HTTP client, the browser and the user's window in one, so that telling the user can
  // end the outage for both kinds of request.
  struct Outage : FakeHttp, ItemWorld {  // It lasts until the user is told.
    Answer send(const Request& request, std::stop_token stop, const Path* into) override {
      return lasts ? Answer{.end = Answer::End::broken} : FakeHttp::send(request, stop, into);
    }
    BrowserPage get(const PageRequest&, std::stop_token) override {
      // The page calls itself ready even in the outage. Only the profile's has_all notices that
      // the colours are missing, which must lead to a wait and a second opening.
      return {.end = BrowserPage::End::ready, .source = lasts ? "pictures" : "pictures, colours"};
    }
    void status(const Text&) override { lasts = false; }
    bool lasts = true;
  } world;
  Network network(world, world, world);
  network.begin({});
  const PageProfile profile{.has_all = [](View page) { return contains(page, "colours"); },
                            .needs_all = true};
  EXPECT_EQ(network.get({"https://a.cn", profile}, {}).source, "pictures, colours");
}

// The clock may be wrong, or a virus scanner between the program and all sites.
TEST_F(BatchTest, ARefusedCertificateIsToldAndKeepsTheLinks) {
  TestShop shop;
  // Large sites that have nothing to do with the list are refused too, so the cause is not one
  // shop. Both links must stay in the box, and the status must speak of the certificate.
  for (const View host : {"img.a.cn", "item.taobao.com", "www.taobao.com", "www.jd.com", "www.baidu.com"})
    shop.set_wrong_certificate(host);
  const auto http = make_http();
  settings.options.remove_finished_links = true;
  run("https://img.a.cn/1.jpg\nhttps://item.taobao.com/item.htm?id=7", *http);
  EXPECT_EQ(window.box.size(), 2u);
  EXPECT_TRUE(contains(window.statuses.back(), "证书")) << window.statuses.back();
}

TEST_F(BatchTest, StopEndsARunningTransferAndKeepsWhatIsSaved) {
  TestShop shop;
  shop.answer("img.a.cn/1.jpg", {.fault = Reply::Fault::stall});
  const auto http = make_http();
  window.after.close_program = settings.options.remove_finished_links = true;
  before_loop = [this](Batch& batch) {
    // Set from before_loop because the hook needs the batch, which exists only within run().
    window.on_status = [&](const Text& text) {
      // At this text the first two pictures are done and the third stalls. finish() must end the
      // transfer well within its minute, and when it returns, the box must already lack the two
      // finished lines.
      if (!contains(text, "（3/4）正在下载")) return;
      EXPECT_TRUE(batch.finish(std::chrono::seconds(60)));
      EXPECT_EQ(window.box, (std::vector<Text>{"http://img.a.cn/1.jpg", "http://img.a.cn/2.jpg"}));
    };
  };
  run("http://img.a.cn/3.jpg\nhttp://img.a.cn/4.jpg\nhttp://img.a.cn/1.jpg\nhttp://img.a.cn/2.jpg\n", *http);
  EXPECT_EQ(window.statuses.back(), "（3/4）已停止下载！");
  EXPECT_EQ(shop.requests_for("img.a.cn/2.jpg"), 0);
  // Closing the program was asked for, but only a batch that runs to its end may do so.
  EXPECT_EQ(window.quits, 0);
}

TEST_F(BatchTest, StopInAPauseEndsAtOnce) {
  before_loop = [this](Batch& batch) {
    // None of the posted work has run yet. stop() must report idle within the call itself, and the
    // same batch must be able to start again at once.
    batch.stop();
    EXPECT_FALSE(window.running);
    batch.start("http://a.cn/1.jpg\nhttp://a.cn/2.jpg");  // the old pause must not wake the new batch
  };
  run("http://a.cn/1.jpg");
  EXPECT_EQ(window.statuses.back(), "（2/2）全部下载完毕！");
  EXPECT_EQ(pages.forgotten, 2);
}

TEST_F(BatchTest, FaultInADownloaderEndsOnlyItsItem) {
  settings.options.remove_finished_links = true;
  run("http://a.cn/throw.jpg\nhttp://a.cn/2.jpg\n");
  EXPECT_EQ(window.box, std::vector<Text>{"http://a.cn/throw.jpg"});
  ASSERT_EQ(files().size(), 2u);  // and the table of what went wrong
  EXPECT_TRUE(files()[0].ends_with("共下图2个地址/2.jpg")) << files()[0];
  // The dated folder's name is the first part of the path. The picture comes first in files()
  // because its digit sorts before the Chinese name of the table.
  const Text place = files()[0].substr(0, files()[0].find('/'));
  EXPECT_EQ(window.statuses.back(), "（2/2）1个链接下载失败，已在地址框中标出。原因见文件夹“" + place +
                                        "”里的“缺少文件.xls”。最近的问题：（1/2）下载时出错了！");

  settings.options.remove_finished_links = false;
  run("http://a.cn/1.jpg\nhttp://a.cn/throw.jpg\nhttp://a.cn/3.jpg\nhttp://b.cn/throw.jpg\n");
  EXPECT_TRUE(window.statuses.back().starts_with("（4/4）2个链接下载失败，已在地址框中标出。"));
  EXPECT_TRUE(window.statuses.back().ends_with("最近的问题：（4/4）下载时出错了！"));
  EXPECT_EQ(window.marked, (std::vector<Text>{"http://a.cn/throw.jpg", "http://b.cn/throw.jpg"}));
}

TEST_F(BatchTest, FaultBesideAnItemEndsOnlyItsLine) {
  const Text album = "http://me.yupoo.com/albums/5", fault = "最近的问题：（1/2）下载时出错了！";
  // The fault hits the post about the album, outside any download. It must cost the album's line
  // alone, so the picture after it is still saved.
  loop.until_fault = 2;  // The first post of a worker is the plan, the second one tells of the album.
  run(album + "\nhttp://a.cn/2.jpg");
  EXPECT_EQ(window.marked, std::vector<Text>{album});
  EXPECT_EQ(window.statuses.back(), "（2/2）1个链接下载失败，已在地址框中标出。" + fault);
  EXPECT_EQ(files().size(), 1u);

  // Set anew, since the counter fell below zero in the first run. This time the fault comes after
  // the last link, so no single line can take the blame and the batch ends as stopped.
  loop.until_fault = 4;  // It tells that the disk writes, when the list is done.
  run(album);
  EXPECT_TRUE(window.statuses.back().starts_with("（1/1）已停止下载！")) << window.statuses.back();
  EXPECT_TRUE(contains(window.statuses.back(), "下载时出错了！")) << window.statuses.back();
}

TEST_F(BatchTest, FullDiskStopsTheBatch) {
  settings.options.remove_finished_links = window.after.power_off = true;
  run("http://a.cn/1.jpg\nhttp://a.cn/full.jpg\nhttp://a.cn/3.jpg\n");
  // The finished picture leaves the box. The one that found the disk full stays with the one after
  // it, and the computer is not switched off, though that was asked for.
  EXPECT_EQ(window.box, (std::vector<Text>{"http://a.cn/full.jpg", "http://a.cn/3.jpg"}));
  EXPECT_EQ(window.messages.size(), 1u);
  EXPECT_EQ(desktop.power_offs, 0);
}

// A failing disk may take a minute to give up, and the user stops meanwhile.
TEST_F(BatchTest, WhatTheDiskLosesIsSavedAnew) {
  settings.options.remove_finished_links = settings.store.batch.no_dated_folder =
      settings.store.batch.skips_history = true;
  // Counts the lines that consist of a question mark in the items' notes, which is how a file lost
  // by the disk is recorded.
  const auto noted_losses = [&] {
    std::ptrdiff_t losses = 0;
    for (const auto& notes : std::filesystem::directory_iterator(folder / "data" / "items"))
      losses += std::ranges::count(lines(read_text(notes.path())), "?");
    return losses;
  };
  // Each case holds a link, the address whose requests are counted, and whether the user stops the
  // batch while the disk writes.
  const std::tuple<Text, View, bool> items[] = {
      {"https://www.daling.com/detail-5.html?data-gid=5", "img.daling.com/a_800x800.jpg", false},
      {"https://img.a.cn/1.jpg", "img.a.cn/1.jpg", false},
      {"https://img.a.cn/3.jpg", "img.a.cn/3.jpg", true}};
  std::ptrdiff_t losses = 0;
  for (const auto& [link, picture, stopped] : items) {
    TestShop shop("daling");
    const auto http = make_http();
    const std::vector<Text> list{link, "http://img.a.cn/beside_" + Text(last_part(picture))};
    before_loop = [&](Batch& batch) {
      window.on_status = [&](const Text& text) {
        if (text == disk_writes && stopped) batch.stop();
      };
    };
    {
      const BadDisk disk(stopped ? BadDisk::hangs : BadDisk::loses);
      run(list[0] + "\n" + list[1], *http);
      // Takes over from the first disk, so that writes which hang now fail. In the stopped case
      // the loss is noted only after run() has returned, hence the wait of up to 10,000 steps of a
      // millisecond.
      const BadDisk gives_up(BadDisk::loses);
      for (int wait = 0; wait < 10'000 && noted_losses() == losses; ++wait)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // exchange returns the count from before this case and stores the new one, because notes from
    // earlier cases stay in the data folder.
    EXPECT_GT(noted_losses(), std::exchange(losses, noted_losses()));
    // The hooks refer to this round's variables and would stop the next batch as well.
    before_loop = {};
    window.on_status = {};
    EXPECT_EQ(window.box, list);
    EXPECT_TRUE(contains(window.statuses.back(), stopped ? "已停止下载" : "磁盘出错"))
        << window.statuses.back();
    remove_file(folder / "save" / to_path("缺少文件.xls"));
    const std::vector<std::string> saved = files();
    const int asked = shop.requests_for(picture);
    run(list[0], *http);
    EXPECT_EQ(window.box, std::vector<Text>{});
    EXPECT_EQ(files(), saved);
    // The picture must be asked for exactly as often again: the lost file is fetched anew even
    // though the history is set to skip known links. The unchanged file list shows that it took
    // its old name.
    EXPECT_EQ(shop.requests_for(picture), 2 * asked) << picture;
  }
}

// Both leave a folder without the files, and only the user has them elsewhere.
TEST_F(BatchTest, AStickThatIsPulledOutIsNoUserWhoMovesHisFiles) {
  settings.options.remove_finished_links = settings.store.batch.no_dated_folder = true;
  // The stick is a folder in shared memory, and the save folder is only a symbolic link to it.
  const Path stick = "/dev/shm" / folder.path().filename(), save = folder / "save";
  for (const bool is_pulled_out : {false, true}) {
    make_folders(stick);
    std::filesystem::create_directory_symlink(stick, save);
    std::optional<BadDisk> disk(BadDisk::hangs);
    window.on_status = [&](const Text& text) {
      if (text != disk_writes) return;
      // remove_all on a symbolic link removes the link and not its target, so pulling the stick
      // out leaves a new, ordinary and empty folder in its place. In the other case the folder
      // stays and only the picture goes, as if the user had moved it.
      std::filesystem::remove_all(is_pulled_out ? save : stick / "1.jpg");
      make_folders(save);
      // Lets the disk go on only now, so that the batch checks its files after the change.
      disk.reset();
    };
    run("http://a.cn/1.jpg");
    // With the stick gone the line stays and the status tells of a disk error; a file moved by the
    // user counts as done.
    EXPECT_EQ(window.box.size(), is_pulled_out ? 1u : 0u);
    EXPECT_EQ(contains(window.statuses.back(), "磁盘出错"), is_pulled_out) << window.statuses.back();
    std::filesystem::remove_all(stick);
    std::filesystem::remove_all(save);
  }
}

TEST_F(BatchTest, NobodyWaitsForASlowDisk) {
  settings.options.remove_finished_links = settings.store.batch.no_dated_folder =
      settings.store.batch.skips_history = window.after.power_off = true;
  const std::vector<Text> list{"http://a.cn/1.jpg", "http://a.cn/2.jpg", "http://a.cn/3.jpg"};
  const std::vector<std::string> saved{"1.jpg", "2.jpg", "3.jpg", "缺少文件.xls"};
  write_text(folder / "save" / saved[3],  // The first row leaves the table, which is replaced.
             "文件夹\t网址\t问题\r\n\thttp://a.cn/1.jpg\t失败\r\n\thttp://a.cn/4.jpg\t失败\r\n");
  for (const bool program_ends : {false, true}) {
    std::optional<BadDisk> disk(BadDisk::hangs);
    before_loop = [&](Batch& batch) {
      window.on_status = [&](const Text& text) {
        // The disk is freed only by the status that tells of the stop. If stop() or finish()
        // waited for the disk, that status would not come.
        if (contains(text, "已停止")) disk.reset();
        if (text != disk_writes) return;
        // The files already bear their final names while the disk still hangs, so their presence
        // alone does not prove that they are safely stored.
        EXPECT_EQ(files(), saved);
        if (!program_ends) return batch.stop();
        EXPECT_TRUE(batch.finish(std::chrono::seconds(60)));
      };
    };
    run(list[0] + "\n" + list[1] + "\n" + list[2]);
    EXPECT_EQ(window.statuses.back(), "（3/3）已停止下载！");
    // Nothing counts as finished before the disk confirms it: the lines stay, the history is empty
    // and the computer stays on.
    EXPECT_EQ(window.box, list);
    EXPECT_TRUE(History(folder / "data" / to_path("历史下图.txt")).items().empty());
    EXPECT_EQ(desktop.power_offs, 0);
  }
  before_loop = {};
  window.on_status = {};
  run(list[0] + "\n" + list[1] + "\n" + list[2]);
  EXPECT_EQ(window.statuses.back(), "（3/3）全部下载完毕！");
  EXPECT_TRUE(window.box.empty());
  // The pictures of the stopped runs are taken up again and not saved beside themselves as
  // 1_2.jpg.
  EXPECT_EQ(files(), saved);
  EXPECT_EQ(desktop.power_offs, 1);
}

TEST_F(BatchTest, NothingIsSavedThatCouldNotBeRemembered) {
  write_file(folder / "data" / "items", "");  // where notes belong: none can be written, as on a full disk
  settings.options.remove_finished_links = true;
  run("http://a.cn/1.jpg\nhttp://a.cn/2.jpg\n");
  // The one file is the table. The pictures must not be saved, because without notes a later batch
  // could not tell that they are its own.
  ASSERT_EQ(files().size(), 1u);
  EXPECT_TRUE(files()[0].ends_with("缺少文件.xls"));
  EXPECT_TRUE(contains(window.statuses.back(), "磁盘空间不足"));
  EXPECT_EQ(window.box.size(), 2u);
  EXPECT_EQ(window.messages.size(), 1u);
}

TEST_F(BatchTest, EndActions) {
  // The desktop must be kept awake by exactly one request whenever a status appears.
  window.on_status = [this](const Text&) { EXPECT_EQ(desktop.awake, 1); };
  for (const AfterBatch after : {AfterBatch{}, {.close_program = true}, {.power_off = true}, {true, true}}) {
    window.quits = desktop.power_offs = 0;
    window.after = after;
    run("http://a.cn/1.jpg");
    // Switching the computer off outranks closing the program, so with both set quit() is not
    // called.
    EXPECT_EQ(window.quits, after.close_program && !after.power_off);
    EXPECT_EQ(desktop.power_offs, after.power_off);
    // The request to stay awake must be given back by the end of the batch, and already be gone
    // when the computer is switched off.
    EXPECT_EQ(desktop.awake + desktop.awake_at_power_off, 0);
  }
  // The last round left power_off set, so this batch asks for it and is refused. The status still
  // reports success, and the refusal comes as a remark.
  desktop.refuses = true;
  run("http://a.cn/1.jpg");
  EXPECT_TRUE(contains(window.statuses.back(), "全部下载完毕！"));
  EXPECT_EQ(window.remarks, std::vector<Text>{"电脑没有关闭！"});
}

TEST_F(BatchTest, NothingStartsWithoutLinksKindsOrPlace) {
  run("some words");
  // A folder cannot be made below a file, so there is no place to save to.
  settings.options.save_folder = folder / "file" / "below";
  write_file(folder / "file", "in the way");
  run("http://a.cn/1.jpg");
  settings.options = {.main_pictures = false,
                      .sku_pictures = false,
                      .description_pictures = false,
                      .mobile_description = false,
                      .videos = true,
                      .save_folder = folder / "save"};
  run("http://a.cn/1.jpg");
  // A kind of picture is chosen again, so the missing watermark file is the only thing left in the
  // way.
  settings.options.main_pictures = true;
  settings.watermark.picture = {.on = true, .main = true};
  settings.watermark.picture_file = folder / "on another disk.png";
  run("http://a.cn/1.jpg");
  // One message for each of the four refusals, and no status, as no batch began.
  EXPECT_EQ(window.messages.size(), 4u);
  EXPECT_TRUE(window.statuses.empty());
}

TEST_F(BatchTest, KnownLinksAreLeftOut) {
  settings.store.batch.skips_history = true;
  run("http://a.cn/12.jpg");
  // The first link is the known one with https in place of http, and must be recognised all the
  // same.
  run("https://a.cn/12.jpg\nhttp://a.cn/1.jpg");  // one is a part of the other
  EXPECT_EQ(window.box, std::vector<Text>{"http://a.cn/1.jpg"});
  // Only the link that is left is counted, hence (1/1); the skipped one is told separately.
  EXPECT_EQ(window.statuses.back(), "（1/1）全部下载完毕！跳过1个以前下载过的链接。");

  const std::vector<Text> all{"-------->A<--------", "http://a.cn/12.jpg", "http://a.cn/1.jpg"};
  run(all[0] + "\n" + all[1] + "\n" + all[2]);
  // When nothing new is left, the list stays as it was, heading included, instead of being
  // emptied.
  EXPECT_EQ(window.box, all);
  EXPECT_EQ(window.statuses.back(), "这些链接以前都已下载过了！要再次下载，请在高级设置中关闭历史下载过滤。");
}
