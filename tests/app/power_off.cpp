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
              system_manager = QStringLiteral("org.freedesktop.login1");

// Plays all services of a bus. Those that are asked answer with an error, unless it is empty.
struct Services : QDBusVirtualObject {
  QString introspect(const QString&) const override { return {}; }
  bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override {
    asked.push_back(call.path() + u'.' + call.member());
    return bus.send(error.isEmpty() ? call.createReply() : call.createErrorReply(error, {}));
  }
  QStringList asked;
  QString error;
};

// On a bus of its own: this computer stays on.
TEST(PowerOff, AsksAnotherServiceOnlyWhereTheDesktopHasNone) {
  const TemporaryFolder folder;
  write_file(folder / "bus.conf",
             "<busconfig><type>session</type><listen>unix:dir=" + folder.path().string() +
                 "</listen><policy context='default'><allow send_destination='*'/><allow eavesdrop='true'/>"
                 "<allow own='*'/></policy></busconfig>");
  QProcess daemon;
  daemon.start(QStringLiteral("dbus-daemon"),
               {QStringLiteral("--nofork"), QStringLiteral("--print-address"),
                QStringLiteral("--config-file=") + path_to_qstring(folder / "bus.conf")});
  ASSERT_TRUE(daemon.waitForReadyRead());
  const QByteArray address = daemon.readLine().trimmed();
  for (const char* name : {"DBUS_SESSION_BUS_ADDRESS", "DBUS_SYSTEM_BUS_ADDRESS"}) qputenv(name, address);

  Services services;
  QDBusConnection bus =
      QDBusConnection::connectToBus(QString::fromLatin1(address), QStringLiteral("services"));
  bus.registerVirtualObject(QStringLiteral("/"), &services, QDBusConnection::SubPath);
  ASSERT_TRUE(bus.registerService(gnome) && bus.registerService(system_manager));
  for (const QDBusConnection& known : {QDBusConnection::sessionBus(), QDBusConnection::systemBus()})
    ASSERT_EQ(known.interface()->serviceOwner(system_manager).value(), bus.baseService());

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
    if (!has_gnome) bus.unregisterService(gnome);
    services.error = QString::fromLatin1(error);
    services.asked.clear();
    int refused = 0;
    QtDesktop().power_off([&refused] { ++refused; });
    for (QDeadlineTimer limit(20000); (services.asked.empty() || refused < refusals) && !limit.hasExpired();)
      QApplication::processEvents({}, 20);
    for (QDeadlineTimer more(200); !more.hasExpired();) QApplication::processEvents({}, 20);
    EXPECT_EQ(services.asked, asked) << error;
    EXPECT_EQ(refused, refusals) << error;
  }
  QDBusConnection::disconnectFromBus(bus.name());
  daemon.terminate();
  daemon.waitForFinished();
}
}  // namespace
