#pragma once
// The desktop around the program, reached through Qt and D-Bus. Only the window thread may use it.
#include "platform/desktop.h"
#include "platform/gui/copied_texts.h"

class QtDesktop : public Desktop {
 public:
  void play_sound() override;
  void set_clipboard(View text) override;
  Text clipboard() override;
  bool open_folder(const Path&) override;
  bool open_file(const Path&) override;
  bool open_page(View address) override;
  void power_off(std::function<void()> refused) override;
  std::shared_ptr<void> stay_awake() override;

 private:
  CopiedTexts copied_texts_;
};
