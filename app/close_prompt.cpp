/*
 * Shows the answer remembered from last time, or a default, and turns the buttons back into the
 * same one-letter text.
 */
#include "app/close_prompt.h"

#include "ui_close_prompt.h"

ClosePrompt::ClosePrompt(QWidget* parent, View remembered, bool is_working)
    : QDialog(parent), form_(std::make_unique<Ui::ClosePromptForm>()) {
  form_->setupUi(this);
  // With nothing remembered, the work in progress decides. Otherwise "a" selects waiting, and
  // other text such as "b" selects quitting.
  const bool wait = remembered.empty() ? is_working : remembered == "a";
  QRadioButton* const answer = wait ? form_->单选框1 : form_->单选框2;
  answer->setChecked(true);
  answer->setFocus();
  form_->选择框1->setChecked(!remembered.empty());
  connect(form_->按钮1, &QPushButton::clicked, this, &QDialog::accept);
  connect(form_->按钮2, &QPushButton::clicked, this, &QDialog::reject);
}

ClosePrompt::~ClosePrompt() = default;

bool ClosePrompt::waits() const {
  return form_->单选框1->isChecked();
}

Text ClosePrompt::remembered() const {
  if (!form_->选择框1->isChecked()) return {};
  return waits() ? "a" : "b";
}
