#pragma once
// Hears of every text that is copied in another program. Under Wayland, some desktops tell a program only
// what is copied while one of its own windows is in front.
#include <QProcess>
#include <optional>

#include "platform/text_codec.h"

class CopiedTexts {
 public:
  ~CopiedTexts();
  void listen();  // From now on QClipboard::dataChanged tells of each text.
  // The text of which it tells right now.
  const std::optional<Text>& latest() const { return latest_; }

 private:
  void read();

  QProcess helper_;
  QByteArray heard_;
  std::optional<Text> latest_;
};
