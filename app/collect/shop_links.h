#pragma once
// The window that gathers the links of a whole shop.
#include "app/collect/collector.h"

namespace Ui {
class ShopLinksForm;
}

class ShopLinks : public Collector {
  Q_OBJECT
 public:
  ShopLinks(QWidget* parent, const Program&);
  ~ShopLinks() override;

 private:
  void collect_shop_links_clicked();
  void follow(const Text& shared);  // Finds the shop behind a link that was shared from a phone.

  std::unique_ptr<Ui::ShopLinksForm> form_;
};
