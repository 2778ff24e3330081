#include "platform/browser/fence.h"

#include <netdb.h>

#include <QWebEngineNavigationRequest>
#include <memory>
#include <thread>

#include "platform/own_network.h"
#include "platform/release.h"

using namespace std::chrono_literals;

namespace {

using Share = PageFence::Share;

Share share_in_own_network(const Text& host) {
  addrinfo* first = nullptr;
  if (::getaddrinfo(host.c_str(), nullptr, nullptr, &first) != 0) return Share::none;
  const std::unique_ptr<addrinfo, Release<::freeaddrinfo>> owner(first);
  int own = 0, others = 0;
  for (const addrinfo* one = first; one; one = one->ai_next) {
    char address[NI_MAXHOST] = "";
    ::getnameinfo(one->ai_addr, one->ai_addrlen, address, sizeof address, nullptr, 0, NI_NUMERICHOST);
    ++(in_own_network(address) ? own : others);
  }
  return own == 0 ? Share::none : others == 0 ? Share::all : Share::some;
}

bool names_own_network(const QUrl& address) {
  return in_own_network(address.host().toStdString());
}

}  // namespace

// Names aren't looked up: the browser itself lets no page without encryption fetch pictures or scripts from
// this network. A request that is redirected here may have arrived already; then only its answer is kept from
// the page.
void Fence::interceptRequest(QWebEngineUrlRequestInfo& request) {
  const bool is_page = request.resourceType() == QWebEngineUrlRequestInfo::ResourceTypeMainFrame ||
                       request.resourceType() == QWebEngineUrlRequestInfo::ResourceTypeSubFrame;
  // The page's own interceptor sees only requests that this one doesn't block.
  if (!is_page && names_own_network(request.requestUrl()) && !names_own_network(request.firstPartyUrl()))
    request.block(true);
}

PageFence::PageFence(QWebEnginePage& page) : QObject(&page) {
  connect(&page, &QWebEnginePage::navigationRequested, this, [&](QWebEngineNavigationRequest& request) {
    const QUrl from = page.url();  // an address that the user names stands there already
    if (request.url().host() == from.host() || share_here(request.url()) == Share::none ||
        share_here(from) == Share::all)
      return;
    request.reject();
    // Whoever waits for the page would wait for ever: it stays as it was.
    if (request.isMainFrame()) page.setUrl(QUrl(QStringLiteral("chrome://network-error/-20")));
  });
}

// The system's search for a name can't be ended, so a page waits for it no longer than a second. Behind a
// proxy the search may find nothing. In both cases the page is let through.
Share PageFence::share_here(const QUrl& address) {
  if (names_own_network(address)) return Share::all;
  const auto has_answer = [this](auto wait) { return answer_.wait_for(wait) == std::future_status::ready; };
  if (answer_.valid() && !has_answer(0s)) return Share::none;
  std::packaged_task<Share()> question(
      [host = address.host().toStdString()] { return share_in_own_network(host); });
  answer_ = question.get_future();
  std::thread(std::move(question)).detach();
  return has_answer(1s) ? answer_.get() : Share::none;
}
