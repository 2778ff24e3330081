#pragma once
// How pictures stand in one long picture, from top to bottom, and where it is cut.
#include <QRect>
#include <QSize>
#include <random>
#include <vector>

#include "platform/files.h"

struct StackedPicture {
  Path file{};
  QSize size{};           // the size in which it is drawn
  int left = 0, gap = 0;  // distances to the left edge and to the picture above
  bool operator==(const StackedPicture&) const = default;
};

std::vector<QRect> places(const std::vector<StackedPicture>&);
int height_of(const std::vector<StackedPicture>&);  // Down to the lowest edge: a picture may lie on others.
QSize scaled_to_width(QSize, int width);

// The heights of the slices, from the top. A slice has at least one line.
std::vector<int> equal_slices(int height, int slice);
std::vector<int> random_slices(int height, int least, int most, std::minstd_rand&);
