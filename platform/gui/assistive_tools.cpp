#include "platform/gui/assistive_tools.h"

#include <QDBusConnection>
#include <QDBusMessage>

// Qt asks only at its start whether a program wants to read the window, so this makes it always ready for
// one.
void welcome_assistive_tools() {
  qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
}

// The desktop starts the service when somebody calls it first. Without a session bus, or without the service,
// nothing happens.
void start_accessibility_service() {
  QDBusConnection::sessionBus().send(
      QDBusMessage::createMethodCall(QStringLiteral("org.a11y.Bus"), QStringLiteral("/org/a11y/bus"),
                                     QStringLiteral("org.a11y.Bus"), QStringLiteral("GetAddress")));
}
