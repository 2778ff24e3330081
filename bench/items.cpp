// An item of 60 pictures, with 100 ms between request and answer, against one curl process.
//   build/release/bench/bench_items
#include <benchmark/benchmark.h>

#include "bench/curl_process.h"
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

namespace {

// The marks here must match those in the page that SlowShop builds, or no pictures are found.
const Site shop{.key = "bench",
                .main_pictures = [](Item& item) { return pictures(piece(item.page, "<main>", "</main>")); },
                .description = [](Item& item) { return piece(item.page, "<text>", "</text>"); }};

struct SlowShop : TestShop {
  SlowShop() {
    Text main, description;
    // Pictures 0 to 9 go to the main part and the other 50 to the description. `addresses` keeps
    // all 60 for curl.
    for (int i = 0; i < 60; ++i) {
      const Text address = "http://img.example.com/" + std::to_string(i) + "_800x800.jpg";
      addresses.push_back(address);
      (i < 10 ? main : description) += "<img src=\"" + address + "\">";
    }
    page("www.example.com/item", "item<main>" + main + "</main><text>" + description + "</text>");
    set_latency(std::chrono::milliseconds(100));
  }
  std::vector<Text> addresses;
};

void item(benchmark::State& state) {
  SlowShop slow;
  ItemWorld world;
  world.wishes.options.filter_duplicates = true;
  for (auto _ : state) {
    // Anything but 60 new files marks the run as failed, so the time of an incomplete item doesn't
    // pass for a result.
    if (world.run(shop, "http://www.example.com/item").new_files != 60) state.SkipWithError("not whole");
  }
}

// Curl gets the picture addresses ready-made, so unlike the client it neither fetches nor reads
// the item's page.
void curl_process(benchmark::State& state) {
  const SlowShop slow;
  const TemporaryFolder folder;
  int round = 0;
  for (auto _ : state)
    if (!fetch_with_curl(slow.addresses, folder / std::to_string(++round)))
      state.SkipWithError("curl failed");
}

}  // namespace

// Real time counts, since waiting for a slow answer takes hardly any CPU time.
BENCHMARK(item)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(curl_process)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
