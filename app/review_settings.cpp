/*
 * Moves settings between the store and the form through two tables that pair each control with a
 * field. The same functions build the tables for the live store and for shown_, so equal rows
 * always mean the same setting, and save() can compare them by index.
 */
#include "app/review_settings.h"

#include "platform/gui/text.h"
#include "toolkit/text.h"
#include "ui_review_settings.h"

ReviewSettings::ReviewSettings(QWidget* parent, SettingsStore& store)
    : QDialog(parent), store_(store), shown_(store), form_(std::make_unique<Ui::ReviewSettingsForm>()) {
  form_->setupUi(this);
  for (const auto& [box, value] : boxes(shown_)) box->setChecked(*value);
  for (const auto& [box, value] : numbers(shown_)) box->setValue(*value);
  form_->编辑框1->setPlainText(to_qstring(store.exclude_words));
  connect(form_->按钮1, &QPushButton::clicked, this, &ReviewSettings::save);
}

// Defined here because the header only declares the form's class, and unique_ptr needs the whole
// type to delete it.
ReviewSettings::~ReviewSettings() = default;

std::vector<std::pair<QAbstractButton*, bool*>> ReviewSettings::boxes(SettingsStore& store) {
  CommentSettings& comments = store.comments;
  return {{form_->选择框1, &store.batch.passes_over_checks},
          {form_->选择框2, &comments.所有评论},
          {form_->选择框3, &comments.过滤评论长度},
          {form_->选择框4, &comments.过滤重复评论},
          {form_->选择框5, &comments.对应编号},
          {form_->选择框6, &comments.是否显示评论时间},
          {form_->选择框7, &comments.是否显示SKU},
          {form_->选择框8, &comments.是否显示买家}};
}

std::vector<std::pair<QSpinBox*, int*>> ReviewSettings::numbers(SettingsStore& store) {
  CommentSettings& comments = store.comments;
  return {{form_->编辑框2, &comments.评论长度},
          {form_->编辑框16, &comments.评论开始页},
          {form_->编辑框17, &comments.评论结束页}};
}

void ReviewSettings::save() {
  // Only settings that were changed in this window are saved: 高级设置 may have changed the others meanwhile.
  const auto take = [](const auto& now, const auto& shown, const auto& value_of) {
    // If 10 was shown and the box still says 10, a 20 set elsewhere stays; if the box says 15, 15
    // is stored.
    for (std::size_t i = 0; i < now.size(); ++i)
      if (const auto value = value_of(*now[i].first); value != *shown[i].second) *now[i].second = value;
  };
  take(boxes(store_), boxes(shown_), [](const QAbstractButton& box) { return box.isChecked(); });
  take(numbers(store_), numbers(shown_), [](const QSpinBox& box) { return box.value(); });
  keep_usable(store_);
  Text words;
  for (const Text& word : lines(from_qstring(form_->编辑框1->toPlainText()))) words += trim(word) + "\r\n";
  // Unlike the other settings, the words are replaced as a whole.
  store_.exclude_words = remove_duplicate_lines(words);
  // Comes last, since handlers of accepted() read the store.
  accept();
}
