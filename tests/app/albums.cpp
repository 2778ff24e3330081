// An album window as a seller uses it.
#include <gtest/gtest.h>

#include <QApplication>
#include <QCalendarWidget>
#include <QCheckBox>
#include <QDateEdit>
#include <QDeadlineTimer>
#include <QFileDialog>
#include <QInputDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QTreeWidget>

#include "app/albums/album_tools.h"
#include "app/common/link_box.h"
#include "platform/gui/text.h"
#include "tests/support/album_sites.h"
#include "tests/support/desktop_recorder.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_shop.h"

namespace {

// Gives each test its own folder, shop and recording desktop. The folder comes first because
// preferences and book are built from it. The window isn't owned: a test deletes it, or lets it
// close, while the objects it was built on still exist.
class AlbumWindowTest : public testing::Test {
 protected:
  AlbumWindowTest() : preferences(folder / "config", folder / "data") {
    preferences.options.save_folder = folder / "save";
  }

  // The entry must be one of album_tools(), as nothing else sets window. A window opened earlier
  // has to be gone by then, because its pointer is overwritten.
  void open(const char16_t* entry) {
    for (const AlbumTool& tool : album_tools())
      if (QStringView(tool.entry) == QStringView(entry))
        window = new AlbumWindow(nullptr, {*http, pages, desktop, preferences, folder / "data"}, book,
                                 tool.site, tool.form);
    window->show();
  }
  template <class Control>
  Control& get(const char16_t* name) {
    return *window->findChild<Control*>(QStringView(name).toString());
  }
  void press(const char16_t* name) { get<QPushButton>(name).click(); }
  // Results reach the window through the event loop, so it's run in slices of at most 20 ms until
  // the condition holds or 20 seconds are over. The condition is evaluated once more at the end
  // and must therefore have no side effects.
  static void wait_until(const std::function<bool()>& done) {
    for (QDeadlineTimer limit(20000); !done() && !limit.hasExpired();) QApplication::processEvents({}, 20);
    EXPECT_TRUE(done());
  }
  void wait_for_work() {
    wait_until([&] { return !window->is_working(); });
  }
  std::size_t files() const {
    std::size_t count = 0;
    // Before the first download the folder may not exist. With an error code the iterator is then
    // simply at its end and the count is 0, where the other constructor would throw.
    std::error_code none;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "save", none))
      count += entry.is_regular_file();
    return count;
  }

  TemporaryFolder folder;
  TestShop shop;
  std::unique_ptr<Http> http = make_http();
  NoPages pages;
  DesktopRecorder desktop;
  Preferences preferences;
  FolderBook book{folder / "folders.txt"};
  // Turns null when the window is deleted, also when it deletes itself after closing.
  QPointer<AlbumWindow> window;
};

TEST_F(AlbumWindowTest, TickedAlbumsAreDownloaded) {
  open(u"yupoo_albums");
  get<QLineEdit>(u"编辑框1").setText(QStringLiteral("https://anna.x.yupoo.com/albums"));
  press(u"按钮1");
  // press() returns while the work is still going on, so the states of a running window can be
  // checked before the event loop runs again.
  EXPECT_EQ(get<QPushButton>(u"按钮1").text(), QStringLiteral("停止分析"));
  EXPECT_FALSE(get<QPushButton>(u"按钮2").isEnabled());
  EXPECT_EQ(desktop.awake, 1);
  wait_for_work();
  EXPECT_EQ(desktop.awake, 0);
  auto& list = get<QTreeWidget>(u"超级列表框1");
  ASSERT_EQ(list.topLevelItemCount(), 2);
  EXPECT_EQ(get<QPushButton>(u"按钮1").text(), QStringLiteral("分析相册"));

  press(u"按钮2");
  wait_for_work();
  wait_until([&] { return window->findChild<QMessageBox*>(); });  // nothing is ticked
  list.topLevelItem(1)->setCheckState(0, Qt::Checked);
  press(u"按钮2");
  wait_for_work();
  EXPECT_EQ(list.topLevelItem(0)->text(3), QStringLiteral("未下载"));
  EXPECT_EQ(list.topLevelItem(1)->text(3), QStringLiteral("下载完成！"));
  EXPECT_EQ(files(), 2u);

  auto& all = get<QCheckBox>(u"全选项");
  // toggle() emits toggled but not clicked, so the window has to listen to the former.
  all.toggle();  // as screen readers do
  EXPECT_EQ(list.topLevelItem(0)->checkState(0), Qt::Checked);
  // Unticking one row clears the box for all, and that change must not run back into the rows: the
  // second one stays ticked.
  list.topLevelItem(0)->setCheckState(0, Qt::Unchecked);
  EXPECT_FALSE(all.isChecked());
  EXPECT_EQ(list.topLevelItem(1)->checkState(0), Qt::Checked);
  // The box is ticked again before the list is fetched anew, to show that it follows the fresh,
  // unticked rows.
  all.toggle();
  press(u"按钮1");
  wait_for_work();
  EXPECT_FALSE(all.isChecked());            // none of the new rows is
  static_cast<QDialog&>(*window).reject();  // Escape, with rows that would be lost
  EXPECT_TRUE(window->isVisible());
  // Deleting doesn't ask, unlike the reject() that was just refused.
  delete window;
}

