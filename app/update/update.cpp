/*
 * Asks the update source for the newest version and its changes, and turns a version into an
 * unpacked program. The version text links the steps: newest_version() lets only digits and dots
 * through, and folder_of() and program_of() then build paths from it. fetch_version() works as a
 * chain in which each step runs only if the one before succeeded.
 */
#include "app/update/update.h"

#include <algorithm>

#include "app/update/package.h"
#include "toolkit/encoding.h"

namespace {
constexpr int log_tries = 10;

Text address_of(const UpdateSource& source, View file) {
  return source.address + (source.address.ends_with('/') ? "" : "/") + Text(file);
}

Path folder_of(View version, const Path& data_folder) {
  return data_folder / "updates" / Path(version);
}

// Whether a text is a version and nothing else: it becomes part of a path.
bool is_version(View text) {
  // "2.10" passes; ".." fails at its leading dot and "2/1" at the slash, so the text stays a
  // single folder name.
  return !text.empty() && text.size() < 30 && text.find_first_not_of("0123456789.") == View::npos &&
         text.front() != '.';
}
}  // namespace

bool is_newer(View version, View than) {
  const std::vector<Text> left = split(version, "."), right = split(than, ".");
  for (std::size_t i = 0; i < std::max(left.size(), right.size()); ++i) {
    // A missing part counts as 0, so 2.1 and 2.1.0 are equal and neither is newer.
    const double a = i < left.size() ? number(left[i]) : 0, b = i < right.size() ? number(right[i]) : 0;
    if (a != b) return a > b;
  }
  return false;
}

Text newest_version(Http& http, const UpdateSource& source, std::stop_token stop) {
  const Answer answer = http.send({.url = address_of(source, "version.txt")}, stop);
  // Only the first line counts. Without a line end, find_first_of() gives npos and substr() keeps
  // the whole body.
  const Text version = trim(answer.body.substr(0, answer.body.find_first_of("\r\n")));
  return answer.ok() && is_version(version) ? version : Text();
}

Text change_log(Http& http, const UpdateSource& source, std::stop_token stop) {
  // An empty answer counts as a failed try. After the last try, or a stop, the fixed text below
  // takes the place of the log.
  for (int i = 0; i < log_tries && !stop.stop_requested(); ++i) {
    const Answer answer = http.send({.url = address_of(source, "changes.txt")}, stop);
    if (answer.ok() && !answer.body.empty()) return page_bytes_to_text(answer.body, answer.type);
  }
  return "暂无更新记录。";
}

Path program_of(View version, const Path& data_folder) {
  return folder_of(version, data_folder) / to_path("Kolvanev" + Text(version) + "正式版");
}

bool fetch_version(Http& http, const UpdateSource& source, View version, const Path& data_folder,
                   const std::function<void(int)>& progress, std::stop_token stop) {
  const Path folder = folder_of(version, data_folder), package = folder.string() + ".zip";
  // The small signature comes first: without it, the large download isn't even begun.
  const Answer signature = http.send({.url = address_of(source, "kolvane.zip.sig")}, stop);
  const bool whole = signature.ok() && multi_connection_download(http, address_of(source, "kolvane.zip"),
                                                                 package, progress, stop);
  const bool genuine =
      whole && signature_holds(read_file(package).value_or(Bytes{}), signature.body, source.public_key);
  const bool unpacked = genuine && unpack(package, folder);
  // The package goes in every case, whether it was unpacked or not.
  remove_file(package);
  // The program's name holds its version, so an old package can't pass for a new one.
  const Path program = program_of(version, data_folder);
  std::error_code failed;
  // This also tests that the program exists, since changing the permissions of a missing file sets
  // `failed`.
  std::filesystem::permissions(program, std::filesystem::perms::owner_exec,
                               std::filesystem::perm_options::add, failed);
  return unpacked && !failed;
}
