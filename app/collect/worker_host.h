#pragma once
// Brings what a worker shows to the thread of its window. A window that is gone hears nothing.
#include <QObject>
#include <atomic>

#include "collect/engine.h"

class WorkerHost final : public QObject, public CrawlHost {
  Q_OBJECT
 public:
  using QObject::QObject;
  void use(const Settings& settings) { settings_ = settings; }  // Called before the worker starts.
  void set_page_pause(int milliseconds) { page_pause_ = milliseconds; }

  Settings settings() override { return settings_; }
  void status(const Text& text) override { emit status_shown(text); }
  void counter(const Text& text) override { emit counter_shown(text); }
  void progress(int position) override { emit progress_shown(position); }
  void found(const std::vector<Text>& lines) override { emit lines_found(lines); }
  std::chrono::milliseconds page_pause() const override { return std::chrono::milliseconds(page_pause_); }

 signals:
  void status_shown(const Text&);
  void counter_shown(const Text&);
  void progress_shown(int position);
  void lines_found(const std::vector<Text>&);

 private:
  Settings settings_;
  std::atomic<int> page_pause_ = 0;
};
