#pragma once
// The window that sorts item links into those that still lead to an item and those that don't.
#include "app/collect/collector.h"
#include "collect/link_check.h"

namespace Ui {
class LinkCheckForm;
}

class LinkCheck : public Collector {
  Q_OBJECT
 public:
  LinkCheck(QWidget* parent, const Program&, std::function<Text()> main_list);
  ~LinkCheck() override;

 private:
  void restore();
  void start_url_check_clicked();
  void show_result(const CheckedLinks&);
  void store(View key, bool first_choice);

  std::unique_ptr<Ui::LinkCheckForm> form_;
};
