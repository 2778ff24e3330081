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
  // How many of the addresses that a name has lie here. A page of the internet may name one of its own, too.
  enum class Share { none, some, all };

 private:
  Share share_here(const QUrl&);

  std::future<Share> answer_;  // for the latest name that was looked up
};
