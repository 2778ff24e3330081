#include "platform/gui/copied_texts.h"

#include <sys/prctl.h>

#include <QClipboard>
#include <QGuiApplication>
#include <csignal>

// Where the desktop needs no helper or allows none, it ends at once.
void CopiedTexts::listen() {
  if (!helper_.program().isEmpty() || qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")) return;
  QObject::connect(&helper_, &QProcess::readyReadStandardOutput, &helper_, [this] { read(); });
  helper_.setStandardErrorFile(QProcess::nullDevice());
  helper_.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
  helper_.start(QStringLiteral("wl-paste"),
                {QStringLiteral("--no-newline"), QStringLiteral("--type"), QStringLiteral("text"),
                 QStringLiteral("--watch"), QStringLiteral("sh"), QStringLiteral("-c"),
                 QStringLiteral("cat; printf '\\0'")});
}

CopiedTexts::~CopiedTexts() {
  helper_.kill();
  helper_.waitForFinished();
}

void CopiedTexts::read() {
  heard_ += helper_.readAllStandardOutput();
  for (auto end = heard_.indexOf('\0'); end >= 0; end = heard_.indexOf('\0')) {
    latest_ = Text(heard_.constData(), static_cast<std::size_t>(end));
    heard_.remove(0, end + 1);
    emit QGuiApplication::clipboard()->dataChanged();
    latest_.reset();
  }
}
