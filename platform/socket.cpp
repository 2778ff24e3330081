#include "platform/socket.h"

#include <curl/curl.h>

#include <memory>

#include "platform/release.h"
#include "platform/test_hosts.h"

namespace {

int end_when_stopped(void* stop, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
  return static_cast<std::stop_token*>(stop)->stop_requested();
}

}  // namespace

bool send_text(const Text& host, int port, View text, std::stop_token stop) {
  const std::unique_ptr<CURL, Release<curl_easy_cleanup>> owner(curl_easy_init());
  CURL* easy = owner.get();
  const auto test = test_hosts();
  const std::unique_ptr<curl_slist, Release<curl_slist_free_all>> test_host(
      test ? curl_slist_append(nullptr, ("::127.0.0.1:" + test->http_port).c_str()) : nullptr);
  curl_easy_setopt(easy, CURLOPT_URL, ("http://" + host).c_str());
  curl_easy_setopt(easy, CURLOPT_PORT, static_cast<long>(port));
  curl_easy_setopt(easy, CURLOPT_CONNECT_TO, test_host.get());
  curl_easy_setopt(easy, CURLOPT_PROXY, "");
  curl_easy_setopt(easy, CURLOPT_CONNECT_ONLY, 1L);
  curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT, 15L);
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(easy, CURLOPT_NOPROGRESS, 0L);
  curl_easy_setopt(easy, CURLOPT_XFERINFODATA, &stop);
  curl_easy_setopt(easy, CURLOPT_XFERINFOFUNCTION, end_when_stopped);
  std::size_t sent = 0;
  return curl_easy_perform(easy) == CURLE_OK &&
         curl_easy_send(easy, text.data(), text.size(), &sent) == CURLE_OK && sent == text.size();
}
