#include "platform/gui/desktop_proxy.h"

#include <QNetworkProxy>
#include <QSettings>
#include <QStandardPaths>
#include <QUrl>
#include <algorithm>

#include "platform/http.h"

namespace {
// Reads the proxy from KDE's settings, as Qt doesn't: "httpProxy=http://proxy.firm 8080".
QString kde_proxy(const QString& scheme) {
  if (!qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(QStringLiteral("KDE"))) return {};
  const QString file =
      QStandardPaths::locate(QStandardPaths::GenericConfigLocation, QStringLiteral("kioslaverc"));
  QSettings kde(file, QSettings::IniFormat);
  kde.beginGroup(QStringLiteral("Proxy Settings"));
  const bool by_hand = kde.value(QStringLiteral("ProxyType")).toInt() == 1;
  return by_hand ? kde.value(scheme + QStringLiteral("Proxy")).toString().replace(u' ', u':') : QString();
}

QString proxy_for(const QString& scheme) {
  const QUrl anywhere(scheme + QStringLiteral("://www.taobao.com/"));
  const QNetworkProxy proxy =
      QNetworkProxyFactory::systemProxyForQuery(QNetworkProxyQuery(anywhere)).value(0);
  if (proxy.hostName().isEmpty()) return kde_proxy(scheme);
  QUrl address;
  const bool socks = proxy.type() == QNetworkProxy::Socks5Proxy;
  address.setScheme(socks ? QStringLiteral("socks5") : QStringLiteral("http"));
  address.setHost(proxy.hostName());
  address.setPort(proxy.port());
  address.setUserName(proxy.user());
  address.setPassword(proxy.password());
  return address.toString(QUrl::FullyEncoded);
}
}  // namespace

void use_desktop_proxy() {
  if (std::ranges::any_of(proxy_variables, qEnvironmentVariableIsSet)) return;
  for (const char* scheme : {"http", "https"})
    if (const QString proxy = proxy_for(QLatin1String(scheme)); !proxy.isEmpty())
      qputenv((QByteArray(scheme) + "_proxy").constData(), proxy.toLatin1());
}