TEST_F(AlbumWindowTest, ThePageThatAnAddressNamesIsListed) {
  open(u"yupoo_albums");
  auto& address = get<QLineEdit>(u"编辑框1");
  // Presses Return in the address field and gives the path of the last request that the shop got.
  const auto asked = [&] {
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(&address, &enter);
    wait_for_work();
    return shop.requests().back().path;
  };
  const Text list = "/albums?tab=gallery&page=";
  window->offer("https://anna.x.yupoo.com/albums?page=2");
  EXPECT_EQ(asked(), list + "2");
  EXPECT_EQ(asked(), list + "2");  // once more, though the address has lost its page
  // insert() over a selection counts as an edit by the user, while setText() wouldn't emit
  // textEdited. A newly typed address starts at page 1 again.
  address.selectAll();
  address.insert(QStringLiteral("anna.x.yupoo.com"));
  EXPECT_EQ(asked(), list + "1");
  delete window;
}

TEST_F(AlbumWindowTest, ADateThatNobodyHasChosenIsTodays) {
  // An empty but valid answer is enough, as only the request is looked at.
  shop.page("www.szwego.com/album/personal/all", R"({"errcode":0,"result":{"items":[]}})");
  open(u"weishang_albums");
  get<LinkBox>(u"编辑框1").set_list("https://www.szwego.com/static/index.html#/shop_detail/A201812");
  auto& end = get<QDateEdit>(u"日期框2");
  const QDate today = QDate::currentDate(), yesterday = today.addDays(-1);
  // Plays a window left open past midnight: the field still shows yesterday. Signals are blocked
  // while the date is set, so the window can't take it for a choice, and they work again before
  // the button is pressed.
  const auto is_asked_after_a_night = [&](const QDate& date) {
    {
      const QSignalBlocker by_nobody(end);
      end.setDate(yesterday);
    }
    press(u"按钮1");
    wait_for_work();
    return contains(shop.requests().back().path, "endDate=" + from_qstring(date.toString(Qt::ISODate)));
  };
  EXPECT_TRUE(is_asked_after_a_night(today));
  // Clicking the day already shown doesn't change the date, so the click itself has to count as
  // the choice. From then on yesterday is kept.
  emit end.calendarWidget()->clicked(today);  // the day that stands there already
  EXPECT_TRUE(is_asked_after_a_night(yesterday));
  delete window;
}

TEST_F(AlbumWindowTest, ASmallCoverHasNoBorders) {
  open(u"ivsky_pictures");
  get<QLineEdit>(u"编辑框1").setText(QStringLiteral("www.ivsky.com/tupian/chengshi_t6/"));
  press(u"按钮1");
  wait_for_work();
  const auto& list = get<QTreeWidget>(u"超级列表框1");
  ASSERT_GT(list.topLevelItemCount(), 0);
  const QImage cover = list.topLevelItem(0)->icon(0).pixmap(list.iconSize()).toImage();
  EXPECT_EQ(cover.size(), list.iconSize());
  // Bars at the sides would give the bottom left corner another colour than the middle of the top
  // edge.
  EXPECT_EQ(cover.pixel(0, cover.height() - 1), cover.pixel(cover.width() / 2, 0));
  delete window;
}

TEST_F(AlbumWindowTest, StoppingAndClosingEndTheWork) {
  // The slow answers keep a request under way while the test stops or closes the window.
  shop.set_latency(std::chrono::milliseconds(300));
  for (const bool closes : {false, true}) {
    open(u"huaban_pictures");
    get<LinkBox>(u"编辑框1").set_list("https://huaban.com/boards/77/\r\n");
    press(u"按钮1");
    wait_until([&] { return !shop.requests().empty(); });
    const std::size_t before = shop.requests().size();
    if (closes) {
      window->close();
      // A closed window goes away by itself once its work has ended, and the test must not delete
      // it then.
      wait_until([&] { return window.isNull(); });
    } else {
      press(u"按钮1");
      EXPECT_EQ(get<QPushButton>(u"按钮1").text(), QStringLiteral("正在停止"));
      wait_for_work();
      EXPECT_EQ(get<QPushButton>(u"按钮1").text(), QStringLiteral("立即下载"));
      delete window;
    }
    // One request may already have been on its way when the stop came, but no second one may
    // follow.
    EXPECT_LE(shop.requests().size(), before + 1);
    EXPECT_EQ(files(), 0u);
  }
  open(u"huaban_pictures");
  EXPECT_EQ(get<LinkBox>(u"编辑框1").list(), "https://huaban.com/boards/77/\n");  // kept
  delete window;
}

