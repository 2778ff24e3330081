/*
 * Carries out what the code of a site asks for while an item is read: requests, remarks, files and
 * table rows. Item holds little itself and reaches the shared state through work(). Each different
 * request is read once per run, and its answer, even a failed one, serves later calls. Files are
 * fetched several at a time, then named and noted one by one. What is lacking goes through
 * missed() and remark(), from which the outcome and the item's last status are made.
 */
#include <algorithm>

#include "sites/common/work.h"
#include "toolkit/digest.h"
#include "toolkit/links.h"
#include "visit/ahead.h"

namespace {

bool is_front_page(View address) {
  const Text host_and_path = piece(address, "//", "?");
  return host_and_path.find('/') >= host_and_path.size() - 1;
}

// In place of what is gone for good many sites show their front page.
bool leads_home(View asked, View came) {
  return !came.empty() && is_front_page(came) && !is_front_page(asked);
}

}  // namespace

Item::Item(const Site& site, const ItemRun& run) : Visit(run, site.key, run.batch.current_link) {}

Work& Item::work() {
  return static_cast<Work&>(*this);  // an item is only ever made as one
}
const Work& Item::work() const {
  return static_cast<const Work&>(*this);
}

Text& Item::value(View name) {
  return work().values[Text(name)];
}

// Passes the gate on only for the site's own request or for a host among its login hosts. Another
// host named by a page is read with an empty gate.
Reading Item::read_as_named(Request request, const Marks& marks, const Gate& gate) {
  if (request.url.is_own) return read(request, marks, gate);
  const std::vector<Text>& known = work().site.login_hosts;
  const Text host = host_of(complete_address(page_address, request.url));
  request.login_hosts = &known;
  return read(request, marks, std::ranges::find(known, host) == known.end() ? Gate{} : gate);
}

const Text& Item::ask(const Request& request, const Marks& marks, Lacking lacking, const Gate& gate) {
  Work& work = this->work();
  if (work.description_address.empty())
    work.description_address = complete_address(page_address, request.url);
  // The body is part of the key, as two requests to one address may differ only there.
  // missed_answers keeps pointers to these readings, so they must stay in place while answers are
  // added.
  const auto [known, is_new] = work.answers.try_emplace(request.url + "\n" + request.body);
  Reading& reading = known->second;
  if (is_new) {
    reading = read_as_named(request, marks, gate);
    work.look_whether_whole(reading);
    if (leads_home(complete_address(page_address, request.url), reading.answer.url)) {
      // The front page isn't the item, so its text is dropped. Status 404 makes the answer count
      // as gone, which also keeps the relay from being asked.
      reading.text.clear();
      // Some sites send refused visitors there, too, and say so.
      if (!contains(reading.answer.url, "=403")) reading.answer.status = 404;
    }
    const bool relay =
        work.site.page.relay && request.url.is_own && reading.text.empty() && !reading.answer.gone();
    if (const Text relayed = relay ? request_page_via_relay(request.url) : Text{}; holds(relayed, marks))
      reading.text = relayed;
  }
  // Counts each vain call, also one answered from memory, but reports the same reading as missed
  // only once.
  if (reading.text.empty() && lacking != Lacking::is_fine) {
    ++work.asked_in_vain;
    if (work.missed_answers.insert(&reading).second) missed(reading.answer, lacking);
    if (reading.answer.limited()) remark("网站提示访问太频繁，请过一会儿再试，并加长间隔时间。");
  }
  return reading.text;
}

// True only for a request without a body that was already asked and brought no text, though its
// status was fine or invites another try.
bool Item::may_answer_later(const Text& url) const {
  const auto known = work().answers.find(url + "\n");
  if (known == work().answers.end() || !known->second.text.empty()) return false;
  const Answer& answer = known->second.answer;
  return answer.ok() || answer.try_later();
}

void Item::remark(View text) {
  Text& remarks = work().last_remark;
  if (!contains(remarks, text)) remarks += text;
}

void Item::lacks_for_now(View text) {
  ++work().asked_in_vain;
  // Status 503 stands for a passing failure, so the gap isn't taken for something gone for good.
  missed({.status = 503});
  remark(text);
}

const Path& Item::folder() const {
  return work().item_folder;
}
const Text& Item::name_suffix() const {
  return work().name_suffix;
}
const std::vector<SavedPicture>& Item::saved() const {
  return work().saved;
}
const Text& Item::local_description() const {
  return work().local_description;
}
const Text& Item::remote_description() const {
  return work().remote_description;
}

bool Item::save(const RemoteFile& file) {
  return save(std::vector{file}) == 1;
}

std::size_t Item::save(std::vector<RemoteFile> files) {
  struct Copy {
    OwnFile* known;
    Path temporary;
  };
  OwnFiles& own = work().files;
  for (RemoteFile& file : files) file.url = media_address(page_address, file.url);
  // Must come before the copies are made, because files and copies share their indices.
  std::erase_if(files, [](const RemoteFile& file) { return file.url.empty(); });
  std::vector<Copy> copies;
  for (const RemoteFile& file : files)
    copies.push_back({own.find({}, file.url), temporary_place(file.folder)});
  std::size_t saved = 0;
  if (!going()) return saved;
  // Pictures are held in memory and other files, such as films, go to a temporary place. A file
  // known from an earlier run isn't loaded again: the made-up 200 sends it on to be renamed.
  const auto fetch = [&](std::size_t i) {
    const bool in_memory = names_picture(files[i].name);
    return copies[i].known ? Answer{.status = 200}
                           : fetch_file(files[i].url, in_memory ? nullptr : &copies[i].temporary);
  };
  work_ahead(files.size(), files_at_once, fetch, [&](std::size_t i, const Answer& answer) {
    const auto& [url, folder, name] = files[i];
    const Path wanted = work().place(folder, name);
    if (!answer.ok()) {
      missed(answer, Lacking::holds, name);
    } else if (copies[i].known) {
      saved += own.rename(*copies[i].known, wanted);
    } else {
      // An empty body means that the file lies in its temporary place, so its digest is taken from
      // there.
      const Path finished = answer.body.empty() ? copies[i].temporary : Path{};
      const Text came = finished.empty() ? md5(answer.body) : md5_of_file(finished);
      saved += !own.save(wanted, {.url = url, .came = came}, {answer.body, finished}).file.empty();
    }
    // False after a stop request, which ends the work on the remaining files; the count covers
    // those saved until then.
    return going();
  });
  return saved;
}

// The table lies in the folder of the batch, not of the item, so the rows of several items can
// share it.
void Item::add_rows(View table, View head, View rows) {
  const ItemRun& run = work().run;
  const Path file = run.batch.folder(settings().options.save_folder) / to_path(table);
  if (!run.tables.add_rows(file, head, rows)) outcome.try_again = true;
}
