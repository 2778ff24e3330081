/*
 * Compresses a single row of one colour again and again into a JPEG in memory, and puts the name
 * into a JPEG comment. So two names give different bytes even if their colours are equal.
 */
#include "tests/support/test_picture.h"

#include <jpeglib.h>

#include <cstdio>  // jpeglib.h lacks it
#include <functional>
#include <vector>

namespace {

Bytes one_colour(int width, int height, J_COLOR_SPACE space, const std::vector<JSAMPLE>& colour,
                 View comment) {
  jpeg_compress_struct jpeg{};
  jpeg_error_mgr errors{};
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  unsigned char* data = nullptr;
  unsigned long size = 0;
  // The library allocates the buffer and sets data and size by the time compression finishes; the
  // caller frees it.
  jpeg_mem_dest(&jpeg, &data, &size);
  jpeg.image_width = static_cast<JDIMENSION>(width);
  jpeg.image_height = static_cast<JDIMENSION>(height);
  jpeg.input_components = static_cast<int>(colour.size());
  jpeg.in_color_space = space;
  jpeg_set_defaults(&jpeg);
  jpeg_start_compress(&jpeg, TRUE);
  // A marker must come after the start and before the first row.
  jpeg_write_marker(&jpeg, JPEG_COM, reinterpret_cast<const JOCTET*>(comment.data()),
                    static_cast<unsigned>(comment.size()));

  std::vector<JSAMPLE> row;
  for (int x = 0; x < width; ++x) row.insert(row.end(), colour.begin(), colour.end());
  for (JSAMPROW line = row.data(); jpeg.next_scanline < jpeg.image_height;)
    jpeg_write_scanlines(&jpeg, &line, 1);
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  const Bytes bytes(reinterpret_cast<const char*>(data), size);
  std::free(data);
  return bytes;
}

}  // namespace

Bytes test_picture(int width, int height, View name) {
  // The low three bytes of the hash: 0x12AB34 gives red 0x34, green 0xAB, blue 0x12.
  const std::size_t colour = std::hash<View>()(name);
  return one_colour(width, height, JCS_RGB, {JSAMPLE(colour), JSAMPLE(colour >> 8), JSAMPLE(colour >> 16)},
                    name);
}

Bytes test_picture_in_red_ink(int width, int height) {
  // No cyan and no black, but full magenta and yellow, make red.
  return one_colour(width, height, JCS_CMYK, {255, 0, 0, 255}, {});  // stored inverted: 0 is full ink
}
