// Cuts, replaces and splits over a page of 5 MB beside memmem, and the link list.
#include "toolkit/text.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstring>

#include "toolkit/encoding.h"

namespace {

// Holds each searched mark, "<li " and "=\"//", exactly once, so the searches that go by row or by
// cut find one hit per row.
constexpr View row =
    "<li class=\"item\" data-id=\"12345\"><a href=\"//shop.example/1.html\">新款女鞋 Shoe</a></li>\r\n";

const Text& page() {
  // Built on the first call and kept, so the benchmarks share one page. Whole rows are added until
  // it has at least 5,000,000 bytes.
  static const Text text = [] {
    Text made;
    while (made.size() < 5'000'000) made += row;
    // The only title stands behind the last row, so a search for it has to pass the whole page
    // first.
    return made + "<title>达令</title>";
  }();
  return text;
}

// Gives the offset from the start of `text`, not from `from`. `from` must not be larger than the
// text, or the unsigned subtraction wraps round to a huge length.
std::size_t next(View text, View what, std::size_t from) {
  const void* hit = memmem(text.data() + from, text.size() - from, what.data(), what.size());
  return hit ? static_cast<std::size_t>(static_cast<const char*>(hit) - text.data()) : View::npos;
}

// The bare searches that a cut of every such piece needs; with one mark, a split or a replace.
std::size_t memmem_all(View text, View begin, View end = {}) {
  std::size_t count = 0;
  // Each search goes on behind the previous hit, so hits don't overlap.
  for (std::size_t at = 0; (at = next(text, begin, at)) != View::npos; ++count) {
    at += begin.size();
    // The end's position is not used to move on. DoNotOptimize keeps the compiler from dropping a
    // search whose result nobody reads.
    if (!end.empty()) benchmark::DoNotOptimize(next(text, end, at));
  }
  return count;
}

void memmem_far(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(next(page(), "<title>", 0));
}
void find_far(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(find(page(), "<title>"));
}
// The page has no "<ul", so this measures a search that ends without a hit.
void find_last_far(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(find_last(page(), "<ul"));
}
void cut_any_case_far(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(text_between_markers(page(), "<title>", "</title>"));
}

void memmem_every_row(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(memmem_all(page(), "<li "));
}
void memmem_every_cut(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(memmem_all(page(), "=\"//", "\""));
}
void cut_all(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(cut_all_between_markers(page(), "=\"//", "\""));
}
void split_rows(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(split(page(), "<li "));
}
void replace_rows(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(replace(page(), "<li ", "<p "));
}

void decode_utf8_page(benchmark::State& state) {
  // Made before the loop, so that only the decoding is timed.
  const Bytes utf8 = page();
  for (auto _ : state) benchmark::DoNotOptimize(page_bytes_to_text(utf8));
}

void remove_duplicate_links(benchmark::State& state) {
  Text links;
  for (std::int64_t i = 0; i < state.range(0); ++i)
    links +=
        "http://item.shop.example/item.htm?id=" + std::to_string(600'000'000 + i * 7 % (state.range(0) / 2)) +
        "\r\n";
  for (auto _ : state) benchmark::DoNotOptimize(remove_duplicate_lines(links));
}

BENCHMARK(memmem_far)->Unit(benchmark::kMicrosecond);
BENCHMARK(find_far)->Unit(benchmark::kMicrosecond);
BENCHMARK(find_last_far)->Unit(benchmark::kMicrosecond);
BENCHMARK(cut_any_case_far)->Unit(benchmark::kMicrosecond);
BENCHMARK(memmem_every_row)->Unit(benchmark::kMicrosecond);
BENCHMARK(memmem_every_cut)->Unit(benchmark::kMicrosecond);
BENCHMARK(cut_all)->Unit(benchmark::kMicrosecond);
BENCHMARK(split_rows)->Unit(benchmark::kMicrosecond);
BENCHMARK(replace_rows)->Unit(benchmark::kMicrosecond);
BENCHMARK(decode_utf8_page)->Unit(benchmark::kMicrosecond);
// The argument is the number of lines. Two sizes, ten times apart, show whether the time grows
// faster than the list.
BENCHMARK(remove_duplicate_links)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** arguments) {
  // Large blocks stay with the program between runs, or fresh pages from the system would be most of the
  // time.
  mallopt(M_MMAP_THRESHOLD, 1 << 30);
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  benchmark::Initialize(&count, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
