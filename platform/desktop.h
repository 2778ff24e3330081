#pragma once
// What the program asks of the desktop around it. Tests use a recorder.
#include "platform/files.h"

class Desktop {
 public:
  virtual ~Desktop() = default;
  virtual void play_sound(const Path& file) = 0;  // an empty path: the built-in sound
  virtual void set_clipboard(View text) = 0;
  virtual Text clipboard() const = 0;
  virtual bool open_folder(const Path&) = 0;  // false when it is no folder
  virtual bool open_file(const Path&) = 0;    // with the program for its kind
  virtual bool open_page(View address) = 0;   // http and https only
  virtual bool power_off() = 0;               // asks the session manager, without force
};
