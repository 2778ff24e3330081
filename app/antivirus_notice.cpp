#include "app/antivirus_notice.h"

#include "app/common/background.h"
#include "app/common/messages.h"
#include "app/update/large_file.h"
#include "app/update/package.h"
#include "platform/gui/text.h"
#include "ui_antivirus_notice.h"

namespace {
constexpr View section = "安全提醒", choice = "误报提示", address = "电脑管家地址", checksum = "电脑管家校验";
}

AntivirusNotice::AntivirusNotice(QWidget* parent, Http& http, Desktop& desktop, Preferences& preferences,
                                 const Path& data_folder)
    : QDialog(parent),
      http_(http),
      desktop_(desktop),
      preferences_(preferences),
      installer_(data_folder / to_path("电脑管家/qqpcmgr_126116.exe")),
      form_(std::make_unique<Ui::AntivirusNoticeForm>()) {
  form_->setupUi(this);
  show_pages();
  form_->进度条1->hide();
  form_->选择框1->setChecked(preferences.file.read(section, choice) == "是");
  const bool offered = !preferences.service(address).empty() && !preferences.service(checksum).empty();
  form_->超级按钮2->setVisible(offered);
  connect(form_->超级按钮2, &QPushButton::clicked, this, &AntivirusNotice::download_security_installer);
  connect(form_->超级按钮1, &QPushButton::clicked, this, &AntivirusNotice::remember_choice);
}

AntivirusNotice::~AntivirusNotice() = default;

void AntivirusNotice::show_pages() {
  for (QLabel* page : {form_->超级链接框1, form_->超级链接框2, form_->超级链接框3, form_->超级链接框4}) {
    const Text address = preferences_.service(from_qstring(page->text()));
    page->setVisible(!address.empty());
    page->setTextFormat(Qt::RichText);
    page->setText(QStringLiteral("<a href=\"#\">%1</a>").arg(page->text()));
    connect(page, &QLabel::linkActivated, this, [this, address] { desktop_.open_page(address); });
  }
}

void AntivirusNotice::reject() {
  if (!installer_download_running_) QDialog::reject();
}

void AntivirusNotice::remember_choice() {
  preferences_.file.write(section, choice, form_->选择框1->isChecked() ? "是" : "否");
  accept();
}

void AntivirusNotice::download_security_installer() {
  const Text expected = preferences_.service(checksum);
  if (has_sha256(installer_, expected)) return installer_ended(true);
  installer_download_running_ = true;
  form_->超级按钮1->setEnabled(false), form_->超级按钮2->setEnabled(false);
  show_installer_progress(0);
  form_->进度条1->show();
  const auto progress = [this](int percent) {
    QMetaObject::invokeMethod(
        this, [this, percent] { show_installer_progress(percent); }, Qt::QueuedConnection);
  };
  const auto fetch = [this, expected, progress, url = preferences_.service(address)](std::stop_token stop) {
    const bool whole = multi_connection_download(http_, url, installer_, progress, stop);
    const bool genuine = whole && has_sha256(installer_, expected);
    if (!genuine) remove_file(installer_);
    return genuine;
  };
  download_ = in_background(this, fetch, [this](bool genuine) { installer_ended(genuine); });
}

void AntivirusNotice::show_installer_progress(int percent) {
  form_->进度条1->setValue(percent);
  form_->超级按钮2->setText(QStringLiteral("已下载 %1%").arg(percent));
}

void AntivirusNotice::installer_ended(bool whole) {
  installer_download_running_ = false;
  form_->超级按钮1->setEnabled(true), form_->超级按钮2->setEnabled(true);
  form_->进度条1->hide();
  form_->超级按钮2->setText(QStringLiteral("下载电脑管家"));
  if (whole) return void(desktop_.open_folder(installer_.parent_path()));
  tell(this, windowTitle(), QStringLiteral("下载失败：文件不完整，或者与登记的校验值不符。"));
}
