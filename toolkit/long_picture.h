#pragma once
// Joins pictures into one long picture and saves it in slices, with a page that shows them. Only the pictures
// that reach into the current slice are in memory.
#include <QImage>
#include <functional>
#include <stop_token>

#include "toolkit/picture_jpeg.h"
#include "toolkit/stitching.h"

// The picture in the size in which it is drawn, but never larger than its file has it. Null when the file
// can't be read.
QImage read_stacked(const StackedPicture&);

struct LongPicture {
  std::vector<StackedPicture> pictures{};
  QSize canvas{};
  std::vector<int> slices{};  // the heights of the slices; empty: one file without a page
  int digits = 2;             // the slices' numbers have at least as many digits
  JpegLook look{};
};

struct LongPictureFault {
  enum class Kind { unreadable, disk_full, unwritable, stopped } kind;
  Path file{};
};

// When something can't be saved, the slices that are saved already are removed. `progress` is called on the
// caller's thread.
std::optional<LongPictureFault> save_long_picture(const LongPicture&, const Path& folder, View name,
                                                  const std::function<void(int percent)>& progress,
                                                  std::stop_token);
// A name for the files of a long picture. No file in the folder begins with this name yet.
Text free_long_picture_name(const Path& folder, View wanted);
