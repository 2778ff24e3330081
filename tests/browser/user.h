#pragma once
#include <gtest/gtest.h>

#include <QWebEnginePage>
#include <future>

#include "platform/browser/page_service.h"
#include "tests/browser/shop.h"

// Works on another thread, before a user who clicks once on what a page has with `autofocus`. Returns whether
// he was asked for something.
inline bool work_before_user(PageService& browser, const std::function<void()>& work) {
  const QString click = QStringLiteral(
      "if (!window.clicked) (window.clicked = document.querySelector('[autofocus]'))?.click()");
  auto done = std::async(std::launch::async, work);
  bool asked = false;
  EXPECT_TRUE(wait_until([&] {
    if (PageWindow* window = window_on_screen()) {
      asked = true;
      window->page().runJavaScript(click);
    }
    return done.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  }));
  browser.close();  // whoever still waits gets an answer
  done.get();
  return asked;
}
