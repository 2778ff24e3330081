// A photo of 4000 × 3000 pixels to 800 wide, with a text mark and a logo. What others need for the resizing
// alone, after a first start:
//   /usr/bin/time -v convert /tmp/kolvane-photo.jpg -resize 800 /tmp/small.jpg
//   /usr/bin/time -v vipsthumbnail /tmp/kolvane-photo.jpg -s 800 -o /tmp/small.jpg
#include "toolkit/picture.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QGuiApplication>

#include "bench/photo.h"
#include "toolkit/watermark_settings.h"

namespace {

void mark_and_resize(benchmark::State& state) {
  const Bytes file = read_file(photo()).value();
  WatermarkSettings settings;
  settings.text_left = "达令 Kolvane";
  for ([[maybe_unused]] auto _ : state) {
    auto picture = Picture::read(file).value();
    picture.apply_text_watermark(settings, {});
    picture.apply_picture_watermark(settings);
    picture.resize_to_width(800);
    benchmark::DoNotOptimize(picture.bytes());
  }
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
}
BENCHMARK(mark_and_resize)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** arguments) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(count, arguments);
  benchmark::Initialize(&count, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
