#pragma once
// The window for the marks that pictures get while they are saved. It changes the settings only when the user
// saves, and then emits accepted().
#include <QDialog>
#include <functional>
#include <memory>

#include "toolkit/watermark_settings.h"

class QAbstractButton;
class QComboBox;
class QGroupBox;
class QLineEdit;
class QSpinBox;
namespace Ui {
class WatermarkWindowForm;
}

class WatermarkWindow : public QDialog {
 public:
  WatermarkWindow(QWidget* parent, SettingsFile&);
  ~WatermarkWindow() override;

 private:
  std::vector<std::pair<QAbstractButton*, bool*>> boxes(WatermarkSettings&);
  std::vector<std::pair<QComboBox*, bool*>> edges(WatermarkSettings&);
  std::vector<std::pair<QSpinBox*, int*>> numbers(WatermarkSettings&);
  std::vector<std::pair<QLineEdit*, Text*>> texts(WatermarkSettings&);

  void load(WatermarkSettings);
  WatermarkSettings shown();
  void connect_preview();
  void preview_changes(QGroupBox*, const std::function<void()>& show);
  void choose_watermark_file();
  void use_watermark_file(const QString&);
  void save();

  SettingsFile& file_;
  std::unique_ptr<Ui::WatermarkWindowForm> form_;
};
