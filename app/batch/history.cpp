#include "app/batch/history.h"

#include "toolkit/clock.h"
#include "toolkit/item_links.h"
#include "toolkit/links.h"

History::History(Path file) : file_(std::move(file)) {}

std::unordered_set<Text> History::items() const {
  std::unordered_set<Text> known;
  for (const Text& line : lines(read_text(file_))) {
    // The link stands behind the date and the time.
    const std::size_t link = line.find(' ', line.find(' ') + 1);
    if (link != Text::npos) known.insert(item_name(View(line).substr(link + 1)));
  }
  return known;
}

bool History::add(const std::vector<Text>& links) {
  Text lines;
  for (const Text& link : links) lines += datetime_to_text() + " " + http_form(link) + "\r\n";
  return append_text(file_, lines);
}
