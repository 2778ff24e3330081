#include "tests/support/test_picture.h"

#include <jpeglib.h>

#include <cstdio>  // jpeglib.h lacks it
#include <functional>
#include <vector>

Bytes test_picture(int width, int height, View name) {
  jpeg_compress_struct jpeg{};
  jpeg_error_mgr errors{};
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  unsigned char* data = nullptr;
  unsigned long size = 0;
  jpeg_mem_dest(&jpeg, &data, &size);
  jpeg.image_width = static_cast<JDIMENSION>(width);
  jpeg.image_height = static_cast<JDIMENSION>(height);
  jpeg.input_components = 3;
  jpeg.in_color_space = JCS_RGB;
  jpeg_set_defaults(&jpeg);
  jpeg_start_compress(&jpeg, TRUE);
  jpeg_write_marker(&jpeg, JPEG_COM, reinterpret_cast<const JOCTET*>(name.data()),
                    static_cast<unsigned>(name.size()));

  const std::size_t colour = std::hash<View>()(name);
  std::vector<JSAMPLE> row;
  for (int x = 0; x < width; ++x) {
    for (const int shift : {0, 8, 16}) row.push_back(static_cast<JSAMPLE>(colour >> shift));
  }
  for (JSAMPROW line = row.data(); jpeg.next_scanline < jpeg.image_height;)
    jpeg_write_scanlines(&jpeg, &line, 1);
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  const Bytes bytes(reinterpret_cast<const char*>(data), size);
  std::free(data);
  return bytes;
}
