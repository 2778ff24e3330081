/*
 * Decodes JPEG files into a QImage and encodes a QImage as JPEG, both in memory, with libjpeg.
 * Library steps that can fail run inside Errors::none_in, and what owns memory, such as the image,
 * is made between those calls. Reading picks a reduced scale, decodes line by line and then deals
 * with the colour profile. For writing, JpegWriter's constructor starts the file, write must bring
 * all its lines, and finish hands over the bytes; once a step fails, the later ones are skipped.
 */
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
  // Whether the steps end without an error. They must own nothing, because an error leaves them without
  // clearing up.
  template <class Steps>
  bool none_in(const Steps& steps) {
    // setjmp returns 0 at first and 1 when error_exit jumps back here. The target holds only while
    // this call runs, so library steps that can fail belong inside.
    if (setjmp(start_) != 0) return false;
    steps();
    return true;
  }

 private:
  std::jmp_buf start_{};
};

// The library's struct starts zeroed, so that it can be destroyed even if creating it failed. It
// points to its own errors member, hence no copies.
template <class Jpeg>
struct Codec : Jpeg {
  Codec() : Jpeg() { this->err = &errors; }
  Codec(const Codec&) = delete;
  Codec& operator=(const Codec&) = delete;
  ~Codec() { jpeg_destroy(reinterpret_cast<j_common_ptr>(static_cast<Jpeg*>(this))); }
  Errors errors{};
};

// Twice the wanted size in eighths of the stored one, rounded up, for the side that needs more:
// 4000 x 3000 with 400 x 300 wanted gives 2, so 1000 x 750 is decoded.
unsigned eighths(const jpeg_decompress_struct& jpeg, QSize wanted) {
  const auto needed = [](int pixels, JDIMENSION stored) {
    return (16U * unsigned(pixels) + stored - 1) / stored;
  };
  return std::min(
      8U, std::max(needed(wanted.width(), jpeg.image_width), needed(wanted.height(), jpeg.image_height)));
}

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

// The way from the colours of print, which the profile describes, to those of the screen. Null: the profile
// can't be used.
Transform ink_transform(const QByteArray& profile) {
  const Profile ink(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())), &cmsCloseProfile);
  const Profile screen(cmsCreate_sRGBProfile(), &cmsCloseProfile);
  const bool usable = ink && cmsGetColorSpace(ink.get()) == cmsSigCmykData;
  return {
      usable ? cmsCreateTransform(ink.get(), TYPE_CMYK_8_REV, screen.get(), TYPE_BGRA_8, INTENT_PERCEPTUAL, 0)
             : nullptr,
      &cmsDeleteTransform};
}

// Colours of print are stored inverted, as cyan, magenta, yellow and black, where 255 is no ink.
QRgb ink_to_light(QRgb ink) {
  // The bytes C, M, Y, K lie where a QRgb has blue, green, red and alpha. Cyan 255, magenta 128,
  // yellow 0 and black 128 give red 128, green 64, blue 0.
  const int black = qAlpha(ink);
  return qRgb(qBlue(ink) * black / 255, qGreen(ink) * black / 255, qRed(ink) * black / 255);
}

void ink_to_light(QImage& image, const QByteArray& profile) {
  const Transform transform = ink_transform(profile);
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    if (transform) {
      cmsDoTransform(transform.get(), line, line, cmsUInt32Number(image.width()));
      // The transform leaves the fourth byte alone, which still holds black, but RGB32 wants 255
      // there.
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
    // The profile lies in APP2 markers, which are dropped unless this is asked for before the
    // header is read.
    jpeg_save_markers(&jpeg, JPEG_APP0 + 2, 0xFFFF);
    jpeg_read_header(&jpeg, TRUE);
    jpeg_read_icc_profile(&jpeg, &profile, &profile_size);
    jpeg.scale_num = eighths(jpeg, wanted);
    jpeg.scale_denom = 8;
    // The library doesn't turn CMYK into RGB, so ink comes out as it is. Both kinds take four
    // bytes a pixel, as RGB32 does.
    jpeg.out_color_space = jpeg.num_components == 4 ? JCS_CMYK : JCS_EXT_BGRA;
    jpeg_start_decompress(&jpeg);
  });
  const QByteArray colours(reinterpret_cast<const char*>(profile), static_cast<qsizetype>(profile_size));
  // Freed before the check, because a later step may have failed after the profile was read.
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

