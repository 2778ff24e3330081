#include "platform/files.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <set>
#include <thread>
#include <utility>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr View temporary_ending = ".kolvane-part";

// ".PID-NUMBER.kolvane-part" is short, however long the file's own name is, and tells which process writes
// it.
Path temporary_name() {
  static std::atomic<unsigned> last = 0;
  return "." + std::to_string(::getpid()) + "-" + std::to_string(++last) + Text(temporary_ending);
}

bool left_behind(const std::string& name) {
  if (!name.starts_with('.') || !name.ends_with(temporary_ending)) return false;
  pid_t writer = 0;
  std::from_chars(name.data() + 1, name.data() + name.size(), writer);
  return writer > 0 && ::kill(writer, 0) != 0 && errno == ESRCH;
}

template <class Entries>
void remove_left_behind(const Path& folder) {
  std::error_code error;
  std::vector<Path> found;
  for (Entries entry(folder, error), end; !error && entry != end; entry.increment(error))
    if (left_behind(entry->path().filename())) found.push_back(entry->path());
  for (const Path& file : found) remove_file(file);
}

bool write_all(int file, View bytes) {
  while (!bytes.empty()) {
    const ssize_t written = ::write(file, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) return false;
    bytes.remove_prefix(static_cast<std::size_t>(written));
  }
  return true;
}

int begin_to_write(int file) {
  ::sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WRITE);
  return 0;
}

bool append(const Path& place, View bytes, int (*settle)(int file)) {
  const auto open = [&] { return ::open(place.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666); };
  int file = open();
  if (file < 0 && errno == ENOENT && make_folders(place.parent_path())) file = open();
  if (file < 0) return false;
  const off_t size = ::lseek(file, 0, SEEK_END);
  const bool whole = write_all(file, bytes) && settle(file) == 0;
  [[maybe_unused]] const bool as_before = whole || ::ftruncate(file, size) == 0;
  ::close(file);
  return whole;
}

// Some disks can't tell, above all of folders, and some servers never.
bool has_failed(int error) {
  return error != EINVAL && error != ENOSYS && error != EOPNOTSUPP;
}

int end_of_writing(int file) {
  return ::sync_file_range(file, 0, 0, SYNC_FILE_RANGE_WAIT_BEFORE);
}

// Whether a file or folder is on the disk, after `settle` at the latest. An old one was written long ago, and
// only a loss is left to be told: `settle` would take minutes for thousands of them.
bool is_written(const Path& place, int (*settle)(int file)) {
  constexpr std::time_t an_hour = 3600;
  const int file = ::open(place.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  if (file < 0) return errno != EIO;
  struct stat state {};
  const bool is_old = ::fstat(file, &state) == 0 && ::time(nullptr) - state.st_ctime > an_hour;
  const bool written = (is_old ? end_of_writing : settle)(file) == 0 || !has_failed(errno);
  ::close(file);
  return written;
}

Path base_folder(const char* variable, const char* below_home) {
  const char* set = std::getenv(variable);
  if (set && Path(set).is_absolute()) return Path(set) / "kolvane";
  const char* home = std::getenv("HOME");
  return Path(home ? home : "") / below_home / "kolvane";
}

}  // namespace

Path to_path(View text) {
  Text native(text);
  std::replace(native.begin(), native.end(), '\\', '/');
  return native;
}

Text to_text(const Path& path) {
  return clean_text(path.native());
}

Path with_home(const Path& typed) {
  const char* home = std::getenv("HOME");
  if (!home || typed.empty() || typed.is_absolute()) return typed;
  if (*typed.begin() != "~") return home / typed;
  return typed == "~" ? Path(home) : Path(home) / typed.native().substr(2);
}

bool make_folders(const Path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  return fs::is_directory(folder, error);
}

bool make_private_folder(const Path& folder) {
  std::error_code error;
  if (make_folders(folder)) fs::permissions(folder, fs::perms::owner_all, error);
  return !error && fs::is_directory(folder, error);
}

bool can_write_in(const Path& folder) {
  return !folder.empty() && make_folders(folder) && NewFile(folder / "Kolvane").write("");
}

bool has_room(const Path& folder) {
  NewFile probe(folder / "Kolvane");
  return probe.write(Bytes(1 << 16, '\0')) || !probe.disk_full();
}

std::optional<Bytes> read_file(const Path& file) {
  std::error_code error;
  const auto size = fs::file_size(file, error);
  std::ifstream in(file, std::ios::binary);
  if (error || !in) return std::nullopt;
  Bytes bytes(size, '\0');
  in.read(bytes.data(), static_cast<std::streamsize>(size));
  if (in.bad()) return std::nullopt;
  bytes.resize(static_cast<std::size_t>(in.gcount()));
  return bytes;
}

Bytes read_beginning(const Path& file, std::size_t most) {
  Bytes bytes(most, '\0');
  std::ifstream in(file, std::ios::binary);
  in.read(bytes.data(), std::ssize(bytes));
  bytes.resize(static_cast<std::size_t>(in.gcount()));
  return bytes;
}

bool write_file(const Path& place, View bytes) {
  NewFile file(place);
  return file.write(bytes) && file.finish();
}

bool append_file(const Path& place, View bytes) {
  return append(place, bytes, ::fdatasync);
}

Text read_text(const Path& file) {
  return text_from_file(read_file(file).value_or(""));
}

