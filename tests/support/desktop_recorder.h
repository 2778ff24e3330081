#pragma once
// A desktop and a browser that do nothing but remember what they were asked.
#include "platform/browser/pages.h"
#include "platform/desktop.h"

struct DesktopRecorder : Desktop {
  void play_sound() override { ++sounds; }
  void set_clipboard(View text) override { copied = text; }
  Text clipboard() override { return copied; }
  bool open_folder(const Path&) override { return true; }
  bool open_file(const Path& file) override { return files.push_back(file), true; }
  bool open_page(View address) override { return pages.emplace_back(address), true; }
  void power_off(std::function<void()> refused) override {
    ++power_offs;
    awake_at_power_off = awake;
    if (refuses) refused();
  }
  std::shared_ptr<void> stay_awake() override {
    ++awake;
    return {this, [](DesktopRecorder* desktop) { --desktop->awake; }};
  }
  int sounds = 0, power_offs = 0;
  int awake = 0, awake_at_power_off = 0;  // How many ask the computer to stay awake.
  bool refuses = false;
  Text copied;
  std::vector<Text> pages;
  std::vector<Path> files;
};

struct NoPages : Pages {
  BrowserPage get(const PageRequest&, std::stop_token) override { return {}; }
  void forget() override { ++forgotten; }
  int forgotten = 0;
};
