#pragma once
// Keeps pages of the internet away from this machine and its network, as the HTTP client does.
#include <QWebEngineUrlRequestInterceptor>
#include <future>

#include "platform/text_codec.h"

class Fence final : public QWebEngineUrlRequestInterceptor {
 public:
  using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
  void interceptRequest(QWebEngineUrlRequestInfo&) override;

 private:
  bool name_leads_here(const Text& host);

  std::future<bool> answer_;  // whether the latest name that was looked up leads here
};
