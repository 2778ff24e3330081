// Shops whose pages come with plain requests. tests/README.md tells how to add one.
#include "tests/support/whole_item.h"

namespace {

// Only addresses that stand in a page are asked without the user's login.
class Client : public Http {
 public:
  Answer send(const Request& request, std::stop_token stop, const Path* into) override {
    const Answer answer = http_->send(request, stop, into);
    const std::lock_guard lock(mutex_);
    const bool with_login = request.url.is_own || request.media || request.page.empty();
    EXPECT_TRUE(with_login || contains(pages_, last_part(request.url)))
        << "The shop builds this question itself: keep it as an Address. " << request.url;
    if (!request.media) pages_ += answer.body;
    return answer;
  }
  CookieJar& cookies() override { return http_->cookies(); }

 private:
  const std::unique_ptr<Http> http_ = make_http();
  std::mutex mutex_;
  Text pages_;
};

class Shops : public testing::TestWithParam<std::string> {};

TEST_P(Shops, ItemComesWhole) {
  const TestShop shop(GetParam());
  ItemWorld world;
  world.http = std::make_shared<Client>();
  expect_whole_item(shops() / GetParam() / "expected.txt", shop, world,
                    [&](const Worker& worker, const Text& link) { return world.run(worker, link); });
}

// The first answer is none, with status 200.
struct BusyAtFirst : Http {
  Answer send(const Request& request, std::stop_token stop, const std::filesystem::path* into) override {
    if (std::exchange(busy, false)) return {.status = 200, .url = request.url, .body = "<script></script>…"};
    return http->send(request, stop, into);
  }
  CookieJar& cookies() override { return http->cookies(); }
  bool busy = true;
  const std::unique_ptr<Http> http = make_http();
};

TEST_P(Shops, ABusyPageIsAskedForAgain) {
  const TestShop shop(GetParam());
  ItemWorld world;
  world.http = std::make_shared<BusyAtFirst>();
  expect_whole_item(shops() / GetParam() / "expected.txt", shop, world,
                    [&](const Worker& worker, const Text& link) { return world.run(worker, link); });
}

INSTANTIATE_TEST_SUITE_P(All, Shops, testing::ValuesIn(shops_with("expected.txt")),
                         [](const auto& info) { return info.param; });

}  // namespace