TEST_F(AlbumWindowTest, SelectedRowsBecomeATable) {
  open(u"through_train_pictures");
  get<LinkBox>(u"编辑框1").set_list("连衣裙\r\n");
  press(u"按钮1");
  EXPECT_FALSE(get<QPushButton>(u"超级按钮5").isEnabled());
  wait_for_work();
  auto& list = get<QTreeWidget>(u"超级列表框1");
  ASSERT_EQ(list.topLevelItemCount(), 4);
  press(u"超级按钮5");
  wait_until([&] { return window->findChild<QMessageBox*>(); });  // nothing is selected
  EXPECT_FALSE(window->findChild<QFileDialog*>());

  list.topLevelItem(0)->setSelected(true);
  list.topLevelItem(2)->setSelected(true);
  // This button turns the selection round: rows 1 and 3 were selected, so the table holds rows 2
  // and 4.
  press(u"超级按钮4");
  press(u"超级按钮5");
  const Path file = folder / "table.xls";
  // The signal is emitted in place of a user who picks the file, so nothing depends on the
  // dialog's own handling.
  emit window->findChild<QFileDialog*>()->fileSelected(path_to_qstring(file));
  EXPECT_EQ(read_text(file),
            "序号\t商品名称\t价格\t付款人数\t掌柜\r\n"
            "2\t新品 长裙 *包邮*\t120\t7\t裙子铺\r\n"
            "4\t夏季连衣裙 S/M/L\t89.00\t1203\t小店一号");
  EXPECT_EQ(desktop.files, std::vector{file});
  delete window;
}

TEST_F(AlbumWindowTest, PostsOfAForumJoinTheList) {
  open(u"tieba_pictures");
  get<LinkBox>(u"编辑框1").set_list("http://tieba.baidu.com/p/7001");
  press(u"按钮3");
  window->findChild<QInputDialog*>()->accept();  // with the example
  wait_for_work();
  // The link is copied before the box is ticked, so what already lies on the clipboard counts too.
  // Each of these links is the beginning of the one before it: a search for duplicates by mere
  // text would find p/70 inside p/7001 and drop it.
  desktop.set_clipboard("http://tieba.baidu.com/p/70");
  get<QCheckBox>(u"选择框4").click();
  EXPECT_EQ(get<LinkBox>(u"编辑框1").list(),
            "http://tieba.baidu.com/p/7001\nhttp://tieba.baidu.com/p/700\nhttp://tieba.baidu.com/p/70\n");
  delete window;
}

TEST_F(AlbumWindowTest, EveryFormHasWhatItsSiteNeeds) {
  for (const AlbumTool& tool : album_tools()) {
    open(tool.entry);
    const std::string name = QStringView(tool.entry).toString().toStdString();
    // Controls carry their task in dynamic properties, so the form is searched by property and
    // value, whatever the control's type or name.
    const auto has = [&](const char* property, const std::string& value) {
      return std::ranges::any_of(window->findChildren<QWidget*>(), [&](const QWidget* control) {
        return control->property(property).toString().toStdString() == value;
      });
    };
    EXPECT_TRUE(has("work", "download") && has("work", "open_save_folder")) << name;
    EXPECT_EQ(has("work", "list"), tool.site.list != nullptr) << name;
    // What the site reads, as its test pages show; some of it stands in the settings, or a box asks for it.
    const auto tested =
        std::ranges::find(album_sites, &tool.site, [](const auto& site) { return site.second; });
    ASSERT_NE(tested, album_sites.end()) << name;
    std::istringstream options(read_file(shops() / tested->first / "albums.txt").value());
    // The options stand at the head of the file, one "name=value" per line, up to the first empty
    // line.
    for (std::string line; std::getline(options, line) && !line.empty();) {
      const std::string option = line.substr(0, line.find('='));
      // A name with a dot belongs to the settings, and "answer" is what a box asks for, so neither
      // needs a control on the form.
      const bool elsewhere = option == "answer" || option.find('.') != std::string::npos;
      EXPECT_TRUE(elsewhere || has("option", option)) << name << ": " << option;
    }
    delete window;
  }
}

}  // namespace
