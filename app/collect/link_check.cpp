/*
 * Takes a list of links, has a worker check it against words and a chosen mode, and shows the
 * valid and the invalid ones in two boxes. The list can be fetched from the main window through
 * `main_list`, and each result can be handed back by `links_taken`. The words and the three
 * choices are stored, and a new window starts with them.
 */
#include "app/collect/link_check.h"

#include <algorithm>

#include "app/batch/link_list.h"
#include "platform/gui/text.h"
#include "ui_link_check.h"

namespace {

constexpr const char* word_file = "keywords.txt";
constexpr View section = "网址验证";

Text joined_lines(const std::vector<Text>& lines) {
  Text text;
  for (const Text& line : lines) text += line + "\r\n";
  return text;
}

}  // namespace

LinkCheck::LinkCheck(QWidget* parent, const Program& program, std::function<Text()> main_list)
    : Collector(parent, program), form_(std::make_unique<Ui::LinkCheckForm>()) {
  form_->setupUi(this);
  use({.links = form_->编辑框2,
       .progress = form_->进度条1,
       .status = form_->透明标签5,
       .locked = {form_->按钮1, form_->编辑框1, form_->单选框1, form_->单选框2, form_->编辑框4}});
  // This comes before the tick boxes are connected, or setting them would write and save the very
  // values that were just read.
  restore();
  connect(form_->编辑框1, &LinkBox::double_clicked, this, [this] { form_->编辑框1->set_list({}); });
  connect(form_->按钮1, &QPushButton::clicked, this, &LinkCheck::start_url_check_clicked);
  connect(form_->按钮2, &QPushButton::clicked, this,
          [this, main_list] { form_->编辑框1->set_list(main_list()); });
  // The inner lambdas copy what they need, because they are called long after this constructor and
  // `hand_back` are gone.
  const auto hand_back = [&](const QPushButton* button, const QPlainTextEdit* list, const QCheckBox* replaces,
                             View key) {
    connect(button, &QPushButton::clicked, this, [this, main_list, list, replaces] {
      const Text taken = from_qstring(list->toPlainText()), before = main_list();
      if (std::ranges::all_of(lines(taken), is_subfolder_line)) return;
      emit links_taken(taken, replaces->isChecked());
      // Directly connected slots have finished when `emit` returns, so comparing the main list
      // with its earlier text shows whether it took anything.
      if (main_list() == before)
        refuse(QStringLiteral("主窗口中已有这些网址，没有变化。\n\n"
                              "只有勾选了“%1”，并且不在下载时，才会替换原网址。")
                   .arg(replaces->text()));
    });
    connect(replaces, &QCheckBox::toggled, this, [this, key](bool on) { store(key, on); });
  };
  hand_back(form_->按钮3, form_->编辑框2, form_->选择框1, "有效模式");
  hand_back(form_->按钮4, form_->编辑框3, form_->选择框2, "无效模式");
}

LinkCheck::~LinkCheck() = default;

void LinkCheck::restore() {
  // A key that was never stored reads as "b", so the second choice is the default for all three
  // settings.
  const auto is_first = [&](View key) { return program_.preferences.file.read(section, key, "b") == "a"; };
  (is_first("模式") ? form_->单选框1 : form_->单选框2)->setChecked(true);
  form_->选择框1->setChecked(is_first("有效模式"));
  form_->选择框2->setChecked(is_first("无效模式"));
  const Text words = read_text(program_.data_folder / word_file);
  // If no words were read, those that the form brings along stay in the box.
  if (!words.empty()) form_->编辑框4->setPlainText(to_qstring(words));
}

void LinkCheck::store(View key, bool first_choice) {
  program_.preferences.file.write(section, key, first_choice ? "a" : "b");
  program_.preferences.save();
}

void LinkCheck::start_url_check_clicked() {
  if (runs()) return stop();
  // List and words are tidied and put back into their boxes, so the user sees just what gets
  // checked.
  const Text list = tidy_list(form_->编辑框1->list());
  const Text words = remove_duplicate_lines(from_qstring(form_->编辑框4->toPlainText()));
  form_->编辑框1->set_list(list);
  form_->编辑框4->setPlainText(to_qstring(words));
  // With an empty list neither the words nor the mode are stored.
  if (list.empty()) return;
  write_text(program_.data_folder / word_file, words);
  store("模式", form_->单选框1->isChecked());
  const LinkRules rules{lines(words), form_->单选框1->isChecked()};
  const auto checked = std::make_shared<CheckedLinks>();
  // The worker gets copies of the list and the rules, and its result is shown only after the work
  // has ended.
  start(
      form_->按钮1, [=](const CrawlRun& run) { *checked = check_links(run, lines(list), rules); },
      [this, checked] { show_result(*checked); });
}

void LinkCheck::show_result(const CheckedLinks& checked) {
  form_->编辑框2->setPlainText(to_qstring(joined_lines(checked.valid)));
  form_->编辑框3->setPlainText(to_qstring(joined_lines(checked.invalid)));
  QString valid = QStringLiteral("有效网址：%1 个").arg(checked.valid_count);
  // Links that couldn't be opened are part of the valid count: 10 valid with 2 unopened means that
  // 8 were really checked.
  if (checked.unopened > 0) valid += QStringLiteral("（其中 %1 个没能打开，没有验证）").arg(checked.unopened);
  form_->透明标签6->setText(valid);
  form_->透明标签7->setText(QStringLiteral("无效网址：%1 个").arg(checked.invalid.size()));
}
