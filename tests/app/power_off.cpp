/*
 * Checks requests for power-off and for staying awake on a message bus that the suite starts
 * itself, so that they end at a recorder instead of the desktop's services. Both bus addresses of
 * the process point to that one daemon, and each test gives the recorder the services' names on a
 * second connection. A request is written down as path and member, answered or left waiting, and
 * compared with what was expected. Requests and answers move only while events are processed, so
 * the tests wait with wait_until before they look.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusVirtualObject>
#include <QDeadlineTimer>
#include <QProcess>

#include "platform/gui/qt_desktop.h"
#include "platform/gui/text.h"
#include "tests/support/temporary_folder.h"

namespace {
const QString gnome = QStringLiteral("org.gnome.SessionManager"),
              power_manager = QStringLiteral("org.freedesktop.PowerManagement"),
              system_manager = QStringLiteral("org.freedesktop.login1");

// Plays all services of a bus. Those that are asked answer with an error, unless it is empty.
struct Services : QDBusVirtualObject {
  QString introspect(const QString&) const override { return {}; }
  bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override {
    asked.push_back(call.path() + u'.' + call.member());
    latest = call;
    // A slow service takes the call without an answer, and the caller waits until the test calls
    // answer itself. True tells Qt that the call is handled, so Qt sends no error of its own.
    return is_slow || answer(bus);
  }
  bool answer(const QDBusConnection& bus) const {
    return bus.send(error.isEmpty() ? latest.createReply(granted) : latest.createErrorReply(error, {}));
  }
  QStringList asked;
  QDBusMessage latest;
  QString error;
  // The number that a granted request gets. It is unsigned on the bus too, and must come back as
  // the argument of the call that ends an inhibition.
  QVariantList granted{7u};
  bool is_slow = false;
};

void wait_until(const std::function<bool()>& done) {
  // A timeout is no failure here: after 20 seconds the loop just ends, and the expectations of the
  // caller have to notice.
  for (QDeadlineTimer limit(20000); !done() && !limit.hasExpired();) QApplication::processEvents({}, 20);
  // Another 200 ms, so that a surplus call or refusal still arrives and spoils the exact
  // comparison.
  for (QDeadlineTimer more(200); !more.hasExpired();) QApplication::processEvents({}, 20);
}

// On a bus of its own: this computer stays on. All tests share it, since a program knows only one.
class Power : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // Static, because the daemon's socket lies in this folder and must outlive every test of the
    // suite.
    static const TemporaryFolder folder;
    write_file(folder / "bus.conf",
               "<busconfig><type>session</type><listen>unix:dir=" + folder.path().string() +
                   "</listen><policy context='default'><allow send_destination='*'/><allow eavesdrop='true'/>"
                   "<allow own='*'/></policy></busconfig>");
    daemon = new QProcess;
    daemon->start(QStringLiteral("dbus-daemon"),
                  {QStringLiteral("--nofork"), QStringLiteral("--print-address"),
                   QStringLiteral("--config-file=") + path_to_qstring(folder / "bus.conf")});
    ASSERT_TRUE(daemon->waitForReadyRead());
    const QByteArray address = daemon->readLine().trimmed();
    // Must happen before anything in the process asks for sessionBus() or systemBus(), since Qt
    // opens each once and keeps it.
    for (const char* name : {"DBUS_SESSION_BUS_ADDRESS", "DBUS_SYSTEM_BUS_ADDRESS"}) qputenv(name, address);
  }
  static void TearDownTestSuite() {
    daemon->terminate();
    daemon->waitForFinished();
    delete daemon;
  }
  void SetUp() override {
    bus.registerVirtualObject(QStringLiteral("/"), &services, QDBusConnection::SubPath);
    ASSERT_TRUE(bus.registerService(gnome) && bus.registerService(system_manager));
    // Both shared connections must see this fixture as the owner of the name. If one led to
    // another bus, the fatal failure here would keep the test body from running and asking real
    // services.
    for (const QDBusConnection& known : {QDBusConnection::sessionBus(), QDBusConnection::systemBus()})
      ASSERT_EQ(known.interface()->serviceOwner(system_manager).value(), bus.baseService());
  }
  // Gives the names back with the connection, so that the next test can connect and register
  // again.
  ~Power() override { QDBusConnection::disconnectFromBus(bus.name()); }

  static inline QProcess* daemon = nullptr;
  Services services;
  QDBusConnection bus = QDBusConnection::connectToBus(qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"),
                                                      QStringLiteral("services"));
};

TEST_F(Power, OffAsksAnotherServiceOnlyWhereTheDesktopHasNone) {
  const QString at_gnome = QStringLiteral("/org/gnome/SessionManager.Shutdown"),
                at_system = QStringLiteral("/org/freedesktop/login1.PowerOff");
  const struct {
    const char* error;
    bool has_gnome;
    QStringList asked;
    int refusals;
  } cases[] = {{"", true, {at_gnome}, 0},
               {"org.freedesktop.DBus.Error.NoReply", true, {at_gnome}, 0},  // the user may still think
               {"org.gnome.SessionManager.LockedDown", true, {at_gnome}, 1},
               {"", false, {at_system}, 0},
               {"org.freedesktop.DBus.Error.AccessDenied", false, {at_system}, 1}};
  for (const auto& [error, has_gnome, asked, refusals] : cases) {
    has_gnome ? bus.registerService(gnome) : bus.unregisterService(gnome);
    services.error = QString::fromLatin1(error);
    services.asked.clear();
    int refused = 0;
    // The QtDesktop object lives only for this statement, so a refusal that arrives during the
    // wait has to be reported without it.
    QtDesktop().power_off([&refused] { ++refused; });
    // With no refusal expected, the second condition holds at once, and the extra time in
    // wait_until shows that none follows.
    wait_until([&] { return !services.asked.empty() && refused >= refusals; });
    EXPECT_EQ(services.asked, asked) << error;
    EXPECT_EQ(refused, refusals) << error;
  }
}

TEST_F(Power, StaysOnForEachWorkUntilItsEnd) {
  const QString at_gnome = QStringLiteral("/org/gnome/SessionManager."),
                at_manager = QStringLiteral("/org/freedesktop/PowerManagement/Inhibit.");
  const QString inhibit = QStringLiteral("Inhibit");
  for (const bool has_gnome : {true, false}) {
    if (!has_gnome) bus.unregisterService(gnome), bus.registerService(power_manager);
    const QString place = has_gnome ? at_gnome : at_manager;
    const QString uninhibit = has_gnome ? QStringLiteral("Uninhibit") : QStringLiteral("UnInhibit");
    for (const bool ends_before_the_answer : {false, true}) {
      services.asked.clear();
      services.is_slow = ends_before_the_answer;
      std::shared_ptr<void> awake = QtDesktop().stay_awake();
      wait_until([&] { return !services.asked.empty(); });
      EXPECT_EQ(services.asked, QStringList{place + inhibit});
      awake.reset();
      // Only this answer brings the number 7 that the ending call needs, so that call can't go out
      // before it although the work is already over.
      if (ends_before_the_answer) services.answer(bus);
      wait_until([&] { return services.asked.size() > 1; });
      EXPECT_EQ(services.asked, (QStringList{place + inhibit, place + uninhibit}));
      EXPECT_EQ(services.latest.arguments(), services.granted);
    }
  }
}
}  // namespace
