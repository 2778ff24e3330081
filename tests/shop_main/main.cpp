// Serves the pages of tests/shops, so that the program can be clicked through without the internet.
#include <signal.h>

#include <iostream>

#include "tests/support/test_shop.h"

int main(int count, char** arguments) {
  sigset_t ending;
  sigemptyset(&ending);
  sigaddset(&ending, SIGINT);
  sigaddset(&ending, SIGTERM);
  sigprocmask(SIG_BLOCK, &ending, nullptr);

  TestShop shop(count > 1 ? arguments[1] : "");
  shop.set_log(std::cout);
  std::cout << "Start Kolvane in another terminal with\n  KOLVANE_TEST_SHOP=" << shop.environment()
            << " ./run\nCtrl+C ends the shop. Requests:" << std::endl;
  int signal = 0;
  sigwait(&ending, &signal);
}
