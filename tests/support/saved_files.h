#pragma once
// What a run has saved, and where each file came from.
#include <gtest/gtest.h>

#include <map>
#include <regex>
#include <set>
#include <span>

#include "tests/support/test_shop.h"
#include "toolkit/clock.h"
#include "toolkit/encoding.h"
#include "toolkit/text.h"

// What each address answers, to tell where a saved file came from. Of several addresses with one answer the
// last one counts: the browser may have shown the picture before.
inline std::map<Bytes, std::string> sources(std::span<const SeenRequest> requests, Http& http) {
  std::map<Bytes, std::string> found;
  for (const SeenRequest& request : requests) {
    const Text address = (request.secure ? "https://" : "http://") + request.host + request.path;
    found.insert_or_assign(http.send({.url = address}, {}).body, address);
  }
  return found;
}

// Times stand in names where a shop tells no id, and at the end of the names of review pictures.
inline std::string without_times(std::string path, const std::set<std::string>& times) {
  for (const std::string& time : times)
    for (auto at = path.find(time); at != std::string::npos; at = path.find(time))
      path.replace(at, time.size(), "TIME");
  return std::regex_replace(path, std::regex("(/（.*_\\d+_\\d+_\\d+)\\d{5}([._])"), "$1TIME$2");
}

// Those that a page names without a host lie beside it.
inline void expect_local_pictures(const Path& page) {
  for (const Text& address : entries(read_text(page), " src=\""))
    EXPECT_TRUE(contains(address, "//") ||
                std::filesystem::exists(page.parent_path() / to_path(url_decode(address))))
        << address;
}

struct SavedFiles {
  std::multiset<std::string> lines{};       // as the lists have them; of a folder only when it is empty
  std::map<std::string, Bytes> contents{};  // by path
};

inline SavedFiles saved_files(const Path& save, const std::map<Bytes, std::string>& sources,
                              const std::set<std::string>& times) {
  SavedFiles saved;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(save)) {
    const std::string path = without_times(std::filesystem::relative(entry.path(), save), times);
    if (entry.is_directory()) {
      if (std::filesystem::is_empty(entry)) saved.lines.insert(path + "/");
      continue;
    }
    const Bytes bytes = read_file(entry.path()).value();
    const auto source = sources.find(bytes);
    saved.lines.insert(source == sources.end() ? path : path + " <- " + source->second);
    saved.contents[path] = bytes;
    if (path.ends_with("/详情.html")) expect_local_pictures(entry.path());
  }
  return saved;
}

// `expected`: each file a line; "path ~ text" also asks for a text in one.
inline void expect_saved(std::istream& expected, const SavedFiles& saved) {
  std::multiset<std::string> wanted;
  for (std::string line; std::getline(expected, line);) {
    const auto mark = line.find(" ~ ");
    if (mark == std::string::npos) {
      wanted.insert(line);
    } else {
      const auto file = saved.contents.find(line.substr(0, mark));
      const std::string text = file == saved.contents.end() ? "" : text_from_file(file->second);
      EXPECT_NE(text.find(line.substr(mark + 3)), std::string::npos) << line << "\nin " << text;
    }
  }
  std::string found;
  for (const std::string& line : saved.lines) found += line + "\n";
  EXPECT_TRUE(saved.lines == wanted) << found;
}
