// Memory after many hidden pages, of this process and the browser's own ones:
//   QT_QPA_PLATFORM=offscreen build/release/bench/bench_pages
#include <QApplication>
#include <fstream>
#include <iostream>
#include <thread>

#include "platform/browser/page_service.h"
#include "platform/browser/setup.h"
#include "platform/http.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/test_shop.h"

namespace {

// Pages of memory in use, with shared ones counted in each process that holds them.
long memory_in_mb(pid_t process) {
  // Adds up a process and, by recursion, all its descendants.
  const Path folder = "/proc/" + std::to_string(process);
  // The first two numbers in statm are the total and the resident size, both in pages. With pages
  // of 4096 bytes, 25,600 resident ones are 100 MB.
  long size = 0, resident = 0;
  std::ifstream(folder / "statm") >> size >> resident;
  long sum = resident * sysconf(_SC_PAGESIZE) / 1024 / 1024;
  // Linux lists children under the thread that started them, so the main thread's list alone could
  // miss some.
  for (const auto& thread : std::filesystem::directory_iterator(folder / "task")) {
    std::ifstream children(thread.path() / "children");
    for (pid_t child = 0; children >> child;) sum += memory_in_mb(child);
  }
  return sum;
}

void ask_for_pages(Pages& pages) {
  const auto begin = std::chrono::steady_clock::now();
  for (int number = 1; number <= 200; ++number) {
    pages.forget();  // as between two links of a batch
    // Each page has a host of its own, so the browser meets 200 different sites.
    const Text address = "http://www.shop" + std::to_string(number) + ".com/item.html";
    const BrowserPage page = pages.get({address, {.settle = std::chrono::milliseconds(100)}}, {});
    if (page.end != BrowserPage::End::ready) std::cout << "page " << number << " did not come\n";
    // Reports after 10, 50, 100, 150 and 200 pages. The time runs from the first page on.
    if (number != 10 && number % 50 != 0) continue;
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
    std::cout << number << " pages: " << memory_in_mb(getpid()) << " MB, " << time.count() << " s"
              << std::endl;
  }
}

}  // namespace

int main(int argc, char** argv) {
  TestShop shop;
  Text page = "<meta charset=utf-8><title>连衣裙</title><script>document.cookie = 'seen=1'</script>";
  for (int i = 0; i < 4; ++i) page += "<p>商品详情<img src=/" + std::to_string(i) + "_800x800.jpg>";
  for (int i = 1; i <= 200; ++i) shop.page("www.shop" + std::to_string(i) + ".com/item.html", page);
  prepare_browser();
  QApplication application(argc, argv);
  // Otherwise the closing of a last window could end the event loop before all pages were asked
  // for.
  QApplication::setQuitOnLastWindowClosed(false);
  const TemporaryFolder folder;
  const auto http = make_http();
  PageService pages(http->cookies(), {.folder = folder / "browser"});
  // The pages are asked for on a second thread, so the main one is free to run the event loop. As
  // the last object declared, the thread is joined before the pages, the client and the shop are
  // destroyed.
  std::jthread worker([&] {
    ask_for_pages(pages);
    // A queued call waits for the event loop, so it works even if the worker is done before exec()
    // begins.
    QMetaObject::invokeMethod(&application, &QApplication::quit, Qt::QueuedConnection);
  });
  return QApplication::exec();
}
