/*
 * Plays both the host and the browser for a worker, and holds the settings, book, tables, batch
 * state and client that a run takes. A test makes one, changes the public fields it cares about,
 * calls run, then looks at the outcome, the status lines and the files below the save folder.
 * Settings and batch stay between runs, so several runs act as one batch until a test swaps the
 * fields.
 */
#pragma once
// All that one run of an item needs, with everything ticked and nothing filtered. Make a TestShop first.
#include <functional>
#include <set>

#include "sites/routes.h"
#include "tests/support/temporary_folder.h"

class ItemWorld : public VisitHost, public Pages {
 public:
  ItemWorld() {
    wishes.options = {.review_pictures = true,
                      .other_pictures = true,
                      .videos = true,
                      .save_folder = folder.path() / "save"};
    wishes.store.naming.文件夹标题 = "商品标题";
    wishes.store.records = {.title_and_link = true,
                            .main_pictures = true,
                            .colours = true,
                            .descriptions = true,
                            .tables = true,
                            .local_page = true,
                            .remote_page = true};
    batch.position_number = 1;
    make_folders(wishes.options.save_folder);
  }

  Outcome run(const Worker& worker, View link) {
    batch.current_link = link;
    // http and pages must not be null here, and book and tables must hold a value.
    return worker({{*this, *http, *pages, stop.get_token(), sites}, *book, *tables, batch});
  }

  // Every file below the save folder.
  std::set<std::string> files() const {
    std::set<std::string> found;
    const Path save = wishes.options.save_folder;
    // The iterator throws when the folder is missing, so the constructor makes it.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(save))
      if (!entry.is_directory()) found.insert(std::filesystem::relative(entry, save));
    return found;
  }

  // Stands before book, whose path needs it. Members go in reverse order, so the book is closed
  // before its folder is removed.
  TemporaryFolder folder;
  Settings wishes;
  BatchRunState batch;
  std::shared_ptr<Http> http = make_http();
  Pages* pages = this;  // gives up at once
  std::optional<FolderBook> book{std::in_place, folder / "folders.txt"};
  std::optional<BatchTables> tables{std::in_place};
  std::stop_source stop;
  std::shared_ptr<KnownSites> sites = std::make_shared<KnownSites>();  // A new one begins a new batch.
  std::vector<Text> status_lines;
  std::function<void(const Text&)> on_counter = [](const Text&) {};

  Settings settings() override { return wishes; }
  void status(const Text& text) override { status_lines.push_back(text); }
  void counter(const Text& text) override { on_counter(text); }
  void progress(int) override {}
  void pause(std::chrono::milliseconds, const std::stop_token&) override {}  // tests have no time to lose
  BrowserPage get(const PageRequest&, std::stop_token) override { return {}; }
  void forget() override {}
};
