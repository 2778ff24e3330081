/*
 * Places pictures below each other in one long picture, and divides a height into slices that add
 * up to it. height_of builds on places.
 */
#include "toolkit/stitching.h"

#include <algorithm>
#include <utility>

std::vector<QRect> places(const std::vector<StackedPicture>& pictures) {
  std::vector<QRect> places;
  int y = 0;
  for (const StackedPicture& picture : pictures) {
    y += picture.gap;
    places.emplace_back(QPoint(picture.left, y), picture.size);
    y += picture.size.height();
  }
  return places;
}

int height_of(const std::vector<StackedPicture>& pictures) {
  int height = 0;
  // QRect::bottom() is the last row inside, hence + 1.
  for (const QRect& place : places(pictures)) height = std::max(height, place.bottom() + 1);
  return height;
}

QSize scaled_to_width(QSize size, int width) {
  // The product needs 64 bits, and size a width above 0. 800×1201 at width 750 gives height 1125.
  return {width, std::max(1, static_cast<int>(qint64(size.height()) * width / size.width()))};
}

std::vector<int> equal_slices(int height, int slice) {
  slice = std::max(slice, 1);
  std::vector<int> slices(static_cast<std::size_t>(height / slice), slice);
  if (height % slice > 0) slices.push_back(height % slice);
  return slices;
}

std::vector<int> random_slices(int height, int least, int most, std::minstd_rand& random) {
  const auto [low, high] = std::minmax({std::max(least, 1), std::max(most, 1)});
  std::uniform_int_distribution<int> any(low, high);
  std::vector<int> slices;
  for (int rest = height; rest > 0; rest -= slices.back()) {
    const int slice = any(random);
    // With low 300 and 700 left, a draw of 450 would leave 250, so this slice takes all 700, even
    // above high.
    slices.push_back(rest - slice < low ? rest : slice);  // the last slice takes a rest that would be too low
  }
  return slices;
}
