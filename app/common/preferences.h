#pragma once
// The settings that are in force, and the files that keep them.
#include <functional>

#include "toolkit/settings.h"

struct Preferences {
  Preferences(const Path& config_folder, const Path& data_folder);
  Settings snapshot() const { return {options, store, read_watermark_settings(file), services}; }
  // An address or key of the section "网址设置"; "" when it is not set.
  Text service(View name) const { return ::service(services, name); }
  bool save();
  // What the user wrote into the files while the program ran. Called before they are written and when a
  // window opens.
  void take_edits();

  SettingsFile file;
  Path exclude_words_file;
  Options options;
  Path absent_folder;  // the save folder, when its disk isn't there now; kept until the user picks another
  SettingsStore store;
  std::map<Text, Text> services;
  std::function<void()> edited = [] {};  // shows what came with the edits

 private:
  void write_down();
  Bytes saved_words_;
};
