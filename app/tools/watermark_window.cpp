/*
 * Moves watermark settings between the file, the controls and the preview. Four tables pair
 * controls with fields of a settings object, so that load() and shown() walk the same pairs in
 * opposite directions. A changed control makes the preview draw what shown() returns, and a mark
 * moved in the preview writes its place back into the controls. The file is written by save()
 * alone, so closing the window otherwise leaves it as it was.
 */
#include "app/tools/watermark_window.h"

#include <QFontDatabase>
#include <array>

#include "app/common/file_dialogs.h"
#include "app/common/messages.h"
#include "platform/gui/text.h"
#include "toolkit/picture.h"
#include "ui_watermark_window.h"

namespace {
constexpr QSize built_in(100, 50);  // The size of the watermark that is used when the settings name none.

using Buttons = std::array<QRadioButton*, 3>;  // In the order of the values that the buttons stand for.

Buttons blends(const Ui::WatermarkWindowForm& form) {
  return {form.单选框1, form.单选框2, form.单选框3};
}
Buttons middles(const Ui::WatermarkWindowForm& form) {
  return {form.单选框4, form.单选框5, form.单选框6};
}
// The position of the checked button is the value, so the arrays must follow the order of the
// enums. One button has to be checked, which load() sees to; with none the result would be 3, past
// the last button.
template <class Choice>
Choice chosen(const Buttons& buttons) {
  const auto checked =
      std::find_if(buttons.begin(), buttons.end(), [](auto* button) { return button->isChecked(); });
  return static_cast<Choice>(checked - buttons.begin());
}

// Red is in the lowest byte: 255 is pure red, and 65280, which is 255 << 8, pure green.
QColor colour_of(int stored) {
  return {stored & 0xFF, stored >> 8 & 0xFF, stored >> 16 & 0xFF};
}
int stored_colour(const QColor& colour) {
  return colour.red() | colour.green() << 8 | colour.blue() << 16;
}

QSize size_of_picture(const QString& file) {  // Empty: the file is no picture.
  const auto picture = Picture::read(read_file(path_from_qstring(file)).value_or(Bytes()));
  return picture ? QSize(picture->width(), picture->height()) : QSize();
}

// Tries the stored font, then two fonts for Chinese, and otherwise keeps the first in the list. An
// empty name is passed over, since every entry starts with it.
void choose_font(QComboBox& fonts, const QString& stored) {
  fonts.setCurrentIndex(0);
  for (const QString& name : {stored, QStringLiteral("黑体"), QStringLiteral("Noto Sans CJK SC")}) {
    const int found = name.isEmpty() ? -1 : fonts.findText(name, Qt::MatchStartsWith);
    if (found >= 0) return fonts.setCurrentIndex(found);
  }
}
}  // namespace

WatermarkWindow::WatermarkWindow(QWidget* parent, SettingsFile& file)
    : QDialog(parent), file_(file), form_(std::make_unique<Ui::WatermarkWindowForm>()) {
  form_->setupUi(this);
  form_->组合框1->addItems(QFontDatabase::families());
  // The slider and the box set each other. This doesn't go round in circles, as setting an equal
  // value emits nothing.
  connect(form_->滑块条1, &QSlider::valueChanged, form_->编辑框4, &QSpinBox::setValue);
  connect(form_->编辑框4, &QSpinBox::valueChanged, form_->滑块条1, &QSlider::setValue);
  for (QWidget* limit : {form_->编辑框12, form_->编辑框13})
    connect(form_->选择框9, &QCheckBox::toggled, limit, &QWidget::setEnabled);
  // Loading comes after the limits are connected, so that ticking their box enables them, and
  // before the preview is connected, which would otherwise be drawn anew for each control.
  load(read_watermark_settings(file));
  connect_preview();
  form_->选择框4->setFocus();
  connect(form_->按钮1, &QPushButton::clicked, this, &WatermarkWindow::choose_watermark_file);
  connect(form_->按钮2, &QPushButton::clicked, this, &WatermarkWindow::save);
}

WatermarkWindow::~WatermarkWindow() = default;

