#include "app/common/file_dialogs.h"

#include <QFileDialog>
#include <QLineEdit>

void choose_folder(QLineEdit* box) {
  auto* dialog = new QFileDialog(box->window(), QStringLiteral("下图保存位置"), box->text());
  dialog->setFileMode(QFileDialog::Directory);
  dialog->setOption(QFileDialog::ShowDirsOnly);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(dialog, &QFileDialog::fileSelected, box, &QLineEdit::setText);
  dialog->open();
}

void choose_files(QWidget* parent, const FileQuestion& question,
                  std::function<void(const QStringList&)> then) {
  auto* dialog = new QFileDialog(parent, question.title, question.start, question.filter);
  dialog->setFileMode(question.several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  QObject::connect(dialog, &QFileDialog::filesSelected, parent, std::move(then));
  dialog->open();
}
