#pragma once
// The settings as they are in force, and the files that keep them.
#include <functional>

#include "toolkit/settings.h"

struct Preferences {
  Preferences(const Path& config_folder, const Path& data_folder);
  Settings snapshot() const { return {options, store, read_watermark_settings(file), services}; }
  // An address or key of the section "网址设置"; "" when it is not set.
  Text service(View name) const { return ::service(services, name); }
  bool save();
  // Takes over what the user wrote into the files while the program ran. Called before the files are written,
  // and when a window opens.
  void take_edits();

  SettingsFile file;
  Path exclude_words_file;
  Options options;
  // The save folder when its disk isn't there now. It is kept until the user picks another one.
  Path absent_folder;
  SettingsStore store;
  std::map<Text, Text> services;
  std::function<void()> edited = [] {};  // Called when edits were taken over, to show them.

 private:
  void write_down();
  Text saved_words_;
};
