#pragma once
// The window that sets how reviews are fetched and written down. It changes the settings only when the user
// saves, and then emits accepted().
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
  std::vector<std::pair<QAbstractButton*, bool*>> boxes(SettingsStore&);
  std::vector<std::pair<QSpinBox*, int*>> numbers(SettingsStore&);
  void save();

  SettingsStore& store_;
  SettingsStore shown_;  // The settings as they were when the window opened.
  std::unique_ptr<Ui::ReviewSettingsForm> form_;
};
