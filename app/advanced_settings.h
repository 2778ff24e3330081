#pragma once
// The window 高级设置: names, records, limits and modes. It changes the settings only when the user saves,
// and then emits accepted().
#include <QDialog>
#include <map>
#include <memory>

#include "toolkit/settings.h"

class QAbstractButton;
class QLineEdit;
class QSpinBox;
namespace Ui {
class AdvancedSettingsForm;
}

class AdvancedSettings : public QDialog {
  Q_OBJECT
 public:
  AdvancedSettings(QWidget* parent, SettingsStore& store);
  ~AdvancedSettings() override;

 signals:
  void history_asked();

 private:
  struct Limit {
    QAbstractButton* box;
    QSpinBox* number;
    bool* on;
    int* value;
  };
  std::vector<std::pair<QAbstractButton*, bool*>> boxes();
  std::vector<Limit> limits();
  std::vector<std::pair<QSpinBox*, int*>> numbers();
  std::vector<std::pair<QLineEdit*, Text*>> names();
  std::vector<QAbstractButton*> title_parts();

  void load();
  bool changed(const QWidget* control) const;
  void save();
  void connect_folder_title();
  void connect_picture_title();
  void toggle_folder_title_part(const QAbstractButton*);
  void append_folder_title_separator();
  void preview_folder_title_template();
  void preview_picture_title_style();

  SettingsStore& store_;
  std::unique_ptr<Ui::AdvancedSettingsForm> form_;
  // The folder's title as the user puts it together, and as it was at first.
  QString template_, shown_template_;
  std::map<const QWidget*, QVariant> shown_;  // What the controls held when the window opened.
};
