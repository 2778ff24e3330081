#include "platform/gui/assistive_tools.h"

#include <QDBusConnection>
#include <QDBusMessage>

// Qt asks only once, at its start, whether anybody wants to read the window.
void welcome_assistive_tools() {
  qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
}

// The service starts when it is first called. Without a session bus, or without the service, nothing happens.
void start_accessibility_service() {
  QDBusConnection::sessionBus().send(
      QDBusMessage::createMethodCall(QStringLiteral("org.a11y.Bus"), QStringLiteral("/org/a11y/bus"),
                                     QStringLiteral("org.a11y.Bus"), QStringLiteral("GetAddress")));
}
