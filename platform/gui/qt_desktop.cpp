#include "platform/gui/qt_desktop.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QUrl>
#include <limits>
#include <span>

#include "platform/gui/sound.h"
#include "platform/gui/text.h"

namespace {
// What the program asks of a service around it.
struct Wish {
  QDBusConnection (*bus)();
  const char *service, *path, *interface, *method;
  QVariantList arguments{};
  const char* end = nullptr;  // The method that takes the wish back; the answer tells which one is meant.
};

// Those that can switch the computer off. The desktop's own one lets every program save its work first.
const Wish power_off_wishes[] = {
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

constexpr uint no_window = 0, no_sleep = 4;  // The screen may still go dark, and the user may log out.
const QString program = QStringLiteral("Kolvane"), reason = QStringLiteral("正在下载");
const Wish awake_wishes[] = {
    {QDBusConnection::sessionBus,
     "org.gnome.SessionManager",
     "/org/gnome/SessionManager",
     "org.gnome.SessionManager",
     "Inhibit",
     {program, no_window, reason, no_sleep},
     "Uninhibit"},
    {QDBusConnection::sessionBus,
     "org.freedesktop.PowerManagement",
     "/org/freedesktop/PowerManagement/Inhibit",
     "org.freedesktop.PowerManagement.Inhibit",
     "Inhibit",
     {program, reason},
     "UnInhibit"},
};

QDBusMessage call(const Wish& wish, const char* method, const QVariantList& arguments) {
  QDBusMessage call = QDBusMessage::createMethodCall(QLatin1String(wish.service), QLatin1String(wish.path),
                                                     QLatin1String(wish.interface), QLatin1String(method));
  call.setArguments(arguments);
  return call;
}

// The next one is asked only where the first isn't there: the user may have said no to it, or may still
// think.
void ask(std::span<const Wish> wishes, const std::function<void(const Wish&, const QDBusMessage&)>& answered,
         const std::function<void()>& nobody_there) {
  if (wishes.empty()) return nobody_there();
  const Wish& wish = wishes.front();
  const auto ask_next = [=] { ask(wishes.subspan(1), answered, nobody_there); };
  if (!wish.bus().isConnected()) return ask_next();
  constexpr int any_time = std::numeric_limits<int>::max();
  auto* answer = new QDBusPendingCallWatcher(
      wish.bus().asyncCall(call(wish, wish.method, wish.arguments), any_time), qApp);
  QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [=, &wish] {
    answer->deleteLater();
    answer->error().type() == QDBusError::ServiceUnknown ? ask_next() : answered(wish, answer->reply());
  });
}
}  // namespace

void QtDesktop::play_sound() {
  start_sound();
}

void QtDesktop::set_clipboard(View text) {
  QGuiApplication::clipboard()->setText(to_qstring(text));
}

// Who asks for a copied text once wants to hear of the next ones, too.
Text QtDesktop::clipboard() {
  copied_texts_.listen();
  if (const auto& text = copied_texts_.latest()) return *text;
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
  const auto answered = [refused](const Wish&, const QDBusMessage& answer) {
    const auto error = QDBusError(answer).type();
    if (error != QDBusError::NoError && error != QDBusError::NoReply) refused();
  };
  ask(power_off_wishes, answered, refused);
}

std::shared_ptr<void> QtDesktop::stay_awake() {
  // The question holds it, too, until it is answered: so a wish that is granted after the work has ended is
  // taken back at once.
  struct Awake {
    ~Awake() {
      if (end.type() == QDBusMessage::MethodCallMessage) QDBusConnection::sessionBus().send(end);
    }
    QDBusMessage end;
  };
  const auto awake = std::make_shared<Awake>();
  const auto answered = [awake](const Wish& wish, const QDBusMessage& answer) {
    if (answer.type() == QDBusMessage::ReplyMessage) awake->end = call(wish, wish.end, answer.arguments());
  };
  ask(awake_wishes, answered, [] {});
  return awake;
}
