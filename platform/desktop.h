#pragma once
// What the program asks of the desktop around it. Tests put a recorder in its place.
#include "platform/files.h"

class Desktop {
 public:
  virtual ~Desktop() = default;
  virtual void play_sound(const Path& file) = 0;  // an empty path means the built-in sound
  virtual void set_clipboard(View text) = 0;
  virtual Text clipboard() const = 0;
  virtual bool open_folder(const Path&) = 0;  // false when it is no folder
  virtual bool open_file(const Path&) = 0;    // in the program that the desktop uses for such files
  virtual bool open_page(View address) = 0;   // only http and https addresses are opened
  virtual bool power_off() = 0;  // asks the session manager, so other programs can save their work
};
