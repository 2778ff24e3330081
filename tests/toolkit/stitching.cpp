/*
 * Checks the arithmetic of putting pictures below each other and of cutting the result into slices
 * of equal or random height.
 */
#include "toolkit/stitching.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

TEST(Stitching, PicturesStandBelowEachOther) {
  const std::vector<StackedPicture> pictures{{.size = {750, 500}},
                                             {.size = {700, 300}, .left = 30, .gap = 20},
                                             {.size = {750, 100}, .gap = -10},
                                             {.size = {90, 40}, .left = 600, .gap = -890}};  // a logo
  const std::vector<QRect> expected{
      {0, 0, 750, 500}, {30, 520, 700, 300}, {0, 810, 750, 100}, {600, 20, 90, 40}};
  EXPECT_EQ(places(pictures), expected);
  // The lowest edge counts, not that of the last picture, which ends at 60.
  EXPECT_EQ(height_of(pictures), 910);
  EXPECT_EQ(height_of({}), 0);
}

TEST(Stitching, SlicesOfOneHeightAndARest) {
  const struct {
    int height, slice;
    std::vector<int> expected;
  } cases[] = {{1200, 500, {500, 500, 200}}, {1000, 500, {500, 500}}, {3, 0, {1, 1, 1}}, {3, 9, {3}}};
  for (const auto& c : cases) EXPECT_EQ(equal_slices(c.height, c.slice), c.expected) << c.height;
}

TEST(Stitching, RandomSlicesStayWithinTheirBounds) {
  const struct {
    // A rest smaller than the least height joins the slice before it, so with bounds of 50 and 200
    // up to 249 is possible. Swapped bounds count the same.
    int height, least, most, highest;
  } cases[] = {{230, 50, 200, 230}, {9999, 200, 50, 249}, {40, 50, 200, 40}, {50, -5, 0, 1}};
  std::minstd_rand random(7);
  for (const auto& c : cases) {
    for (int run = 0; run < 50; ++run) {
      const std::vector<int> slices = random_slices(c.height, c.least, c.most, random);
      EXPECT_EQ(std::accumulate(slices.begin(), slices.end(), 0), c.height);
      const auto [low, high] = std::minmax_element(slices.begin(), slices.end());
      EXPECT_GE(*low, std::min({c.height, std::max(1, c.least), std::max(1, c.most)}));
      EXPECT_LE(*high, c.highest);
    }
  }
}

}  // namespace
