#include "toolkit/picture_jpeg.h"

#include <jpeglib.h>
#include <lcms2.h>

#include <QColorSpace>
#include <algorithm>
#include <csetjmp>
#include <cstdlib>
#include <memory>

namespace {

// The library reports a failure by a function that must not return.
class Errors : public jpeg_error_mgr {
 public:
  Errors() : jpeg_error_mgr() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<Errors*>(jpeg->err)->start_, 1); };
    output_message = [](j_common_ptr) {};
  }
  // The steps must own nothing: a failure leaves them without clearing up.
  template <class Steps>
  bool none_in(const Steps& steps) {
    if (setjmp(start_) != 0) return false;
    steps();
    return true;
  }

 private:
  std::jmp_buf start_{};
};

template <class Jpeg>
struct Codec : Jpeg {
  Codec() : Jpeg() { this->err = &errors; }
  Codec(const Codec&) = delete;
  Codec& operator=(const Codec&) = delete;
  ~Codec() { jpeg_destroy(reinterpret_cast<j_common_ptr>(static_cast<Jpeg*>(this))); }
  Errors errors{};
};

unsigned eighths(const jpeg_decompress_struct& jpeg, QSize wanted) {
  const auto needed = [](int pixels, JDIMENSION stored) {
    return (16U * unsigned(pixels) + stored - 1) / stored;
  };
  return std::min(
      8U, std::max(needed(wanted.width(), jpeg.image_width), needed(wanted.height(), jpeg.image_height)));
}

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

// Null without a usable profile.
Transform ink_transform(const QByteArray& profile) {
  const Profile ink(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())), &cmsCloseProfile);
  const Profile screen(cmsCreate_sRGBProfile(), &cmsCloseProfile);
  const bool usable = ink && cmsGetColorSpace(ink.get()) == cmsSigCmykData;
  return {
      usable ? cmsCreateTransform(ink.get(), TYPE_CMYK_8_REV, screen.get(), TYPE_BGRA_8, INTENT_PERCEPTUAL, 0)
             : nullptr,
      &cmsDeleteTransform};
}

// Printers' colours are stored inverted: cyan, magenta, yellow and black, where 255 is no ink.
QRgb ink_to_light(QRgb ink) {
  const int black = qAlpha(ink);
  return qRgb(qBlue(ink) * black / 255, qGreen(ink) * black / 255, qRed(ink) * black / 255);
}

void ink_to_light(QImage& image, const QByteArray& profile) {
  const Transform transform = ink_transform(profile);
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    if (transform) {
      cmsDoTransform(transform.get(), line, line, cmsUInt32Number(image.width()));
      std::transform(line, line + image.width(), line, [](QRgb colour) { return colour | 0xFF000000; });
    } else {
      std::transform(line, line + image.width(), line, [](QRgb ink) { return ink_to_light(ink); });
    }
  }
}

}  // namespace

QImage read_jpeg(View file, QSize wanted) {
  Codec<jpeg_decompress_struct> jpeg;
  unsigned char* profile = nullptr;
  unsigned profile_size = 0;
  const bool started = jpeg.errors.none_in([&] {
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_save_markers(&jpeg, JPEG_APP0 + 2, 0xFFFF);
    jpeg_read_header(&jpeg, TRUE);
    jpeg_read_icc_profile(&jpeg, &profile, &profile_size);
    jpeg.scale_num = eighths(jpeg, wanted);
    jpeg.scale_denom = 8;
    jpeg.out_color_space = jpeg.num_components == 4 ? JCS_CMYK : JCS_EXT_BGRA;
    jpeg_start_decompress(&jpeg);
  });
  const QByteArray colours(reinterpret_cast<const char*>(profile), static_cast<qsizetype>(profile_size));
  std::free(profile);
  if (!started) return {};
  QImage image(int(jpeg.output_width), int(jpeg.output_height), QImage::Format_RGB32);
  if (image.isNull()) return {};
  const bool read = jpeg.errors.none_in([&] {
    while (jpeg.output_scanline < jpeg.output_height) {
      JSAMPROW line = image.scanLine(int(jpeg.output_scanline));
      jpeg_read_scanlines(&jpeg, &line, 1);
    }
  });
  if (!read) return {};
  if (jpeg.num_components == 4) {
    ink_to_light(image, colours);
  } else if (!colours.isEmpty()) {
    image.setColorSpace(QColorSpace::fromIccProfile(colours));
  }
  return image;
}

Bytes write_jpeg(const QImage& picture, int quality) {
  const QImage image = picture.convertToFormat(QImage::Format_RGB32);
  const QByteArray profile = image.colorSpace().iccProfile();
  Codec<jpeg_compress_struct> jpeg;
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  const bool written = jpeg.errors.none_in([&] {
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = JDIMENSION(image.width());
    jpeg.image_height = JDIMENSION(image.height());
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    if (quality >= 90) jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1;
    jpeg_start_compress(&jpeg, TRUE);
    if (!profile.isEmpty())
      jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET*>(profile.data()),
                             unsigned(profile.size()));
    while (jpeg.next_scanline < jpeg.image_height) {
      JSAMPROW line = const_cast<JSAMPROW>(image.constScanLine(int(jpeg.next_scanline)));
      jpeg_write_scanlines(&jpeg, &line, 1);
    }
    jpeg_finish_compress(&jpeg);
  });
  if (!written) return {};  // the pointer is no longer valid then
  const std::unique_ptr<unsigned char, decltype(&std::free)> owner(bytes, &std::free);
  return {reinterpret_cast<const char*>(bytes), size};
}
