#pragma once
// The window that gathers the links of a list, search or category page, and of the pages behind it.
#include "app/collect/collector.h"

namespace Ui {
class PageLinksForm;
}

class PageLinks : public Collector {
  Q_OBJECT
 public:
  PageLinks(QWidget* parent, const Program&);
  ~PageLinks() override;

 private:
  void collect_list_page_links_clicked();
  void derive_start_page_from_address();

  std::unique_ptr<Ui::PageLinksForm> form_;
};
