// The built program itself, from its start to its end.
#include <linux/input.h>

#include <QDeadlineTimer>
#include <QLocalServer>
#include <QProcess>

#include "tests/support/whole_item.h"

namespace {
// What a keyboard sends when they are pressed together.
QByteArray press(const std::vector<int>& keys) {
  QByteArray sent;
  const auto send = [&](int key, int down) {
    const input_event event{.time = {}, .type = EV_KEY, .code = static_cast<__u16>(key), .value = down};
    sent.append(reinterpret_cast<const char*>(&event), sizeof event);
  };
  // All keys go down before the first goes up, so they are held together: Ctrl and Enter give Ctrl
  // down, Enter down, Ctrl up, Enter up.
  for (const int key : keys) send(key, 1);
  for (const int key : keys) send(key, 0);
  return sent;
}

TEST(Program, SavesAnItemBehindALoginAndEndsInOrder) {
  TestShop shop("yhd");
  // The first address only sets a cookie by script and moves on to /123.html. A later request that
  // carries user=7 therefore proves that the script ran and that its cookie was passed on.
  shop.page("item.yhd.com/123.html?tp=1.1",
            "<script>document.cookie = 'user=7; path=/'; location = '/123.html'</script>");
  ItemWorld world;
  const Path list = world.folder / ".local/share/kolvane/url.txt", finished = list.string() + ".finished";
  const Path stored = world.folder / ".config/kolvane/qvmo_set.ini";
  expect_whole_item(shops() / "yhd/expected.txt", shop, world, [&](const Worker&, const Text& link) {
    // The list and the settings have to be on disk before the program starts, as it gets nothing
    // else from the test but its environment and the keys.
    write_file(list, link + "\r\n");
    world.wishes.options.remove_finished_links = true;
    world.wishes.store.batch.no_dated_folder = true;
    SettingsFile settings(stored);
    store_options(world.wishes.options, settings);
    store_settings(world.wishes.store, settings);
    EXPECT_TRUE(settings.save());

    QLocalServer sound_server;  // It answers nobody.
    EXPECT_TRUE(sound_server.listen(QString::fromStdString(world.folder / "sound")));

    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    // This replaces the whole environment, so the home folder, display and sound server of whoever
    // runs the test stay out of it.
    program.setEnvironment({QStringLiteral("HOME=") + QString::fromStdString(world.folder.path()),
                            QStringLiteral("KOLVANE_TEST_SHOP=") + QString::fromStdString(shop.environment()),
                            QStringLiteral("PULSE_SERVER=unix:") + sound_server.fullServerName(),
                            QStringLiteral("QT_QPA_PLATFORM=offscreen"),
                            // for a build with sanitizers: the browser's library isn't clean
                            QStringLiteral("ASAN_OPTIONS=new_delete_type_mismatch=0:detect_leaks=0"),
                            QStringLiteral("QT_QPA_GENERIC_PLUGINS=evdevkeyboard:/dev/stdin")});
    program.start(QStringLiteral(KOLVANE_PROGRAM));
    // The keys travel through standard input, which the keyboard plugin named above reads like a
    // device.
    program.write(press({KEY_LEFTCTRL, KEY_ENTER}));
    // Waits up to a minute for the list of finished links. The 10 ms wait is also the pause
    // between two looks, and ends the loop early if the program is gone.
    for (QDeadlineTimer limit(60000); !std::filesystem::exists(finished) && !limit.hasExpired();)
      if (program.waitForFinished(10)) break;
    // The connection stays without an answer, so the program has to end while its sound is still
    // pending.
    EXPECT_TRUE(sound_server.waitForNewConnection(20000));
    program.terminate();
    EXPECT_TRUE(program.waitForFinished(20000)) << "Qt waits half a minute for a sound server";
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    return Outcome{.page_found = read_file(list) == ""};  // a finished link leaves the list
  });
  const std::vector<SeenRequest> requests = shop.requests();
  const auto description = std::ranges::find_if(
      requests, [](const SeenRequest& request) { return contains(request.path, "ajaxGetDesc"); });
  ASSERT_NE(description, requests.end());
  EXPECT_EQ(description->header("Cookie"), "user=7") << "the program doesn't know its browser's login";
  EXPECT_NE(SettingsFile(stored).read("Kolvane窗口", "宽度"), "");  // stored at the end only
}
}  // namespace
