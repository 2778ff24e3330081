#include "app/common/messages.h"

#include <QMessageBox>

#include "ui_text_window.h"

namespace {
QMessageBox* open_box(QWidget* parent, const QString& title, const QString& text,
                      QMessageBox::StandardButtons buttons) {
  auto* box = new QMessageBox(QMessageBox::NoIcon, title, text, buttons, parent);
  box->setTextFormat(Qt::PlainText);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->open();
  return box;
}
}  // namespace

void tell(QWidget* parent, const QString& title, const QString& text, std::function<void()> then) {
  const auto* box = open_box(parent, title, text, QMessageBox::Ok);
  if (then) QObject::connect(box, &QDialog::finished, parent, [then = std::move(then)] { then(); });
}

QMessageBox* ask(QWidget* parent, const QString& title, const QString& text, std::function<void()> yes,
                 std::function<void()> no) {
  auto* box = open_box(parent, title, text, QMessageBox::Yes | QMessageBox::No);
  QObject::connect(box, &QDialog::finished, parent, [yes = std::move(yes), no = std::move(no)](int answer) {
    if (const auto& then = answer == QMessageBox::Yes ? yes : no) then();
  });
  return box;
}

void show_text(QWidget* parent, const QString& title, const QString& text) {
  auto* window = new QDialog(parent);
  Ui::TextWindowForm form;
  form.setupUi(window);
  form.超级编辑框1->setPlainText(text);
  form.超级编辑框1->setAccessibleName(title);
  QObject::connect(form.按钮1, &QPushButton::clicked, window, &QDialog::accept);
  window->setAttribute(Qt::WA_DeleteOnClose);
  window->setWindowTitle(title);
  window->show();
}
