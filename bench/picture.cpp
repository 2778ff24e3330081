// A photo of 4000 × 3000 pixels to 800 wide, with a text mark and a logo. The photo is made at the first
// start and stays in the temporary folder; a second start then shows what others need for the resizing alone:
//   /usr/bin/time -v convert /tmp/kolvane-photo.jpg -resize 800 /tmp/small.jpg
//   /usr/bin/time -v vipsthumbnail /tmp/kolvane-photo.jpg -s 800 -o /tmp/small.jpg
#include "toolkit/picture.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QGuiApplication>
#include <QImage>
#include <cmath>
#include <random>

#include "toolkit/watermark_settings.h"

namespace {

QImage made_photo() {
  QImage image(4000, 3000, QImage::Format_RGB32);
  std::minstd_rand noise;
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); ++x) {
      const auto wave = [&](double length) {
        return static_cast<int>(120 + 100 * std::sin(x / length) * std::cos(y / length)) + int(noise() % 16);
      };
      line[x] = qRgb(wave(37), wave(90), wave(211));
    }
  }
  return image;
}

Bytes photo() {
  const Path file = std::filesystem::temp_directory_path() / "kolvane-photo.jpg";
  if (!std::filesystem::exists(file)) made_photo().save(QString::fromStdString(file.native()), "jpeg", 90);
  return read_file(file).value();
}

void mark_and_resize(benchmark::State& state) {
  const Bytes file = photo();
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
