#pragma once
// The window that gathers the links that a shopping site finds for keywords.
#include "app/collect/collector.h"

namespace Ui {
class SearchLinksForm;
}

class SearchLinks : public Collector {
  Q_OBJECT
 public:
  SearchLinks(QWidget* parent, const Program&);
  ~SearchLinks() override;

 protected:
  bool eventFilter(QObject*, QEvent*) override;

 private:
  void search_keywords_clicked();
  void clear_search_results_double_clicked();

  std::unique_ptr<Ui::SearchLinksForm> form_;
};
