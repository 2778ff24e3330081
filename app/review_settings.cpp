#include "app/review_settings.h"

#include "platform/gui/text.h"
#include "toolkit/text.h"
#include "ui_review_settings.h"

ReviewSettings::ReviewSettings(QWidget* parent, SettingsStore& store)
    : QDialog(parent), store_(store), form_(std::make_unique<Ui::ReviewSettingsForm>()) {
  form_->setupUi(this);
  for (const auto& [box, value] : boxes()) box->setChecked(*value);
  for (const auto& [box, value] : numbers()) box->setValue(*value);
  form_->编辑框1->setPlainText(to_qstring(store.exclude_words));
  connect(form_->按钮1, &QPushButton::clicked, this, &ReviewSettings::save);
}

ReviewSettings::~ReviewSettings() = default;

std::vector<std::pair<QAbstractButton*, bool*>> ReviewSettings::boxes() {
  CommentSettings& comments = store_.comments;
  return {{form_->选择框1, &store_.batch.xx38},     {form_->选择框2, &comments.所有评论},
          {form_->选择框3, &comments.过滤评论长度}, {form_->选择框4, &comments.过滤重复评论},
          {form_->选择框5, &comments.对应编号},     {form_->选择框6, &comments.是否显示评论时间},
          {form_->选择框7, &comments.是否显示SKU},  {form_->选择框8, &comments.是否显示买家}};
}

std::vector<std::pair<QSpinBox*, int*>> ReviewSettings::numbers() {
  CommentSettings& comments = store_.comments;
  return {{form_->编辑框2, &comments.评论长度},
          {form_->编辑框16, &comments.评论开始页},
          {form_->编辑框17, &comments.评论结束页}};
}

void ReviewSettings::save() {
  for (const auto& [box, value] : boxes()) *value = box->isChecked();
  for (const auto& [box, value] : numbers()) *value = box->value();
  keep_usable(store_);
  Text words;
  for (const Text& word : lines(from_qstring(form_->编辑框1->toPlainText()))) words += trim(word) + "\r\n";
  store_.exclude_words = remove_duplicate_lines(words);
  accept();
}