bool write_text(const Path& place, View text) {
  return write_file(place, file_bytes(text));
}

bool append_text(const Path& place, View text) {
  return append_file(place, file_bytes(text));
}

bool append_note(const Path& place, View text) {
  return append(place, file_bytes(text), begin_to_write);
}

bool remove_file(const Path& file) {
  return ::unlink(file.c_str()) == 0 || errno == ENOENT;
}

bool file_exists(const Path& place) {
  std::error_code error;
  return fs::exists(place, error);
}

bool is_free(const Path& place) {
  std::error_code error;
  if (!file_exists(place) || fs::is_empty(place, error)) return true;
  std::ifstream file(place, std::ios::binary);
  char byte = '\0';
  while (byte == '\0' && file.get(byte)) {
  }
  return byte == '\0' && file.eof();  // A folder can't be read to its end.
}

// Some disks can't refuse to replace a file. There a last look must do, whether one has the name.
bool move_file(const Path& from, const Path& to) {
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  return errno == EINVAL && !file_exists(to) && ::rename(from.c_str(), to.c_str()) == 0;
}

void remove_temporary_files(const Path& folder) {
  remove_left_behind<fs::recursive_directory_iterator>(folder);
}

void remove_temporary_files_in(const Path& folder) {
  remove_left_behind<fs::directory_iterator>(folder);
}

Path temporary_place(const Path& folder) {
  return folder / temporary_name();
}

NewFile::NewFile(Path place) : place_(std::move(place)) {
  const Path folder = place_.parent_path();
  if (!folder.empty()) make_folders(folder);
  do {
    temporary_ = folder / temporary_name();
    file_ = ::open(temporary_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  } while (file_ < 0 && errno == EEXIST);
  if (file_ >= 0) return;
  temporary_.clear();
  failed();
}

NewFile::NewFile(Path place, Path finished) : place_(std::move(place)), temporary_(std::move(finished)) {
  make_folders(place_.parent_path());
  file_ = ::open(temporary_.c_str(), O_WRONLY | O_CLOEXEC);
}

NewFile::~NewFile() {
  if (file_ >= 0) ::close(file_);
  if (!temporary_.empty()) ::unlink(temporary_.c_str());
}

bool NewFile::failed() {
  disk_full_ = disk_full_ || errno == ENOSPC || errno == EDQUOT || errno == EFBIG;
  return false;
}

bool NewFile::write(View bytes) {
  return file_ >= 0 && (write_all(file_, bytes) || failed());
}

// An older file is replaced only when the new one is on the disk. Where there is no older file, nobody waits
// for the disk: that would take longer than fetching a picture.
bool NewFile::finish() {
  if (file_ < 0) return false;
  const bool written = !replaces_ || ::fdatasync(file_) == 0;
  const bool closed = ::close(std::exchange(file_, -1)) == 0;  // a network folder may fail only now
  if (!written || !closed) return failed();
  const bool named =
      replaces_ ? ::rename(temporary_.c_str(), place_.c_str()) == 0 : move_file(temporary_, place_);
  if (!named) return failed();
  temporary_.clear();
  return true;
}

// The slash at the end mounts a disk that is mounted only when somebody uses it.
HeldDisk::HeldDisk(const Path& folder) : folder_(folder / "") {
  const auto open = [](const Path& place) { return ::open(place.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC); };
  Path place = folder_;
  while ((file_ = open(place)) < 0 && place != place.parent_path()) place = place.parent_path();
  struct stat state {};
  if (::fstat(file_, &state) == 0) number_ = state.st_dev;
}

HeldDisk::~HeldDisk() {
  if (file_ >= 0) ::close(file_);
}

// Where a disk was pulled out, its folder may still be there, empty and on another one.
bool HeldDisk::has_folder() const {
  struct stat state {};
  return ::stat(folder_.c_str(), &state) == 0 && state.st_dev == number_;
}

// A thread can't be called back while it waits for a disk, and would keep the program from ending. So another
// process waits, which may outlive this one.
bool disk_has(std::vector<Path> files, const HeldDisk& disk, const std::function<void()>& note_loss,
              const std::stop_token& stop) {
  std::set<Path> folders;  // They hold the names of the files.
  for (const Path& file : files)
    for (Path above = file.parent_path(); folders.insert(above).second;) above = above.parent_path();
  files.insert(files.end(), folders.begin(), folders.end());
  const auto all = [&](int (*settle)(int file)) {
    return std::ranges::all_of(files, [&](const Path& place) { return is_written(place, settle); });
  };
  const auto has_all = [&] {
    const bool has_them = all(begin_to_write) && all(::fsync) && disk.has_folder();
    if (!has_them) note_loss();
    return has_them;
  };
  const pid_t writer = ::fork();
  if (writer < 0) return has_all();
  if (writer == 0) {  // This process must not ask for memory, which another thread may have locked.
    ::close_range(0, ~0U, 0);
    ::_exit(has_all() ? 0 : 1);
  }
  pid_t ended = 0;
  int result = 0;
  while ((ended = ::waitpid(writer, &result, WNOHANG)) == 0 && !stop.stop_requested())
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  if (ended == 0) std::thread([writer] { ::waitpid(writer, nullptr, 0); }).detach();
  return ended == writer && result == 0;
}

Path config_folder() {
  return base_folder("XDG_CONFIG_HOME", ".config");
}
Path data_folder() {
  return base_folder("XDG_DATA_HOME", ".local/share");
}
