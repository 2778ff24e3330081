#pragma once
// All that one press of a button in an album window needs, and what became of its list. Make a TestShop
// first.
#include "albums/common/album.h"
#include "tests/support/temporary_folder.h"

class AlbumWorld : public AlbumHost, public Pages {
 public:
  AlbumWorld() { wishes.options.save_folder = folder.path() / "save"; }

  Outcome run(const AlbumSite& site, AlbumWork work) {
    order.rows = static_cast<int>(rows.size());
    return run_album_work(site, work, {order, *this, *http, *pages, book, stop.get_token()});
  }

  // Fills the window's list, and ticks all its rows.
  void list(const AlbumSite& site) {
    run(site, AlbumWork::list);
    for (std::size_t i = 0; i < rows.size(); ++i) {
      order.albums.push_back(rows[i].album);
      order.albums[i].row = static_cast<int>(i);
    }
  }

  struct Row {
    Album album;
    std::map<Text, Text> changed;
    bool has_cover;
  };

  TemporaryFolder folder;
  Settings wishes;
  std::shared_ptr<Http> http = make_http();
  Pages* pages = this;
  FolderBook book{folder / "folders.txt"};
  std::stop_source stop;
  AlbumOrder order;
  std::vector<Row> rows;
  std::vector<Text> status_lines, messages, log_lines;
  std::vector<Text> refused_pages;  // Pages for people that the client didn't get.
  std::function<void()> on_counter = [] {};

  Settings settings() override { return wishes; }
  void status(const Text& text) override { status_lines.push_back(text); }
  void counter(const Text&) override { on_counter(); }
  void progress(int) override {}
  void overall(int) override {}
  void add_row(const Album& album, const Bytes& cover) override {
    rows.push_back({album, {}, !cover.empty()});
  }
  void change_row(int row, const Text& column, const Text& text) override {
    rows.at(static_cast<std::size_t>(row)).changed[column] = text;
  }
  void clear_rows() override { rows.clear(); }
  void change_option(const Text& option, const Text& text) override { order.options[option] = text; }
  void log(const Text& line) override { log_lines.push_back(line); }
  void message(const Text& text) override { messages.push_back(text); }
  void open_page(const Text&) override {}
  void show_browser(const Text&) override {}
  void pause(std::chrono::milliseconds, const std::stop_token&) override {}
  // A browser that runs no scripts.
  BrowserPage get(const PageRequest& request, std::stop_token stop) override {
    const PageProfile& profile = request.profile;
    if (profile.is_for_people && !profile.scrolls) refused_pages.push_back(request.address);
    const Answer answer = http->send({.url = request.address}, stop);
    if (!answer.ok()) return {.end = BrowserPage::End::unreachable};
    const Text page = page_bytes_to_text(answer.body, answer.type);
    const bool is_ready = !request.profile.ready || request.profile.ready(page);
    if (!is_ready || is_login_address(answer.url)) return {.end = BrowserPage::End::closed};
    return {BrowserPage::End::ready, page, answer.url, answer.status, true};
  }
  void forget() override {}
};