// Lives on the heap and stays there, because jpeg keeps pointers to output and to its own errors.
struct JpegWriter::Data {
  // The library asks for more room whenever it has filled what it got.
  struct Output : jpeg_destination_mgr {
    Output() : jpeg_destination_mgr() {
      init_destination = [](j_compress_ptr jpeg) { of(jpeg).grow(); };
      empty_output_buffer = [](j_compress_ptr jpeg) -> boolean { return of(jpeg).grow(), TRUE; };
      term_destination = [](j_compress_ptr jpeg) {
        of(jpeg).bytes.resize(of(jpeg).bytes.size() - jpeg->dest->free_in_buffer);
      };
    }
    static Output& of(j_compress_ptr jpeg) { return *static_cast<Output*>(jpeg->dest); }
    // Called at the start and whenever the buffer is full to its last byte: 65536 bytes, then
    // 131072. Resizing may move them, so the pointer is set anew.
    void grow() {
      const std::size_t full = bytes.size();
      bytes.resize(std::max<std::size_t>(2 * full, 1 << 16));
      next_output_byte = reinterpret_cast<JOCTET*>(bytes.data() + full);
      free_in_buffer = bytes.size() - full;
    }
    Bytes bytes{};
  };

  Output output{};
  Codec<jpeg_compress_struct> jpeg{};
  bool good = false;
};

JpegWriter::JpegWriter(QSize size, const JpegLook& look, const QByteArray& colour_profile)
    : data_(std::make_unique<Data>()) {
  // The best code is found only when all pixels are in memory, so larger pictures do without it.
  constexpr qint64 most_kept = 64'000'000;
  auto& jpeg = data_->jpeg;
  data_->good = jpeg.errors.none_in([&] {
    jpeg_create_compress(&jpeg);
    jpeg.dest = &data_->output;
    jpeg.image_width = JDIMENSION(size.width());
    jpeg.image_height = JDIMENSION(size.height());
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&jpeg);
    // These choices follow jpeg_set_defaults, which would reset them, and the sampling factors
    // follow jpeg_set_colorspace, which sets them as well.
    if (look.grey) jpeg_set_colorspace(&jpeg, JCS_GRAYSCALE);
    jpeg_set_quality(&jpeg, look.quality, TRUE);
    jpeg.smoothing_factor = look.smoothing;
    jpeg.optimize_coding = look.optimal_code && qint64(size.width()) * size.height() <= most_kept;
    if (look.fine_colour) jpeg.comp_info[0].h_samp_factor = jpeg.comp_info[0].v_samp_factor = 1;
    jpeg_start_compress(&jpeg, TRUE);
    if (!colour_profile.isEmpty())
      jpeg_write_icc_profile(&jpeg, reinterpret_cast<const JOCTET*>(colour_profile.data()),
                             unsigned(colour_profile.size()));
  });
}

JpegWriter::~JpegWriter() = default;

// Each line must be as wide as the size given to the constructor, since the library reads that
// many pixels.
void JpegWriter::write(const QImage& lines) {
  auto& jpeg = data_->jpeg;
  data_->good = data_->good && jpeg.errors.none_in([&] {
    for (int y = 0; y < lines.height(); ++y) {
      JSAMPROW line = const_cast<JSAMPROW>(lines.constScanLine(y));
      jpeg_write_scanlines(&jpeg, &line, 1);
    }
  });
}

// Too few lines count as an error here and give an empty result. The bytes are moved out, so this
// is called once.
Bytes JpegWriter::finish() {
  auto& jpeg = data_->jpeg;
  const bool written = data_->good && jpeg.errors.none_in([&] { jpeg_finish_compress(&jpeg); });
  return written ? std::move(data_->output.bytes) : Bytes();
}

Bytes write_jpeg(const QImage& picture, int quality) {
  const QImage image = picture.convertToFormat(QImage::Format_RGB32);
  JpegWriter writer(image.size(), {.quality = quality, .fine_colour = quality >= 90},
                    image.colorSpace().iccProfile());
  writer.write(image);
  return writer.finish();
}
