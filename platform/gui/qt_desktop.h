#pragma once
// The desktop around the program, reached through Qt and D-Bus. Only the window thread may use it.
#include <memory>

#include "platform/desktop.h"

class QSoundEffect;

class QtDesktop : public Desktop {
 public:
  QtDesktop();
  ~QtDesktop() override;
  void play_sound(const Path& file) override;
  void set_clipboard(View text) override;
  Text clipboard() const override;
  bool open_folder(const Path&) override;
  bool open_file(const Path&) override;
  bool open_page(View address) override;
  bool power_off() override;

 private:
  std::unique_ptr<QSoundEffect> sound_;
};
