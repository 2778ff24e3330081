// A list of 20,000 links, as the seller's desk holds it: each of these happens while the user waits.
#include <benchmark/benchmark.h>

#include "app/batch/link_list.h"
#include "sites/routes.h"

namespace {

// The ids count up from 600000000000, so no two links are the same. Each line ends as in Windows
// text.
Text long_list(int links) {
  Text list;
  for (int i = 0; i < links; ++i)
    list += "https://detail.tmall.com/item.htm?spm=a220m.1000858&id=" + std::to_string(600'000'000'000 + i) +
            "\r\n";
  return list;
}

void tidy(benchmark::State& state) {
  const Text list = long_list(static_cast<int>(state.range(0)));
  // DoNotOptimize keeps the compiler from dropping a call whose result nobody uses.
  for (auto _ : state) benchmark::DoNotOptimize(tidy_list(list));
}
BENCHMARK(tidy)->Arg(5'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

void paste_links(benchmark::State& state) {
  const Text list = long_list(static_cast<int>(state.range(0)));
  // Both arguments come from the same list, so the links are looked for where they already stand.
  for (auto _ : state) benchmark::DoNotOptimize(missing_links(list, links_in(lines_in(list))));
}
BENCHMARK(paste_links)->Arg(20'000)->Unit(benchmark::kMillisecond);

// The source of a page, where all stands on one line.
void paste_page(benchmark::State& state) {
  Text page;
  for (const Text& link : lines(long_list(static_cast<int>(state.range(0)))))
    page += "<a href=\"" + link + "\">裙子</a>";
  for (auto _ : state) benchmark::DoNotOptimize(lines_in(page));
}
BENCHMARK(paste_page)->Arg(20'000)->Unit(benchmark::kMillisecond);

void item_addresses(benchmark::State& state) {
  // The list is split before the timing begins. One iteration handles all links: 20 ms for 20,000
  // would be 1 µs for each.
  const std::vector<Text> links = lines(long_list(static_cast<int>(state.range(0))));
  for (auto _ : state)
    for (const Text& link : links) benchmark::DoNotOptimize(item_address(link));
}
BENCHMARK(item_addresses)->Arg(20'000)->Unit(benchmark::kMillisecond);

void tell_shops(benchmark::State& state) {
  // A single link, so this time is per link and not per list.
  const Text link = long_list(1);
  for (auto _ : state) benchmark::DoNotOptimize(job_for(link, true));
}
BENCHMARK(tell_shops);

}  // namespace

BENCHMARK_MAIN();
