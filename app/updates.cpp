/*
 * Leads the user from the search for a version to the start of the new program. Both checks use
 * find_newest(), after which offer() shows the version and its changes, take() looks for a copy
 * already unpacked, and fetch() downloads one and hands the result to fetched(). Network work runs
 * in background threads held by check_, log_ and fetch_, while the dialogs stay on the thread of
 * the window. The way ends with program_ready().
 */
#include "app/updates.h"

#include <QPointer>

#include "app/common/background.h"
#include "app/common/messages.h"
#include "platform/gui/text.h"
#include "ui_update_offer.h"
#include "ui_updater.h"

Updates::Updates(QWidget* window, Http& http, const Preferences& preferences, Path data_folder)
    : QObject(window),
      window_(window),
      http_(http),
      preferences_(preferences),
      data_folder_(std::move(data_folder)) {}

UpdateSource Updates::source() const {
  return {preferences_.service("更新地址"), preferences_.service("更新公钥")};
}

void Updates::find_newest(std::function<void(const Text& version)> then) {
  // source() is called here, before the thread starts, so the thread works with its own copy and
  // doesn't read the preferences. Assigning to check_ asks an earlier search to stop and waits for
  // its thread.
  check_ = in_background(
      this, [this, source = source()](std::stop_token stop) { return newest_version(http_, source, stop); },
      std::move(then));
}

void Updates::check() {
  if (!source().is_set())
    return tell(window_, QStringLiteral("Tarnell提醒您："),
                QStringLiteral("还没有设置更新地址和公钥，无法检查更新。"));
  find_newest([this](const Text& newest) {
    // A version that isn't newer is offered as well. The button in the offer compares again and
    // then only says that the program is up to date.
    if (!newest.empty()) return offer(newest);
    tell(window_, QStringLiteral("Tarnell提醒您："), QStringLiteral("暂时无法取得最新版本，请稍后再试。"));
  });
}

void Updates::check_at_start() {
  write_file(data_folder_ / "update.dat", "9.0");
  const BatchBehaviourSettings& settings = preferences_.store.batch;
  // With none of the three settings the user is reminded. updates_at_start alone downloads without
  // asking, never_updates alone ends the check below, and reminds_of_updates wins over both.
  const bool remind = settings.reminds_of_updates || (!settings.updates_at_start && !settings.never_updates);
  if (!source().is_set() || (!remind && !settings.updates_at_start)) return;
  find_newest([this, remind](const Text& newest) {
    if (!is_newer(newest, KOLVANE_VERSION)) return;
    remind ? offer(newest) : fetch(newest);
  });
}

void Updates::offer(const Text& newest) {
  auto* dialog = new QDialog(window_);
  // The form is shared because the callback of the change log needs it after this method has
  // returned.
  auto form = std::make_shared<Ui::UpdateOfferForm>();
  form->setupUi(dialog);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  form->标签3->setText(QStringLiteral("v" KOLVANE_VERSION));
  form->标签4->setText(to_qstring("v" + newest));
  connect(form->按钮1, &QPushButton::clicked, dialog, [this, dialog, newest] {
    if (!is_newer(newest, KOLVANE_VERSION))
      return tell(dialog, QStringLiteral("Tarnell提醒您："), QStringLiteral("当前版本为最新版，无须升级！"));
    dialog->accept();
    take(newest);
  });
  connect(form->超级按钮1, &QPushButton::clicked, dialog, [dialog] {
    ask(dialog, QStringLiteral("温馨提醒："),
        QStringLiteral(
            "推荐升级到最新版本，旧版本部分功能无法正常使用。部分安全软件可能会误拦截升级包，如果自动升级"
            "失败，请到我们官网下载最新版本！\n\n是否确定不升级软件？"),
        [dialog] { dialog->reject(); });
  });
  form->超级按钮2->setVisible(!preferences_.service("下载页面").empty());
  connect(form->超级按钮2, &QPushButton::clicked, this, &Updates::page_asked);
  log_ = in_background(
      this, [this, source = source()](std::stop_token stop) { return change_log(http_, source, stop); },
      [form, open = QPointer(dialog)](const Text& changes) {
        // The dialog deletes itself when closed, which may be before the log arrives. The QPointer
        // is null then, and the form's pointers must not be used.
        if (open) form->超级编辑框1->setPlainText(to_qstring(changes));
      });
  dialog->open();
}

void Updates::take(const Text& newest) {
  const Path program = program_of(newest, data_folder_);
  std::error_code ignored;
  // unpack() gives the folder its final name only at the end, so a program found here needs no
  // second download.
  if (std::filesystem::exists(program, ignored)) return emit program_ready(program);
  fetch(newest);
}

void Updates::fetch(const Text& newest) {
  auto* dialog = new QDialog(window_);
  // The form may go at the end of this method: its widgets belong to the dialog.
  Ui::UpdaterForm form;
  form.setupUi(dialog);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(form.按钮1, &QPushButton::clicked, dialog, &QDialog::reject);
  // Cancelling stops the download. fetched() closes the dialog with accept(), which doesn't emit
  // rejected().
  connect(dialog, &QDialog::rejected, this, [this] { fetch_.request_stop(); });
  const auto progress = [this, bar = QPointer(form.进度条1)](int percent) {
    // The percentage arrives on the download's thread, but widgets may be touched only on the main
    // one, so the change is queued. The bar may be gone by the time it runs.
    QMetaObject::invokeMethod(
        this,
        [bar, percent] {
          if (bar) bar->setValue(percent);
        },
        Qt::QueuedConnection);
  };
  fetch_ = in_background(
      this,
      [this, newest, progress, source = source()](std::stop_token stop) {
        return fetch_version(http_, source, newest, data_folder_, progress, stop);
      },
      [this, newest, open = QPointer(dialog)](bool whole) {
        // Once the user has closed the dialog, the result is dropped without a message.
        if (open) fetched(open, newest, whole);
      });
  dialog->show();
}

void Updates::fetched(QDialog* dialog, const Text& newest, bool whole) {
  // The dialog is deleted after this, so the messages below belong to the window.
  dialog->accept();
  if (!whole)
    return tell(window_, QStringLiteral("Tarnell提醒您："),
                QStringLiteral("更新失败：升级包没有下载完整，或者签名不对。请稍后再试，或从官网手动下载！"));
  const Path program = program_of(newest, data_folder_);
  const QString where = QStringLiteral("请手动删除旧版本，新版本已下载到：\n%1\n推荐发送快捷方式到桌面上！")
                            .arg(path_to_qstring(program.parent_path()));
  tell(window_, QStringLiteral("恭喜"), QStringLiteral("更新成功！"), [this, where, program] {
    // The second message waits for the first to be closed, and the signal for the second.
    tell(window_, QStringLiteral("Tarnell提醒您："), where, [this, program] { emit program_ready(program); });
  });
}
