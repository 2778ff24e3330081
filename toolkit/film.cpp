#include "toolkit/film.h"

#include <array>
#include <fstream>

namespace {

// In MP4 and FLV files a number begins with its highest byte.
std::uint64_t number(View bytes) {
  std::uint64_t value = 0;
  for (const unsigned char byte : bytes) value = value << 8 | byte;
  return value;
}

class Film {
 public:
  explicit Film(const Path& path) : file_(path, std::ios::binary) {
    std::error_code missing;
    size_ = std::filesystem::file_size(path, missing);
  }

  // An FLV file is a header and a row of tags. Each tag tells the length of its data, which has 15 more bytes
  // around it.
  bool is_flv() { return part(0).starts_with("FLV"); }
  bool lacks_tags() {
    std::uint64_t at = number(part(0).substr(5, 4)) + 4;
    while (at < size_) at += number(part(at).substr(1, 3)) + 15;
    return at != size_;
  }

  // An MP4 file is a row of boxes, each with its length and name in front. Without the box "moov", which is
  // the index, no player can show the film.
  bool is_mp4() { return part(0).substr(4, 4) == "ftyp"; }
  bool lacks_boxes() {
    bool has_index = false;
    for (std::uint64_t at = 0, next = 0; at < size_; at = next) {
      const Bytes head = part(at), name = head.substr(4, 4);
      const std::uint64_t length = number(head.substr(0, 4));
      next = at + (length == 0 ? size_ - at : length == 1 ? number(head.substr(8, 8)) : length);
      if (next > size_ || next <= at) return !has_index || name == "mdat";
      has_index |= name == "moov";
    }
    return !has_index;
  }

 private:
  // Reads 16 bytes. What lies behind the file's end reads as zeros.
  Bytes part(std::uint64_t at) {
    Bytes bytes(16, '\0');
    file_.clear();
    file_.seekg(static_cast<std::streamoff>(at))
        .read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    return bytes;
  }

  std::ifstream file_;
  std::uint64_t size_ = 0;
};

}  // namespace

bool film_broken_off(const Path& path) {
  Film film(path);
  return film.is_mp4() ? film.lacks_boxes() : film.is_flv() && film.lacks_tags();
}
