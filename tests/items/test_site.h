#pragma once
// A made-up shop whose pages the tests write themselves.
#include "tests/support/item_world.h"
#include "tests/support/test_shop.h"

inline Site test_site() {
  return {.key = "test",
          .prepare = [](Item& item) { item.id = piece(item.link, "id=", "&"); },
          .read_page = [](Item& item) { item.title = piece(item.page, "<title>", "</title>"); },
          .main_pictures = [](Item& item) { return pictures(piece(item.page, "<main>", "</main>")); },
          .sku_pictures =
              [](Item& item) {
                return pictures(piece(item.page, "<colours>", "</colours>"), {.name = {.begin = "title=\""}});
              },
          .description = [](Item& item) { return piece(item.page, "<text>", "</text>"); }};
}

inline Text test_page(View title, View main, View colours = {}, View description = {}) {
  return "测试商店<title>" + Text(title) + "</title><main>" + Text(main) + "</main><colours>" +
         Text(colours) + "</colours><text>" + Text(description) + "</text>";
}
