#pragma once
// What the program asks of the desktop around it. Tests put a recorder in its place.
#include <functional>
#include <memory>

#include "platform/files.h"

class Desktop {
 public:
  virtual ~Desktop() = default;
  virtual void play_sound() = 0;
  virtual void set_clipboard(View text) = 0;
  virtual Text clipboard() = 0;
  virtual bool open_folder(const Path&) = 0;  // false when it is no folder
  virtual bool open_file(const Path&) = 0;    // in the program that the desktop uses for such files
  virtual bool open_page(View address) = 0;   // only http and https addresses are opened
  // Asks the session manager, so that other programs can save their work. Nobody waits for its answer, since
  // it may ask the user first. `refused` is called when the computer stays on against his wish.
  virtual void power_off(std::function<void()> refused) = 0;
  // The computer doesn't go to sleep of its own accord while this is held. Each piece of work holds its own.
  virtual std::shared_ptr<void> stay_awake() = 0;
};
