/*
 * Lets a test run the link collector and look at what came out. One object is both the host that
 * receives links and messages and the source of browser pages, so run() hands it out twice and the
 * world must outlive the run. Pauses are added up instead of waited for.
 */
#pragma once
// A window that gathers links, without a window. Make a TestShop first.
#include "collect/engine.h"
#include "tests/support/plain_browser.h"
#include "tests/support/test_shop.h"

class LinkWorld : public CrawlHost, public Pages {
 public:
  CrawlRun run() { return {*this, *http, *this, stop.get_token()}; }

  void found(const std::vector<Text>& lines) override {
    for (const Text& line : lines) list += line + "\r\n";
    // Called after the lines are in the list, so a test that steps in here sees them.
    on_found();
  }
  std::chrono::milliseconds page_pause() const override { return std::chrono::milliseconds(1000); }
  Settings settings() override { return {}; }
  void status(const Text& text) override { last_status = text; }
  void counter(const Text& text) override { last_counter = text; }
  void progress(int) override {}
  void pause(std::chrono::milliseconds time, const std::stop_token&) override { paused += time; }
  BrowserPage get(const PageRequest& request, std::stop_token) override {
    // Noted before user is called, so the address is listed whatever user answers.
    if (request.profile.is_for_people) refused_pages.push_back(request.address);
    return user(request);
  }
  void forget() override {}

  std::shared_ptr<Http> http = make_http();
  std::stop_source stop;
  Text list, last_status, last_counter;
  std::vector<Text> refused_pages;  // Pages for people that the client didn't get.
  std::chrono::milliseconds paused{};
  std::function<void()> on_found = [] {};
  std::function<BrowserPage(const PageRequest&)> user = [this](const PageRequest& request) {
    return plain_page(*http, request, stop.get_token());
  };
};
