// Fifty photos of 4000 × 3000 pixels, joined and cut into slices of 900 lines: as large as they are, and at
// the width of a shop's page. What others need for the same, after a first start:
//   cd /tmp; mkdir slices; photos=$(yes kolvane-photo.jpg | head -50)
//   /usr/bin/time -v convert $photos -append +repage -crop 4000x900 -quality 75 slices/%d.jpg
//   /usr/bin/time -v convert $photos -resize 750 -append +repage -crop 750x900 -quality 75 slices/%d.jpg
#include "toolkit/long_picture.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "bench/photo.h"

namespace {

void join_and_cut(benchmark::State& state) {
  const QSize size = scaled_to_width({4000, 3000}, static_cast<int>(state.range(0)));
  LongPicture picture{.pictures = std::vector<StackedPicture>(50, {.file = photo(), .size = size}),
                      .canvas = {size.width(), 50 * size.height()},
                      .look = {.optimal_code = true}};
  picture.slices = equal_slices(picture.canvas.height(), 900);
  const Path folder = std::filesystem::temp_directory_path() / "kolvane-slices";
  for ([[maybe_unused]] auto _ : state)
    if (save_long_picture(picture, folder, "slice", [](int) {}, {})) state.SkipWithError("not saved");
  std::filesystem::remove_all(folder);
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(join_and_cut)->Arg(750)->Arg(4000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
