#include "platform/gui/qt_desktop.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QUrl>
#include <span>

#include "platform/gui/sound.h"
#include "platform/gui/text.h"

namespace {
// A service that can switch the computer off. The desktop's own one lets every program save its work first.
struct SessionManager {
  QDBusConnection (*bus)();
  const char *service, *path, *interface, *method;
  QVariantList arguments{};
};

const SessionManager session_managers[] = {
    {QDBusConnection::sessionBus, "org.gnome.SessionManager", "/org/gnome/SessionManager",
     "org.gnome.SessionManager", "Shutdown"},
    {QDBusConnection::sessionBus,
     "org.xfce.SessionManager",
     "/org/xfce/SessionManager",
     "org.xfce.Session.Manager",
     "Shutdown",
     {true}},
    // Where KDE is installed, this one is there on every desktop.
    {QDBusConnection::sessionBus, "org.kde.Shutdown", "/Shutdown", "org.kde.Shutdown", "logoutAndShutdown"},
    {QDBusConnection::systemBus,
     "org.freedesktop.login1",
     "/org/freedesktop/login1",
     "org.freedesktop.login1.Manager",
     "PowerOff",
     {false}},
};

// The next one is asked only where the first isn't there: the user may have said no to it, or may still
// think.
void ask(std::span<const SessionManager> managers, const std::function<void()>& refused) {
  if (managers.empty()) return refused();
  const SessionManager& manager = managers.front();
  const auto ask_next = [=] { ask(managers.subspan(1), refused); };
  if (!manager.bus().isConnected()) return ask_next();
  QDBusMessage call =
      QDBusMessage::createMethodCall(QLatin1String(manager.service), QLatin1String(manager.path),
                                     QLatin1String(manager.interface), QLatin1String(manager.method));
  call.setArguments(manager.arguments);
  auto* answer = new QDBusPendingCallWatcher(manager.bus().asyncCall(call), qApp);
  QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [=] {
    answer->deleteLater();
    const auto error = answer->error().type();
    if (error == QDBusError::ServiceUnknown) return ask_next();
    if (error != QDBusError::NoError && error != QDBusError::NoReply) refused();
  });
}
}  // namespace

void QtDesktop::play_sound() {
  start_sound();
}

void QtDesktop::set_clipboard(View text) {
  QGuiApplication::clipboard()->setText(to_qstring(text));
}

Text QtDesktop::clipboard() const {
  return from_qstring(QGuiApplication::clipboard()->text());
}

bool QtDesktop::open_folder(const Path& folder) {
  std::error_code ignored;
  return std::filesystem::is_directory(folder, ignored) &&
         QDesktopServices::openUrl(QUrl::fromLocalFile(path_to_qstring(folder)));
}

bool QtDesktop::open_file(const Path& file) {
  return QDesktopServices::openUrl(QUrl::fromLocalFile(path_to_qstring(file)));
}

bool QtDesktop::open_page(View address) {
  const QUrl url(to_qstring(address));
  const bool page = url.scheme() == QStringLiteral("http") || url.scheme() == QStringLiteral("https");
  return page && !url.host().isEmpty() && QDesktopServices::openUrl(url);
}

void QtDesktop::power_off(std::function<void()> refused) {
  ask(session_managers, refused);
}
