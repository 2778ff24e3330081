#pragma once
// What the windows work with.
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
  std::function<void(View address)> show_browser = [](View) {};  // the built-in one; "": where it was
};
