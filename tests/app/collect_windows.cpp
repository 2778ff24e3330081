// The windows that gather links, as a seller uses them.
#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeData>
#include <QPushButton>
#include <QSlider>
#include <QSpinBox>
#include <QTreeWidget>

#include "app/common/link_box.h"
#include "app/main_window.h"
#include "platform/gui/text.h"
#include "tests/support/desktop_recorder.h"
#include "tests/support/plain_browser.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_shop.h"

namespace {

// Keeps the windows alive while a worker runs, since their updates come through the event loop. A
// condition that never holds fails the test after 20 seconds instead of hanging it.
void wait_until(const std::function<bool()>& done) {
  for (QDeadlineTimer limit(20000); !done() && !limit.hasExpired();) QApplication::processEvents({}, 20);
  EXPECT_TRUE(done());
}

// A user who never comes to the login that he is shown.
struct WaitingPages : Pages {
  explicit WaitingPages(Http& http) : http(http) {}
  // Loads the page plainly and passes it on, unless it ended as closed: then it blocks, as a
  // browser with an open login would, until the stop is requested. It runs beside the test's own
  // thread, which has to keep handling events meanwhile.
  BrowserPage get(const PageRequest& request, std::stop_token stop) override {
    if (throws) throw std::runtime_error("a fault in a reader");
    const BrowserPage page = plain_page(http, request, stop);
    if (page.end != BrowserPage::End::closed) return page;
    // Set before the loop, so that a test can tell when the wait has really begun.
    waits = true;
    while (!stop.stop_requested()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return {.end = BrowserPage::End::stopped};
  }
  void forget() override {}
  Http& http;
  // Atomic because the test's thread uses them while get() runs in a worker.
  std::atomic<bool> waits = false, throws = false;
};

// Holds a main window with everything it works on. The window is declared last and so destroyed
// first, while http, pages, desktop and preferences are still there.
class CollectorTest : public testing::Test {
 protected:
  CollectorTest() { window.show(); }

  // Opened from the menu.
  QDialog& open(const char16_t* action) {
    // The new dialog is found by comparing the main window's children before and after the action.
    // If the action opened none, the last of the earlier ones is returned, so there must be at
    // least one.
    const auto before = window.findChildren<QDialog*>();
    window.findChild<QAction*>(QStringView(action).toString())->trigger();
    for (QDialog* dialog : window.findChildren<QDialog*>())
      if (!before.contains(dialog)) return *dialog;
    return *before.last();
  }
  template <class Control>
  static Control& get(const QWidget& window, const char16_t* name) {
    return *window.findChild<Control*>(QStringView(name).toString());
  }
  static QPushButton& button(const QWidget& window, const char16_t* name) {
    return get<QPushButton>(window, name);
  }
  // Starts a job and waits for its end. The button is the only sign of the state: it reads 停止
  // while the job runs and gets its old caption back afterwards. Call it only on an idle window
  // with input that lets the job start, or the first expectation fails.
  void run(QPushButton& start) {
    const QString name = start.text();
    start.click();
    EXPECT_EQ(start.text(), QStringLiteral("停止"));
    EXPECT_EQ(desktop.awake, 1);
    wait_until([&] { return start.text() == name; });
    EXPECT_EQ(desktop.awake, 0);
  }
  // The link list of the main window, into which the dialogs deliver.
  LinkBox& list() { return get<LinkBox>(window, u"编辑框4"); }

