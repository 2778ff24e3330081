#pragma once
// Pages of the internet must not lead to this machine or its network, as in the HTTP client.
#include <QWebEngineUrlRequestInterceptor>
#include <future>

#include "platform/text_codec.h"

class Fence final : public QWebEngineUrlRequestInterceptor {
 public:
  using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
  void interceptRequest(QWebEngineUrlRequestInfo&) override;

 private:
  bool name_leads_here(const Text& host);

  std::future<bool> answer_;  // to the latest question for a name
};
