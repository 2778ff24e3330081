/*
 * Makes a folder with a name of its own in the system's temporary place, and removes it with all
 * its content.
 */
#pragma once
// A folder that is gone when the test ends.
#include <cstdlib>

#include "platform/files.h"

class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "kolvane-XXXXXX").string();
    // mkdtemp writes the final letters over the X's in name.
    path_ = ::mkdtemp(name.data());
  }
  ~TemporaryFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  const Path& path() const { return path_; }
  Path operator/(const Path& part) const { return path_ / part; }

 private:
  Path path_;
};
