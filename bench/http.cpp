// 200 small files from the test shop: the client against one curl process with kept connections.
//   build/release/bench/bench_http
#include "platform/http.h"

#include <benchmark/benchmark.h>

#include <atomic>
#include <thread>

#include "bench/curl_process.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_shop.h"

namespace {

constexpr int files = 200;

// The number in the query makes 200 different addresses out of one picture.
Text address(int scheme, int number) {
  return Text(scheme ? "https" : "http") + "://img.example.com/picture.jpg?n=" + std::to_string(number);
}

struct Shop : TestShop {
  Shop() { answer("img.example.com/picture.jpg", {.body = Bytes(20'000, '\xD8')}); }
};

// `workers` threads share the addresses; without a folder the bodies stay in memory.
void fetch_all(benchmark::State& state, int workers, const TemporaryFolder* folder) {
  Shop shop;
  int round = 0;
  for (auto _ : state) {
    const Path place = folder ? *folder / std::to_string(++round) : Path();
    // Each round makes a new client, so it pays for opening its connections, as each new curl
    // process does.
    const auto http = make_http();
    std::atomic<int> next = 0, fetched = 0;
    const auto work = [&] {
      // The shared counter gives each number to one thread only. A thread ends when it draws 200
      // or more.
      for (int i; (i = next++) < files;) {
        const Path file = place / std::to_string(i);
        const Request request{.url = address(static_cast<int>(state.range(0)), i)};
        fetched += http->send(request, {}, folder ? &file : nullptr).ok();
      }
    };
    std::vector<std::jthread> others;
    // Counting starts at 1 because the calling thread works too: four workers are three new
    // threads and this one.
    for (int worker = 1; worker < workers; ++worker) others.emplace_back(work);
    work();
    // Clearing joins the threads. Before that, `fetched` could still grow and the comparison would
    // come too early.
    others.clear();
    if (fetched != files) state.SkipWithError("no answer");
  }
}

void client_in_memory(benchmark::State& state) {
  fetch_all(state, 1, nullptr);
}

void client_into_files(benchmark::State& state) {
  const TemporaryFolder folder;
  fetch_all(state, 1, &folder);
}

void client_into_files_four_at_a_time(benchmark::State& state) {
  const TemporaryFolder folder;
  fetch_all(state, 4, &folder);
}

void curl_process(benchmark::State& state) {
  Shop shop;
  TemporaryFolder folder;
  std::vector<Text> addresses;
  // The addresses are built before the timed loop, so only curl's work and the writing of its list
  // are measured.
  for (int i = 0; i < files; ++i) addresses.push_back(address(static_cast<int>(state.range(0)), i));
  int round = 0;
  for (auto _ : state)
    if (!fetch_with_curl(addresses, folder / std::to_string(++round))) state.SkipWithError("curl failed");
}

}  // namespace

// The argument picks the scheme in address(): 0 is http, 1 is https. Real time is needed because
// much of the work happens in other threads or in the curl process, which the main thread's CPU
// time leaves out.
#define COMPARED(run) \
  BENCHMARK(run)->ArgName("https")->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond)
COMPARED(client_in_memory);
COMPARED(client_into_files);
COMPARED(client_into_files_four_at_a_time);
COMPARED(curl_process);
BENCHMARK_MAIN();
