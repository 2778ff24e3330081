#include "platform/gui/qt_desktop.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QSoundEffect>
#include <QUrl>
#include <algorithm>

#include "platform/gui/text.h"

static void add_resources() {
  Q_INIT_RESOURCE(gui);
}

namespace {
// A service that can switch the computer off. The desktop's own one lets every program save its work first.
struct SessionManager {
  QDBusConnection (*bus)();
  const char *service, *path, *interface, *method;
  QVariantList arguments{};
};

bool ask(const SessionManager& manager) {
  QDBusMessage call =
      QDBusMessage::createMethodCall(QLatin1String(manager.service), QLatin1String(manager.path),
                                     QLatin1String(manager.interface), QLatin1String(manager.method));
  call.setArguments(manager.arguments);
  constexpr int answer_within = 3000;
  return manager.bus().call(call, QDBus::Block, answer_within).type() == QDBusMessage::ReplyMessage;
}
}  // namespace

QtDesktop::QtDesktop() {
  add_resources();
}
QtDesktop::~QtDesktop() = default;

void QtDesktop::play_sound(const Path& file) {
  sound_ = std::make_unique<QSoundEffect>();
  sound_->setSource(file.empty() ? QUrl(QStringLiteral("qrc:/sounds/done.wav"))
                                 : QUrl::fromLocalFile(path_to_qstring(file)));
  sound_->play();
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

bool QtDesktop::power_off() {
  const SessionManager managers[] = {
      {QDBusConnection::sessionBus, "org.gnome.SessionManager", "/org/gnome/SessionManager",
       "org.gnome.SessionManager", "Shutdown"},
      {QDBusConnection::sessionBus, "org.kde.Shutdown", "/Shutdown", "org.kde.Shutdown", "logoutAndShutdown"},
      {QDBusConnection::sessionBus,
       "org.xfce.SessionManager",
       "/org/xfce/SessionManager",
       "org.xfce.Session.Manager",
       "Shutdown",
       {true}},
      {QDBusConnection::systemBus,
       "org.freedesktop.login1",
       "/org/freedesktop/login1",
       "org.freedesktop.login1.Manager",
       "PowerOff",
       {false}},
  };
  return std::any_of(std::begin(managers), std::end(managers), ask);
}
