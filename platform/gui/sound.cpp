#include "platform/gui/sound.h"

#include <unistd.h>

#include <QCoreApplication>
#include <QProcess>
#include <QSoundEffect>
#include <QUrl>

static void add_resources() {
  Q_INIT_RESOURCE(gui);
}

void start_sound() {
  QProcess player;
  player.setProgram(QCoreApplication::applicationFilePath());
  player.setArguments({QString::fromLatin1(sound_argument)});
  player.setStandardOutputFile(QProcess::nullDevice());  // else the sound holds its terminal
  player.setStandardErrorFile(QProcess::nullDevice());
  player.startDetached();
}

int play_sound(int argc, char** argv) {
  ::close_range(3, ~0U, 0);  // what the browser's engine held open in the program that started this one
  constexpr unsigned longest = 10;
  ::alarm(longest);  // ends the program even while it waits for the sound server
  const QCoreApplication application(argc, argv);
  add_resources();
  QSoundEffect sound;
  QObject::connect(&sound, &QSoundEffect::playingChanged, &application, [&sound] {
    if (!sound.isPlaying()) QCoreApplication::quit();
  });
  sound.setSource(QUrl(QStringLiteral("qrc:/sounds/done.wav")));
  sound.play();
  return QCoreApplication::exec();
}