// This and the next three tables point into `s`, and are valid only while it lives. A new setting
// of one of these types needs just a line here to be both loaded and read back.
std::vector<std::pair<QAbstractButton*, bool*>> WatermarkWindow::boxes(WatermarkSettings& s) {
  return {{form_->选择框1, &s.picture.main},
          {form_->选择框2, &s.picture.sku},
          {form_->选择框3, &s.picture.description},
          {form_->选择框6, &s.text.main},
          {form_->选择框7, &s.text.sku},
          {form_->选择框8, &s.text.description},
          {form_->选择框9, &s.size_filter}};
}

std::vector<std::pair<QComboBox*, bool*>> WatermarkWindow::edges(WatermarkSettings& s) {
  return {{form_->组合框2, &s.picture_place.from_right},
          {form_->组合框3, &s.picture_place.from_bottom},
          {form_->组合框4, &s.text_place.from_right},
          {form_->组合框5, &s.text_place.from_bottom}};
}

std::vector<std::pair<QSpinBox*, int*>> WatermarkWindow::numbers(WatermarkSettings& s) {
  return {{form_->编辑框2, &s.picture_width},   {form_->编辑框3, &s.picture_height},
          {form_->编辑框4, &s.quality},         {form_->编辑框5, &s.picture_place.x},
          {form_->编辑框6, &s.picture_place.y}, {form_->编辑框9, &s.text_place.x},
          {form_->编辑框10, &s.text_place.y},   {form_->编辑框11, &s.font_size},
          {form_->编辑框12, &s.least_width},    {form_->编辑框13, &s.least_height}};
}

std::vector<std::pair<QLineEdit*, Text*>> WatermarkWindow::texts(WatermarkSettings& s) {
  return {{form_->编辑框7, &s.text_left}, {form_->编辑框8, &s.text_right}};
}

// Takes a copy, since missing sizes are filled in before the controls are set.
void WatermarkWindow::load(WatermarkSettings s) {
  form_->编辑框1->setText(path_to_qstring(s.picture_file));
  const QSize picture = size_of_picture(form_->编辑框1->text());
  const auto at_least_one = [](int& number, int otherwise) {
    if (number < 1) number = otherwise;
  };
  // A stored width of 0 becomes that of the picture, say 300, or 100 if the file can't be read as
  // one. The height is treated alike, but separately.
  at_least_one(s.picture_width, picture.isEmpty() ? built_in.width() : picture.width());
  at_least_one(s.picture_height, picture.isEmpty() ? built_in.height() : picture.height());
  at_least_one(s.least_width, WatermarkSettings().least_width);
  at_least_one(s.least_height, WatermarkSettings().least_height);

  form_->选择框4->setChecked(s.picture.on), form_->选择框5->setChecked(s.text.on);
  for (const auto& [box, on] : boxes(s)) box->setChecked(*on);
  for (const auto& [choice, far] : edges(s)) choice->setCurrentIndex(*far ? 1 : 0);
  for (const auto& [box, number] : numbers(s)) box->setValue(*number);
  for (const auto& [box, text] : texts(s)) box->setText(to_qstring(*text));
  // at() throws if the value has no button.
  blends(*form_).at(static_cast<std::size_t>(s.blend))->setChecked(true);
  middles(*form_).at(static_cast<std::size_t>(s.text_middle))->setChecked(true);
  choose_font(*form_->组合框1, to_qstring(s.font));
  form_->颜色选择器1->set_colour(colour_of(s.colour));
}

// The settings as the controls show them now, saved or not. What isn't set here keeps the default
// of WatermarkSettings.
WatermarkSettings WatermarkWindow::shown() {
  WatermarkSettings s;
  s.picture.on = form_->选择框4->isChecked(), s.text.on = form_->选择框5->isChecked();
  for (const auto& [box, on] : boxes(s)) *on = box->isChecked();
  for (const auto& [choice, far] : edges(s)) *far = choice->currentIndex() == 1;
  for (const auto& [box, number] : numbers(s)) *number = box->value();
  for (const auto& [box, text] : texts(s)) *text = from_qstring(box->text());
  s.blend = chosen<WatermarkSettings::Blend>(blends(*form_));
  s.text_middle = chosen<WatermarkSettings::Middle>(middles(*form_));
  s.picture_file = path_from_qstring(form_->编辑框1->text());
  s.font = from_qstring(form_->组合框1->currentText());
  s.colour = stored_colour(form_->颜色选择器1->colour());
  return s;
}

