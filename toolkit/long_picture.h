#pragma once
// Joins pictures into one long picture and saves it in slices, with a page that shows them. Only the pictures
// that reach into the current slice are in memory.
#include <QImage>
#include <functional>
#include <stop_token>

#include "toolkit/picture_jpeg.h"
#include "toolkit/stitching.h"

// As it is drawn, but never larger than its file's picture; null when it can't be read.
QImage read_stacked(const StackedPicture&);

struct LongPicture {
  std::vector<StackedPicture> pictures{};
  QSize canvas{};
  std::vector<int> slices{};  // their heights; empty: one picture, and no page
  int digits = 2;             // of the slices' numbers
  JpegLook look{};
};

struct LongPictureFault {
  enum class Kind { unreadable, disk_full, unwritable, stopped } kind;
  Path file{};
};

// Nothing stays of what could not be saved whole. `progress` is told on the caller's thread.
std::optional<LongPictureFault> save_long_picture(const LongPicture&, const Path& folder, View name,
                                                  const std::function<void(int percent)>& progress,
                                                  std::stop_token);
// A name for the files of this picture that no file there begins with.
Text free_long_picture_name(const Path& folder, View wanted);
