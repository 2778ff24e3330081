/*
 * Writes a picture as a GIF with one image and at most 256 colours. Pixels first become either
 * clear or opaque; the opaque ones are split into groups, whose mean colours make the palette, and
 * giflib then writes the indexed picture through a callback into memory. Palette entry 0 stands
 * for clear throughout: best_colours puts it first, and put names it as the transparent index.
 */
#include "toolkit/picture_gif.h"

#include <gif_lib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <span>
#include <vector>

namespace {

constexpr QRgb clear = 0;

struct Group {
  std::span<QRgb> pixels;
  int channel = 0;  // the channel in which its colours differ most, as a shift
  double mean = 0, error = 0;
};

int value(QRgb colour, int channel) {
  return int(colour >> channel & 0xFF);
}

// The error is the sum of squared distances from the mean: values 10 and 11 give 221 - 21 * 10.5 =
// 0.5. An equal error counts as well, so that a group of one colour gets its mean, too. The span
// must not be empty.
Group measured(std::span<QRgb> pixels) {
  Group group{pixels};
  for (const int channel : {16, 8, 0}) {
    double sum = 0, squares = 0;
    for (const QRgb pixel : pixels)
      sum += value(pixel, channel), squares += std::pow(value(pixel, channel), 2);
    const double mean = sum / double(pixels.size()), error = squares - sum * mean;
    if (error >= group.error) group = {pixels, channel, mean, error};
  }
  return group;
}

QRgb mean_colour(std::span<const QRgb> pixels) {
  const auto mean = [&](int channel) {
    double sum = 0;
    for (const QRgb pixel : pixels) sum += value(pixel, channel);
    return qRound(sum / double(pixels.size()));
  };
  return qRgb(mean(16), mean(8), mean(0));
}

// The colours that suit the pixels best. The group of pixels that a single colour fits worst is split again
// and again. Up to 255 colours stay exact.
QList<QRgb> best_colours(std::vector<QRgb> pixels) {
  QList<QRgb> colours{clear};
  if (pixels.empty()) return colours;
  std::vector<Group> groups{measured(pixels)};
  while (groups.size() < 255) {
    Group& worst = *std::max_element(groups.begin(), groups.end(),
                                     [](const Group& a, const Group& b) { return a.error < b.error; });
    if (worst.error < 0.4) break;  // a group of two colours has an error of a half at least
    // A copy, because the next steps overwrite worst and push_back may move the groups. Its error
    // is above zero, so pixels lie on both sides of the mean and neither half is empty.
    const Group whole = worst;
    const auto middle = std::partition(whole.pixels.begin(), whole.pixels.end(),
                                       [&](QRgb c) { return value(c, whole.channel) <= whole.mean; });
    worst = measured({whole.pixels.begin(), middle});
    groups.push_back(measured({middle, whole.pixels.end()}));
  }
  for (const Group& group : groups) colours.push_back(mean_colour(group.pixels));
  return colours;
}

QImage with_few_colours(const QImage& picture) {
  QImage image = picture.convertToFormat(QImage::Format_ARGB32);
  std::vector<QRgb> pixels;
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    // Opaque black becomes 0xFF000000, so only clear pixels equal 0 below.
    std::transform(line, line + image.width(), line,
                   [](QRgb pixel) { return qAlpha(pixel) < 128 ? clear : pixel | 0xFF000000; });
    std::copy_if(line, line + image.width(), std::back_inserter(pixels),
                 [](QRgb pixel) { return pixel != clear; });
  }
  return image.convertToFormat(QImage::Format_Indexed8, best_colours(std::move(pixels)));
}

int append(GifFileType* gif, const GifByteType* bytes, int count) {
  static_cast<Bytes*>(gif->UserData)->append(reinterpret_cast<const char*>(bytes), std::size_t(count));
  return count;
}

bool put(GifFileType* gif, const QImage& image) {
  const QList<QRgb> colours = image.colorTable();
  // giflib takes only palettes whose size is a power of two, so unused entries stay black.
  std::array<GifColorType, 256> palette{};
  std::transform(colours.begin(), colours.end(), palette.begin(), [](QRgb colour) -> GifColorType {
    return {GifByteType(qRed(colour)), GifByteType(qGreen(colour)), GifByteType(qBlue(colour))};
  });
  const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> map(
      GifMakeMapObject(palette.size(), palette.data()), &GifFreeMapObject);
  const GraphicsControlBlock clear_first{DISPOSAL_UNSPECIFIED, false, 0, 0};
  std::array<GifByteType, 4> control{};
  EGifGCBToExtension(&clear_first, control.data());
  const int width = image.width(), height = image.height();
  // The version goes out with the screen description, so it must be set before.
  EGifSetGifVersion(gif, true);
  bool good = EGifPutScreenDesc(gif, width, height, 8, 0, map.get()) == GIF_OK &&
              EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, control.size(), control.data()) == GIF_OK &&
              EGifPutImageDesc(gif, 0, 0, width, height, false, nullptr) == GIF_OK;
  // EGifPutLine wants writable lines; scanLine detaches this copy and leaves image alone.
  QImage lines = image;
  for (int y = 0; good && y < height; ++y) good = EGifPutLine(gif, lines.scanLine(y), width) == GIF_OK;
  return good;
}

}  // namespace

Bytes write_gif(const QImage& picture) {
  const QImage image = with_few_colours(picture);
  Bytes bytes;
  GifFileType* gif = EGifOpen(&bytes, append, nullptr);
  if (!gif) return {};
  const bool written = put(gif, image);
  // Closing also frees gif and writes the end of the file, so it happens even after a failure, and
  // its own result counts.
  const bool closed = EGifCloseFile(gif, nullptr) == GIF_OK;
  return written && closed ? bytes : Bytes();
}