  TemporaryFolder folder;
  TestShop shop;
  std::unique_ptr<Http> http = make_http();
  WaitingPages pages{*http};
  DesktopRecorder desktop;
  Preferences preferences{folder / "config", folder / "data"};
  MainWindow window{{*http, pages, desktop, preferences, folder / "data"}};
};

TEST_F(CollectorTest, AWholeShopGoesIntoTheList) {
  list().set_list("http://a.com/1\r\n");
  QDialog& dialog = open(u"collect_shop");
  // With nothing collected yet, delivering only brings a message and leaves the list as it was.
  button(dialog, u"按钮2").click();
  EXPECT_TRUE(dialog.findChild<QMessageBox*>());
  EXPECT_EQ(list().list(), "http://a.com/1\n");

  get<QSlider>(dialog, u"滑块条1").setValue(0);
  get<QLineEdit>(dialog, u"编辑框1").setText(QStringLiteral(" https://shop100.1688.com/page/offerlist.htm"));
  run(button(dialog, u"按钮1"));
  // The pasted address loses its blank and its path: the field shows just the shop itself.
  EXPECT_EQ(get<QLineEdit>(dialog, u"编辑框1").text(), QStringLiteral("http://shop100.1688.com"));
  EXPECT_EQ(get<QLabel>(dialog, u"标签4").text(), QStringLiteral("共获得 3 个宝贝链接！"));
  QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
  // Escape must not close the dialog, as the links it has collected would be lost.
  QApplication::sendEvent(&dialog, &escape);
  EXPECT_TRUE(dialog.isVisible());
  // Set after the dialog was opened and before the delivery, which puts the links behind the one
  // already listed instead of replacing it.
  preferences.store.batch.adds_collected_links = true;
  button(dialog, u"按钮2").click();
  EXPECT_FALSE(dialog.isVisible());
  EXPECT_EQ(list().list(),
            "http://a.com/1\nhttp://detail.1688.com/offer/611.html\nhttp://detail.1688.com/offer/612.html\n"
            "http://detail.1688.com/offer/613.html\n");
}

TEST_F(CollectorTest, AShopMayComeAsItsAppSharesIt) {
  // The short link leads to a page whose script holds the shop's address. The second page has
  // none, as a link that has expired.
  shop.page("m.tb.cn/h.5abc",
            "<script>var url = 'https://shop100.taobao.com/shop/view_shop.htm?ut_sk=1&spm=a2';</script>");
  shop.page("m.tb.cn/h.5old", "<title>淘宝</title>");
  QDialog& dialog = open(u"collect_shop");
  get<QSlider>(dialog, u"滑块条1").setValue(0);
  auto& address = get<QLineEdit>(dialog, u"编辑框1");
  // The shared text has words on both sides of the link, which has to be picked out of them.
  address.setText(QStringLiteral("【淘宝】https://m.tb.cn/h.5abc 「小雨女装」点击链接直接打开"));
  button(dialog, u"按钮1").click();
  const auto status = [&] { return get<QLabel>(dialog, u"标签4").text(); };
  wait_until([&] { return status() == QStringLiteral("共获得 4 个宝贝链接！"); });
  EXPECT_EQ(address.text(), QStringLiteral("http://shop100.taobao.com"));
  wait_until([&] { return button(dialog, u"按钮1").text() != QStringLiteral("停止"); });

  address.setText(QStringLiteral("https://m.tb.cn/h.5old"));
  // The earlier result of 4 links must not stay on the label beside a failed address.
  run(button(dialog, u"按钮1"));
  ASSERT_TRUE(dialog.findChild<QMessageBox*>());
  EXPECT_TRUE(dialog.findChild<QMessageBox*>()->text().contains(QStringLiteral("已失效")));
  EXPECT_EQ(status(), QString()) << "nothing is opened any more";
}

TEST_F(CollectorTest, CategoriesBecomeFolders) {
  QDialog& dialog = open(u"category_download");
  get<QSlider>(dialog, u"滑块条1").setValue(1);
  get<QLineEdit>(dialog, u"编辑框1").setText(QStringLiteral("shop100.tmall.com"));
  run(button(dialog, u"按钮1"));
  auto& rows = get<QTreeWidget>(dialog, u"超级列表框1");
  ASSERT_EQ(rows.topLevelItemCount(), 2);
  rows.topLevelItem(0)->setCheckState(0, Qt::Checked);
  // The first run lists the categories, this one gathers the links of the ticked category. 按钮2
  // then delivers them under a line with the category's name, which becomes a folder.
  run(button(dialog, u"按钮3"));
  button(dialog, u"按钮2").click();
  EXPECT_EQ(list().list(), "-------->旗袍<--------\nhttp://detail.tmall.com/item.htm?id=812\n");
  // The closed dialog is deleted by a later event. Waiting for that makes sure that open() below
  // returns a new one.
  wait_until([&] { return window.findChildren<QDialog*>().isEmpty(); });

  QDialog& next = open(u"category_download");
  // Nothing is fetched here: address and categories come back from what the last dialog left
  // behind.
  EXPECT_EQ(get<QLineEdit>(next, u"编辑框1").text(), QStringLiteral("http://shop100.tmall.com"));
  auto& restored = get<QTreeWidget>(next, u"超级列表框1");
  EXPECT_EQ(restored.topLevelItem(1)->text(2), QStringLiteral("丝巾 /手包"));
  restored.topLevelItem(0)->setCheckState(0, Qt::Checked);
  // With this box ticked the folder's name begins with the shop's.
  get<QAbstractButton>(next, u"选择框1").setChecked(true);
  get<QSlider>(next, u"滑块条1").setValue(1);
  run(button(next, u"按钮3"));
  EXPECT_TRUE(get<QPlainTextEdit>(next, u"编辑框2")
                  .toPlainText()
                  .startsWith(QStringLiteral("-------->花间旗舰店_旗袍<--------")));
}

TEST_F(CollectorTest, CategoriesThatDidNotComeMayBeAskedForAgain) {
  const Text pages = "shop100.1688.com/page/offerlist_";
  Text saved;
  for (const Text name : {"1", "2"}) {
    // One entry of the saved list is an address, a mark, a name and an end mark. The file is
    // written before the dialog opens, which restores its rows from it. Page 1 offers link 101 and
    // page 2 offers link 102.
    saved += "http://" + pages + name + ".htm<!zr!>" + name + "<?zr?>";
    shop.page(pages + name + ".htm",
              "wp_widget_offerhand_main_disp <a href='//detail.1688.com/offer/10" + name + ".html'>茶</a>");
  }
  write_text(folder / "data" / "lb_list.zr", saved);
  QDialog& dialog = open(u"category_download");
  get<QSlider>(dialog, u"滑块条1").setValue(1);
  const struct {
    const char* what;
    // Categories given by their digits: those ticked for the run, and those whose page fails in
    // it.
    Text ticked, missing;
    int order;
    // The whole text after the run, as folder names and offer numbers.
    Text list;
  } runs[] = {
      {"nothing comes", "12", "12", 0, "1 2 "},
      {"one comes later", "1", "", 0, "1 2 1 101 "},
      {"the other one still doesn't", "2", "2", 0, "1 2 1 101 "},
      {"now it does", "2", "", 0, "1 2 1 101 2 102 "},
      {"nothing was missing", "2", "", 0, "2 102 "},
      {"a new gap", "12", "2", 0, "1 101 2 "},
      {"another order", "2", "2", 1, "2 "},
      {"a category that wasn't asked for", "1", "", 1, "1 101 "},
  };
  // The runs share one dialog and build on each other. After the first, both folders stand without
  // links. Asking again for a missing category adds to the text: "1 2 " becomes "1 2 1 101 ". With
  // no gap left, with another order or with a category that wasn't missing, the text starts
  // afresh, as in "2 102 ".
  for (const auto& [what, ticked, missing, order, list] : runs) {
    // The 404 is used up by one request, so the page answers normally in a later run. Only ticked
    // categories may fail, or the answer would wait for another run.
    for (const char name : missing) shop.once(pages + name + ".htm", {.status = 404});
    for (int i = 0; i < 2; ++i)
      get<QTreeWidget>(dialog, u"超级列表框1")
          .topLevelItem(i)
          ->setCheckState(0, contains(ticked, std::to_string(i + 1)) ? Qt::Checked : Qt::Unchecked);
    get<QComboBox>(dialog, u"组合框1").setCurrentIndex(order);
    run(button(dialog, u"按钮3"));
    Text found;
    // A folder line gives its name, any other line the number between "/offer/" and ".html".
    for (const Text& line : lines(from_qstring(get<QPlainTextEdit>(dialog, u"编辑框2").toPlainText())))
      found += subfolder_name(line).value_or(piece(line, "/offer/", ".html")) + " ";
    EXPECT_EQ(found, list) << what;
    // The note counts gaps from earlier runs that this one didn't ask for. That is so only in the
    // second run, where category 1 arrives while 2 is still missing; in "a new gap" the failed
    // category was itself asked for.
    const bool lacks_others = get<QLabel>(dialog, u"标签2").text().contains(QStringLiteral("另有 1 个分类"));
    EXPECT_EQ(lacks_others, what == View("one comes later")) << what;
  }
}

TEST_F(CollectorTest, ACategoryWithoutAUsableNameIsCalledByItsNumber) {
  // Both entries share an address, so that only the name makes the difference. Three dots can't
  // name a folder, and the second row is therefore called 2.
  write_file(folder / "data" / "lb_list.zr",
             "http://shop100.tmall.com/category-1234.htm<!zr!>女装<?zr?>"
             "http://shop100.tmall.com/category-1234.htm<!zr!>...<?zr?>");
  QDialog& dialog = open(u"category_download");
  get<QTreeWidget>(dialog, u"超级列表框1").topLevelItem(1)->setCheckState(0, Qt::Checked);
  get<QSlider>(dialog, u"滑块条1").setValue(1);
  run(button(dialog, u"按钮3"));
  EXPECT_TRUE(get<QPlainTextEdit>(dialog, u"编辑框2")
                  .toPlainText()
                  .startsWith(QStringLiteral("-------->2<--------\nhttp")));
  // The main window goes out of sight with its minimized dialog and must come back when that is
  // closed.
  dialog.showMinimized();
  EXPECT_FALSE(window.isVisible());
  dialog.close();
  EXPECT_TRUE(window.isVisible());
}

TEST_F(CollectorTest, TheProgramWaitsForLinksAndKeepsThem) {
  write_text(folder / "data" / "lb_list.zr", "http://shop100.tmall.com/category-1234.htm<!zr!>女装<?zr?>");
  preferences.store.batch.关闭方式 = "a";
  list().set_list("http://a.com/1\r\n");
  QDialog& dialog = open(u"category_download");
  get<QTreeWidget>(dialog, u"超级列表框1").topLevelItem(0)->setCheckState(0, Qt::Checked);
  get<QSlider>(dialog, u"滑块条1").setValue(1);
  // Clicked directly, because run() would wait for the end and the window has to be closed in the
  // middle of the job.
  button(dialog, u"按钮3").click();
  window.close();
  // The close is put off while links are being gathered, and carried out once they have come.
  EXPECT_TRUE(window.isVisible());
  wait_until([&] { return window.isHidden(); });
  // The file has the earlier link first, then the folder line and its links, with CRLF line ends
  // where list() gives plain ones.
  const Text saved = read_text(folder / "data/url.txt");
  EXPECT_TRUE(saved.starts_with("http://a.com/1\r\n-------->女装<--------\r\nhttp")) << saved;
  EXPECT_TRUE(get<QPlainTextEdit>(dialog, u"编辑框2").toPlainText().isEmpty()) << "they would come again";
}

TEST_F(CollectorTest, AListIsReadFromThePagesThatTheUserChose) {
  QDialog& dialog = open(u"collect_page");
  // The page number in the address presets the start page. Set back to 1 by hand, the field wins
  // over the address, and the first link is one of page 1.
  get<QLineEdit>(dialog, u"编辑框1")
      .setText(QStringLiteral("https://shop100.1688.com/page/offerlist.htm?pageNum=2"));
  EXPECT_EQ(get<QSpinBox>(dialog, u"编辑框3").value(), 2);
  get<QSpinBox>(dialog, u"编辑框3").setValue(1);
  run(button(dialog, u"按钮1"));
  EXPECT_TRUE(get<QPlainTextEdit>(dialog, u"编辑框2")
                  .toPlainText()
                  .startsWith(QStringLiteral("http://detail.1688.com/offer/611.html")));
}

TEST_F(CollectorTest, KeywordsWithoutLinksLeaveTheListAlone) {
  // The search fails, so there is nothing to deliver: no folder line without links may reach the
  // list either.
  shop.answer("mobile.yangkeduo.com/search_result.html", {.status = 404});
  list().set_list("http://a.com/1\r\n");
  QDialog& dialog = open(u"collect_search");
  get<QPlainTextEdit>(dialog, u"编辑框1").setPlainText(QStringLiteral("女包"));
  get<QComboBox>(dialog, u"组合框1").setCurrentText(QStringLiteral("拼多多"));
  run(button(dialog, u"按钮1"));
  button(dialog, u"按钮2").click();
  EXPECT_EQ(list().list(), "http://a.com/1\n");
}

TEST_F(CollectorTest, KeywordsBecomeFolders) {
  QDialog& dialog = open(u"collect_search");
  // Of these four lines one folder remains. The blank line asks for nothing, the last repeats the
  // first, and 包 gets no folder line of its own.
  get<QPlainTextEdit>(dialog, u"编辑框1").setPlainText(QStringLiteral("女包\n\n 包 \n女包"));
  get<QComboBox>(dialog, u"组合框1").setCurrentText(QStringLiteral("拼多多"));
  get<QSlider>(dialog, u"滑块条1").setValue(1);
  run(button(dialog, u"按钮1"));
  button(dialog, u"按钮2").click();
  EXPECT_EQ(list().list(),
            "-------->女包_拼多多_默认_1-1<--------\nhttp://mobile.yangkeduo.com/goods.html?goods_id=62001\n"
            "http://mobile.yangkeduo.com/goods.html?goods_id=62002\n");
}

TEST_F(CollectorTest, AFaultOrClosingEndsTheWaitForALogin) {
  shop.page("shop300.taobao.com/search.htm", "<title>登录</title><form id=login-form></form>");
  QDialog& dialog = open(u"collect_shop");
  get<QLineEdit>(dialog, u"编辑框1").setText(QStringLiteral("shop300.taobao.com"));
  // The exception is thrown in the worker. It has to end up as a text on the label and give the
  // button its caption back, or run() would wait in vain.
  pages.throws = true;
  run(button(dialog, u"按钮1"));
  EXPECT_EQ(get<QLabel>(dialog, u"标签4").text(), QStringLiteral("出错了，结果不完整！"));

  pages.throws = false;
  button(dialog, u"按钮1").click();
  // Closing any earlier could miss the wait for the login. The close must request the stop that
  // ends the loop in WaitingPages::get, and only then can the dialog go away.
  wait_until([&] { return pages.waits.load(); });
  dialog.close();
  wait_until([&] { return window.findChildren<QDialog*>().isEmpty(); });
}

TEST_F(CollectorTest, SettingsThatTheUserWroteByHandStay) {
  const Path file = folder / "config" / "qvmo_set.ini";
  // Writes through a SettingsFile of its own, as an editor beside the running program would.
  const auto write_by_hand = [&](View value) {
    SettingsFile settings(file);
    settings.write("网址设置", "jd.item", value);
    ASSERT_TRUE(settings.save());
  };
  QDialog& check = open(u"check_links");
  // The order matters: the file changes after the dialog was opened, so a program that wrote back
  // the settings it had read before would undo the change. Ticking the box must add its own value
  // and leave the other one alone.
  write_by_hand("a.com");
  get<QAbstractButton>(check, u"选择框1").setChecked(true);
  EXPECT_EQ(SettingsFile(file).read("网址设置", "jd.item"), "a.com");
  EXPECT_EQ(SettingsFile(file).read("网址验证", "有效模式"), "a");

  QDialog& categories = open(u"category_download");
  write_by_hand("b.com");
  button(categories, u"按钮2").click();
  EXPECT_EQ(SettingsFile(file).read("网址设置", "jd.item"), "b.com");
}

TEST_F(CollectorTest, CheckedLinksComeBack) {
  shop.page("a.com/1", "<title>裙</title>");
  shop.page("a.com/2", "<title>裙</title>商品已下架");
  const Text folder_line = "-------->长 裙<--------\n";
  list().set_list(folder_line + "http://a.com/1\nhttp://a.com/2\n");
  QDialog& dialog = open(u"check_links");
  // Takes the main window's links into the dialog. The text pasted next holds one that is already
  // among them.
  button(dialog, u"按钮2").click();
  QMimeData copied;
  copied.setText(QStringLiteral("【商店】http://a.com/1 「裙」\n点击链接直接打开"));
  get<LinkBox>(dialog, u"编辑框1").take(&copied);
  run(button(dialog, u"按钮1"));
  // Only the second link counts as invalid: its page says that the goods are no longer on sale.
  EXPECT_EQ(get<QLabel>(dialog, u"透明标签7").text(), QStringLiteral("无效网址：1 个"));
  button(dialog, u"按钮3").click();
  ASSERT_TRUE(dialog.findChild<QMessageBox*>()) << "the list had them all";
  auto& replaces = get<QAbstractButton>(dialog, u"选择框1");
  EXPECT_TRUE(dialog.findChild<QMessageBox*>()->text().contains(replaces.text()));
  // Without this tick the delivery only adds links, and the main list already had the valid one.
  // With it the list is replaced, so the invalid link disappears while the folder line stays.
  replaces.setChecked(true);
  button(dialog, u"按钮3").click();
  EXPECT_EQ(list().list(), folder_line + "http://a.com/1\n");
  EXPECT_TRUE(get<QLabel>(window, u"标签1").text().contains(QStringLiteral("Ctrl+Z")));
  list().undo();
  EXPECT_EQ(list().list(), folder_line + "http://a.com/1\nhttp://a.com/2\n");

  // A batch that runs keeps its own.
  make_folders(folder / "save");
  write_file(folder / "data" / to_path("历史下图.txt"),
             "2024-3-5 7:4:9 http://item.taobao.com/item.htm?id=8\r\n");
  preferences.store.batch.skips_history = true;
  get<QLineEdit>(window, u"编辑框2").setText(path_to_qstring(folder / "save"));
  // The delay keeps the batch running while the checked links are delivered. The other link stands
  // in the history, so the batch skips it.
  shop.answer("item.taobao.com/item.htm?id=9", {.delay = std::chrono::seconds(1)});
  const Text known = "http://item.taobao.com/item.htm?id=8", link = "http://item.taobao.com/item.htm?id=9";
  list().set_list(known + " 白裙\r\n" + link + " 红裙\r\n");
  button(window, u"按钮2").click();
  EXPECT_FALSE(list().isEnabled());
  const auto tells_of_waiting_links = [&] {
    return get<QLabel>(window, u"标签1").text().contains(QStringLiteral("等下一次下载"));
  };
  EXPECT_FALSE(tells_of_waiting_links());
  // The box for replacing is still ticked, yet a running batch must not lose its links: the
  // checked ones are put behind them and wait for the next download.
  button(dialog, u"按钮3").click();
  EXPECT_TRUE(tells_of_waiting_links());
  const Text added = folder_line + "http://a.com/1\n";
  EXPECT_EQ(list().list(), known + "\n" + link + "\n" + added);
  // Once link 9 has been requested, link 8 has been recognised from the history and has left the
  // list.
  wait_until([&] { return shop.requests_for("item.taobao.com/item.htm?id=9") > 0; });
  EXPECT_EQ(list().list(), link + "\n" + added) << "when the disk has answered";
}

}  // namespace
