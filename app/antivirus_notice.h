#pragma once
// Tells the user what to do when a security program takes Kolvane for a danger.
#include <QDialog>
#include <memory>
#include <thread>

#include "app/common/preferences.h"
#include "platform/desktop.h"
#include "platform/http.h"

namespace Ui {
class AntivirusNoticeForm;
}

class AntivirusNotice : public QDialog {
 public:
  AntivirusNotice(QWidget* parent, Http&, Desktop&, Preferences&, const Path& data_folder);
  ~AntivirusNotice() override;
  void reject() override;  // Does nothing while the installer is being downloaded.

 private:
  void show_pages();
  void download_security_installer();
  void show_installer_progress(int percent);
  void installer_ended(bool whole);
  void remember_choice();

  Http& http_;
  Desktop& desktop_;
  Preferences& preferences_;
  Path installer_;
  std::unique_ptr<Ui::AntivirusNoticeForm> form_;
  bool installer_download_running_ = false;
  std::jthread download_;
};
