#pragma once
// How reviews are fetched and written down. Changes the store, and tells so by accepted().
#include <QDialog>
#include <memory>

#include "toolkit/settings.h"

class QAbstractButton;
class QSpinBox;
namespace Ui {
class ReviewSettingsForm;
}

class ReviewSettings : public QDialog {
 public:
  ReviewSettings(QWidget* parent, SettingsStore& store);
  ~ReviewSettings() override;

 private:
  std::vector<std::pair<QAbstractButton*, bool*>> boxes();
  std::vector<std::pair<QSpinBox*, int*>> numbers();
  void save();

  SettingsStore& store_;
  std::unique_ptr<Ui::ReviewSettingsForm> form_;
};
