#pragma once
// Keeps pages of the internet away from this machine and its network, as the HTTP client does.
#include <QWebEnginePage>
#include <QWebEngineUrlRequestInterceptor>
#include <future>

#include "platform/text_codec.h"

// For what pages ask for: pictures, scripts and the like.
class Fence final : public QWebEngineUrlRequestInterceptor {
 public:
  using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
  void interceptRequest(QWebEngineUrlRequestInfo&) override;
};

// For where a page and its frames go, also by a redirect.
class PageFence final : public QObject {
 public:
  explicit PageFence(QWebEnginePage&);

 private:
  bool lies_here(const QUrl&);

  std::future<bool> answer_;  // whether the latest name that was looked up leads here
};
