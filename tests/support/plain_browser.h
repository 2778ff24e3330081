#pragma once
// A browser that runs no scripts, before a user who never helps. Make a TestShop first.
#include "platform/browser/pages.h"
#include "platform/http.h"
#include "toolkit/encoding.h"
#include "toolkit/text.h"

// What a list shows once its button was pressed lies at its address with "number=2".
inline BrowserPage plain_page(Http& http, const PageRequest& request, std::stop_token stop) {
  if (request.number > 1 && !request.profile.pager.items) return {.end = BrowserPage::End::no_such_page};
  const Text number = request.number == 1 ? "" : "number=" + std::to_string(request.number);
  const View joint = number.empty() ? "" : contains(request.address, "?") ? "&" : "?";
  const Answer answer = http.send({.url = request.address + Text(joint) + number}, stop);
  if (request.number > 1 && answer.gone()) return {.end = BrowserPage::End::no_such_page};
  if (answer.end != Answer::End::whole) return {.end = BrowserPage::End::unreachable};
  const Text page = page_bytes_to_text(answer.body, answer.type);
  const PageProfile& profile = request.profile;
  if (profile.ready ? profile.ready(page) : !profile.wants_user(page))
    return {BrowserPage::End::ready, page, answer.url, answer.status, true};
  return {.end = profile.wants_user(page) ? BrowserPage::End::closed : BrowserPage::End::timed_out};
}