// Shows each change in a group at once in the preview.
void WatermarkWindow::preview_changes(QGroupBox* group, const std::function<void()>& show) {
  connect(group, &QGroupBox::toggled, this, show);
  // Finds controls at any depth in the group, but only those that exist already, so the form must
  // be complete. Line edits are not among them; connect_preview() connects those itself.
  for (auto* box : group->findChildren<QSpinBox*>()) connect(box, &QSpinBox::valueChanged, this, show);
  for (auto* choice : group->findChildren<QComboBox*>())
    connect(choice, &QComboBox::currentIndexChanged, this, show);
  for (auto* button : group->findChildren<QRadioButton*>())
    connect(button, &QRadioButton::toggled, this, show);
  // Draws the mark for the first time, without waiting for a change.
  show();
}

void WatermarkWindow::connect_preview() {
  MarkPreview* preview = form_->图片框1;
  const auto show_text = [this, preview] { preview->show_text_mark(shown()); };
  preview_changes(form_->选择框4, [this, preview] { preview->show_picture_mark(shown()); });
  preview_changes(form_->选择框5, show_text);
  for (QLineEdit* text : {form_->编辑框7, form_->编辑框8})
    connect(text, &QLineEdit::textChanged, this, show_text);
  connect(form_->颜色选择器1, &ColourButton::colour_changed, this, show_text);
  // Setting these controls calls the preview again through preview_changes(), once for each that
  // changes. In between, the place may be half old and half new; the last call shows it whole. The
  // edge lists have the near side at 0 and the far side at 1, so the bool serves as the index.
  connect(preview, &MarkPreview::picture_mark_moved, this, [this](const WatermarkPlace& place) {
    form_->组合框2->setCurrentIndex(place.from_right), form_->组合框3->setCurrentIndex(place.from_bottom);
    form_->编辑框5->setValue(place.x), form_->编辑框6->setValue(place.y);
  });
  connect(preview, &MarkPreview::text_mark_moved, this, [this](const WatermarkPlace& place) {
    form_->组合框4->setCurrentIndex(place.from_right), form_->组合框5->setCurrentIndex(place.from_bottom);
    form_->编辑框9->setValue(place.x), form_->编辑框10->setValue(place.y);
  });
}

void WatermarkWindow::choose_watermark_file() {
  choose_files(
      this,
      {.title = QStringLiteral("选择水印文件"), .start = form_->编辑框1->text(), .filter = picture_filter()},
      [this](const QStringList& files) { use_watermark_file(files.first()); });
}

// A file that is no picture changes nothing. Otherwise the mark takes on the picture's own size.
void WatermarkWindow::use_watermark_file(const QString& file) {
  const QSize size = size_of_picture(file);
  if (size.isEmpty())
    return tell(this, QStringLiteral("Tarnell提醒您："),
                QStringLiteral("这个文件不是图片，或者已经损坏：\n") + file);
  form_->编辑框1->setText(file);
  form_->编辑框2->setValue(size.width());
  form_->编辑框3->setValue(size.height());
  // Needed besides the signals of the boxes: the path isn't connected to the preview, and a new
  // picture of the same size changes no number.
  form_->图片框1->show_picture_mark(shown());
}

// Marks that are chosen for no kind of picture are saved all the same: the user may want to switch them off
// for a time.
void WatermarkWindow::save() {
  const WatermarkSettings settings = shown();
  store_watermark_settings(settings, file_);
  accept();
  // The window has closed by now, so the notices belong to its parent. A mark that is switched off
  // gets none; two marks without a kind of picture get one each.
  for (const auto& [marks, name] : {std::pair{&settings.text, QStringLiteral("文字水印")},
                                    {&settings.picture, QStringLiteral("图片水印")}})
    if (marks->on && !marks->on_for_any())
      tell(parentWidget(), QStringLiteral("Tarnell提醒您："),
           QStringLiteral("设置已保存，但%1没有勾选主图、属性图或描述图，不会加到图片上。").arg(name));
}
