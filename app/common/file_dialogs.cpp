#include "app/common/file_dialogs.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QUrl>

#include "app/common/messages.h"
#include "platform/gui/text.h"

namespace {
QFileDialog* new_dialog(QWidget* parent, const FileQuestion& question) {
  auto* dialog = new QFileDialog(parent, question.title, question.start, question.filter);
  // The dialogs of some desktops have no such box, and take what was copied by themselves.
  if (auto* name = dialog->findChild<QLineEdit*>(QStringLiteral("fileNameEdit"))) take_copied_files(name);
  return dialog;
}
}  // namespace

// Some desktops' dialogs tell capitals from small letters.
QString picture_filter() {
  const auto endings = QStringLiteral("*.jpg *.jpeg *.png *.gif *.bmp *.webp *.tif *.tiff");
  return QStringLiteral("所有图片 (%1 %2)").arg(endings, endings.toUpper());
}

void take_copied_files(QLineEdit* box) {
  QObject::connect(box, &QLineEdit::textChanged, box, [box](const QString& text) {
    // The old path often stands around the address, which ends at the cursor.
    const QString pasted = text.left(box->cursorPosition());
    const auto address = pasted.lastIndexOf(QStringLiteral("file:///"));
    if (address >= 0) box->setText(QUrl(pasted.mid(address).trimmed()).toLocalFile());
  });
}

void choose_folder(QLineEdit* box) {
  auto* dialog = new_dialog(box->window(), {QStringLiteral("下图保存位置"), box->text()});
  dialog->setFileMode(QFileDialog::Directory);
  dialog->setOption(QFileDialog::ShowDirsOnly);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(dialog, &QFileDialog::fileSelected, box, &QLineEdit::setText);
  dialog->open();
}

void choose_files(QWidget* parent, const FileQuestion& question,
                  std::function<void(const QStringList&)> then) {
  auto* dialog = new_dialog(parent, question);
  dialog->setFileMode(question.several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
  dialog->setOption(QFileDialog::HideNameFilterDetails);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(dialog, &QFileDialog::filesSelected, parent, std::move(then));
  dialog->open();
}

void choose_new_file(QWidget* parent, const FileQuestion& question, const QString& ending,
                     std::function<void(const Path&)> then) {
  auto* dialog = new_dialog(parent, question);
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setOption(QFileDialog::DontConfirmOverwrite);  // It would ask for the name without the ending.
  QObject::connect(dialog, &QDialog::rejected, dialog, &QObject::deleteLater);
  QObject::connect(dialog, &QFileDialog::fileSelected, parent, [=](const QString& chosen) {
    const QString file = chosen.endsWith(ending, Qt::CaseInsensitive) ? chosen : chosen + ending;
    const auto save = [=] {
      dialog->deleteLater();
      then(path_from_qstring(file));
    };
    if (!QFileInfo::exists(file)) return save();
    ask(parent, question.title, QStringLiteral("“%1”已经存在，要替换吗？").arg(QFileInfo(file).fileName()),
        save, [dialog] { dialog->open(); })
        ->setDefaultButton(QMessageBox::No);
  });
  dialog->open();
}
