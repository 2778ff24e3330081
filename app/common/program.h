#pragma once
// The parts of the program that all windows work with.
#include <functional>

#include "app/common/preferences.h"
#include "platform/browser/pages.h"
#include "platform/desktop.h"
#include "platform/http.h"

struct Program {
  Http& http;
  Pages& pages;
  Desktop& desktop;
  Preferences& preferences;
  Path data_folder;
  // Shows an address in the built-in browser; "": the page where the browser was.
  std::function<void(View address)> show_browser = [](View) {};
};
