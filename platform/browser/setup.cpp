/*
 * Hands the browser's engine its switches through an environment variable that Qt WebEngine reads
 * as it starts, so prepare_browser must run before that, and builds a user agent from the versions
 * in use.
 */
#include "platform/browser/setup.h"

#include <QtWebEngineCore/qtwebenginecoreglobal.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <QCryptographicHash>
#include <QSslCertificate>
#include <QSslKey>

#include "platform/test_hosts.h"

namespace {

QByteArray test_switches(const TestHosts& hosts) {
  QByteArray authorities;
  for (const QSslCertificate& authority : QSslCertificate::fromPath(QString::fromStdString(hosts.ca_file))) {
    if (!authorities.isEmpty()) authorities += ',';
    // The switch matches hashes of public keys, so a certificate renewed with the same key still
    // fits.
    authorities +=
        QCryptographicHash::hash(authority.publicKey().toDer(), QCryptographicHash::Sha256).toBase64();
  }
  // With an http_port of 8080, requests to port 80 of any host go to local port 8080.
  return " --host-resolver-rules=\"MAP *:80 127.0.0.1:" + QByteArray::fromStdString(hosts.http_port) +
         ",MAP *:443 127.0.0.1:" + QByteArray::fromStdString(hosts.https_port) +
         "\" --ignore-certificate-errors-spki-list=" + authorities;
}

}  // namespace

void prepare_browser() {
  // Switches already set are kept, and each addition starts with a space to stay apart.
  QByteArray switches = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS");
  switches += " --disable-shared-workers";          // no fence sees where their connections lead
  if (geteuid() == 0) switches += " --no-sandbox";  // root can't start the engine otherwise
  if (const auto hosts = test_hosts()) switches += test_switches(*hosts);
  qputenv("QTWEBENGINE_CHROMIUM_FLAGS", switches);
}

Text browser_name() {
  // Zeroed, so that machine is empty if uname fails.
  utsname system{};
  ::uname(&system);
  return "Mozilla/5.0 (X11; Linux " + Text(system.machine) +
         ") AppleWebKit/537.36 (KHTML, like Gecko) QtWebEngine/" + qWebEngineVersion() + " Chrome/" +
         qWebEngineChromiumVersion() + " Safari/537.36";
}
