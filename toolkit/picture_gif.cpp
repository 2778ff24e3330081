#include "toolkit/picture_gif.h"

#include <gif_lib.h>

#include <algorithm>
#include <array>
#include <memory>

namespace {

int append(GifFileType* gif, const GifByteType* bytes, int count) {
  static_cast<Bytes*>(gif->UserData)->append(reinterpret_cast<const char*>(bytes), std::size_t(count));
  return count;
}

std::array<GifByteType, 4> graphics_control(const QList<QRgb>& colours) {
  const auto clear = std::find_if(colours.begin(), colours.end(), [](QRgb c) { return qAlpha(c) == 0; });
  const GraphicsControlBlock control{
      DISPOSAL_UNSPECIFIED, false, 0,
      clear == colours.end() ? NO_TRANSPARENT_COLOR : static_cast<int>(clear - colours.begin())};
  std::array<GifByteType, 4> bytes{};
  EGifGCBToExtension(&control, bytes.data());
  return bytes;
}

bool put(GifFileType* gif, const QImage& image) {
  const QList<QRgb> colours = image.colorTable();
  std::array<GifColorType, 256> palette{};
  std::transform(colours.begin(), colours.end(), palette.begin(), [](QRgb colour) -> GifColorType {
    return {GifByteType(qRed(colour)), GifByteType(qGreen(colour)), GifByteType(qBlue(colour))};
  });
  const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> map(
      GifMakeMapObject(palette.size(), palette.data()), &GifFreeMapObject);
  const auto control = graphics_control(colours);
  const int width = image.width(), height = image.height();
  EGifSetGifVersion(gif, true);
  bool good = EGifPutScreenDesc(gif, width, height, 8, 0, map.get()) == GIF_OK &&
              EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, control.size(), control.data()) == GIF_OK &&
              EGifPutImageDesc(gif, 0, 0, width, height, false, nullptr) == GIF_OK;
  QImage lines = image;
  for (int y = 0; good && y < height; ++y) good = EGifPutLine(gif, lines.scanLine(y), width) == GIF_OK;
  return good;
}

}  // namespace

Bytes write_gif(const QImage& picture) {
  const QImage image = picture.convertToFormat(QImage::Format_ARGB32)
                           .convertToFormat(QImage::Format_Indexed8, Qt::DiffuseDither);
  Bytes bytes;
  GifFileType* gif = EGifOpen(&bytes, append, nullptr);
  if (!gif) return {};
  const bool written = put(gif, image);
  const bool closed = EGifCloseFile(gif, nullptr) == GIF_OK;
  return written && closed ? bytes : Bytes();
}
