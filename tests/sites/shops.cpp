// Shops whose pages come with plain requests. tests/README.md tells how to add one.
#include "tests/support/whole_item.h"

namespace {

class Shops : public testing::TestWithParam<std::string> {};

TEST_P(Shops, ItemComesWhole) {
  const TestShop shop(GetParam());
  ItemWorld world;
  expect_whole_item(shops() / GetParam() / "expected.txt", shop, world,
                    [&](const Worker& worker, const Text& link) { return world.run(worker, link); });
}

INSTANTIATE_TEST_SUITE_P(All, Shops, testing::ValuesIn(shops_with("expected.txt")),
                         [](const auto& info) { return info.param; });

}  // namespace
