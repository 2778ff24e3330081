/*
 * Keeps the pictures as rows of a list, with file, size, left margin and gap as text, and draws
 * them on the canvas after a change to the rows. Measuring and saving run in the background on
 * copies of what they need, and their results come back to code that touches the controls. The
 * progress bar doubles as the state: while it is shown, a save is running. One table of keys and
 * controls serves both to load the settings at the start and to write them at the end.
 */
#include "app/tools/stitch_window.h"

#include <QDateTime>
#include <QFileInfo>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScrollBar>
#include <QShortcut>
#include <QToolTip>

#include "app/common/background.h"
#include "app/common/file_dialogs.h"
#include "app/common/messages.h"
#include "app/tools/picture_setup.h"
#include "platform/gui/text.h"
#include "toolkit/links.h"
#include "toolkit/picture.h"
#include "toolkit/text.h"
#include "ui_stitch_window.h"

namespace {
constexpr View section = "长图设置";
// Indexes into the columns of the list, so they have to follow the order of the columns in the
// form.
enum Column { path_column, name_column, width_column, height_column, left_column, gap_column };

// Turns the state of a control into the text that the settings file holds. Spin boxes and sliders
// share the last line, since both have a property named "value".
Text value_of(const QWidget* control) {
  if (const auto* box = qobject_cast<const QCheckBox*>(control)) return box->isChecked() ? "是" : "否";
  if (const auto* choice = qobject_cast<const QRadioButton*>(control)) return choice->isChecked() ? "a" : "b";
  if (const auto* list = qobject_cast<const QComboBox*>(control)) return from_qstring(list->currentText());
  if (const auto* folder = qobject_cast<const QLineEdit*>(control))
    return path_in_gbk(path_from_qstring(folder->text()));
  return std::to_string(control->property("value").toInt());
}

// The reverse of value_of(): the two must agree on the words and on the order of the types. A box
// is ticked by "是" alone; other text unticks it.
void set_value(QWidget* control, const Text& value) {
  if (auto* box = qobject_cast<QCheckBox*>(control))
    box->setChecked(value == "是");
  else if (auto* choice = qobject_cast<QRadioButton*>(control))
    choice->setChecked(value == "a");
  else if (auto* list = qobject_cast<QComboBox*>(control))
    list->setCurrentText(to_qstring(value));
  else if (auto* folder = qobject_cast<QLineEdit*>(control))
    folder->setText(path_to_qstring(path_from_text(value)));
  else
    control->setProperty("value", static_cast<int>(number(value)));
}

// Writes a picture into a row, from which picture_of() reads it back. The path column has to hold
// the full path, since the name alone wouldn't find the file again.
void show_row(QTreeWidgetItem* row, const StackedPicture& picture) {
  row->setText(path_column, path_to_qstring(picture.file));
  row->setText(name_column, path_to_qstring(picture.file.filename()));
  const std::pair<Column, int> numbers[] = {{width_column, picture.size.width()},
                                            {height_column, picture.size.height()},
                                            {left_column, picture.left},
                                            {gap_column, picture.gap}};
  for (const auto& [column, value] : numbers) row->setText(column, QString::number(value));
}

StackedPicture picture_of(const QTreeWidgetItem& row) {
  const auto value = [&](Column column) { return row.text(column).toInt(); };
  return {.file = path_from_qstring(row.text(path_column)),
          .size = {value(width_column), value(height_column)},
          .left = value(left_column),
          .gap = value(gap_column)};
}

QString description(const LongPictureFault& fault) {
  using enum LongPictureFault::Kind;
  const QString what = fault.kind == unreadable ? QStringLiteral("没有保存：图片无法读取，或者已经损坏：\n")
                       : fault.kind == disk_full
                           ? QStringLiteral("没有保存：磁盘空间不足！\n")
                           : QStringLiteral("没有保存：文件无法写入，请检查文件夹权限！\n");
  return what + path_to_qstring(fault.file);
}
}  // namespace

StitchWindow::StitchWindow(SettingsFile& file, Desktop& desktop, const Path& save_folder)
    : file_(file),
      desktop_(desktop),
      save_folder_(save_folder),
      last_picture_folder_(path_to_qstring(save_folder)),
      form_(std::make_unique<Ui::StitchWindowForm>()) {
  form_->setupUi(this);
  // The values go in before the signals are connected, so that loading doesn't set off the
  // window's own slots. The canvas is then sized and drawn once, at the end.
  for (const auto& [key, control, standard] : settings())
    set_value(control, file.read(section, key, standard));
  connect_canvas();
  connect_list();
  connect_saving();
  apply_canvas_size();
}

// The form still exists here, so the controls can be read. Afterwards the two threads go first, as
// the last members: each jthread asks its work to stop and waits for it, before the form and the
// rest are destroyed.
StitchWindow::~StitchWindow() {
  for (const auto& [key, control, standard] : settings()) file_.write(section, key, value_of(control));
}

// Of a pair of radio buttons one is enough: "a" means that this one is checked, "b" that it isn't.
// Without a stored save folder the one of the main window is used.
std::vector<StitchWindow::Setting> StitchWindow::settings() const {
  return {{"x2", form_->选择框2, "否"},         {"x1", form_->选择框1, "是"},
          {"w", form_->编辑框1, "750"},         {"h", form_->编辑框2, "220"},
          {"s1", form_->组合框1, "自定义大小"}, {"saveurl", form_->编辑框3, path_in_text(save_folder_)},
          {"品质", form_->滑块条1, "75"},       {"颜色", form_->单选框1, "b"},
          {"柔化", form_->滑块条2, "0"},        {"切高", form_->单选框3, "a"},
          {"高1", form_->编辑框4, "500"},       {"高2", form_->编辑框5, "50"},
          {"高3", form_->编辑框6, "200"}};
}

void StitchWindow::connect_canvas() {
  // The settings were loaded before the signal was connected, so the first state is set by hand.
  form_->编辑框2->setDisabled(form_->选择框2->isChecked());
  connect(form_->选择框2, &QCheckBox::toggled, this, [this](bool adapts) {
    form_->编辑框2->setDisabled(adapts);
    draw_stitched_canvas();
  });
  connect(form_->按钮1, &QPushButton::clicked, this, &StitchWindow::apply_canvas_size);
  // A spin box has no signal for the Enter key; its inner line edit has one.
  for (const QSpinBox* box : {form_->编辑框1, form_->编辑框2})
    connect(box->findChild<QLineEdit*>(), &QLineEdit::returnPressed, this, &StitchWindow::apply_canvas_size);
  // activated comes from a choice by the user, not from setCurrentText() in the code.
  connect(form_->组合框1, &QComboBox::activated, this, &StitchWindow::apply_preset_canvas_size);
  form_->图片框1->viewport()->installEventFilter(this);
}

// The canvas has to be resized first: draw_stitched_canvas() takes the size from the canvas, not
// from the boxes.
void StitchWindow::apply_canvas_size() {
  form_->画板1->resize(form_->编辑框1->value(), form_->编辑框2->value());
  draw_stitched_canvas();
}

void StitchWindow::apply_preset_canvas_size() {
  // "750×1000" gives two parts, which go into the boxes. An entry without "×", such as "自定义大小",
  // gives one part and leaves the boxes as they are.
  const QStringList size = form_->组合框1->currentText().split(u'×');
  if (size.size() == 2) form_->编辑框1->setValue(size[0].toInt()), form_->编辑框2->setValue(size[1].toInt());
  // With the box ticked, the next drawing would put the height of the pictures over the chosen
  // one.
  form_->选择框2->setChecked(false);
}

// Draws the rows as they are now, so it has to be called after each change to them. If the height
// adapts, it follows the pictures and is shown in its box; with an empty list the canvas keeps its
// size.
void StitchWindow::draw_stitched_canvas() {
  const std::vector<StackedPicture> stacked = pictures();
  QSize canvas = form_->画板1->size();
  if (!stacked.empty() && form_->选择框2->isChecked()) {
    // Keeps the canvas at least one pixel high, even if the height of the stack comes to 0 or
    // less.
    canvas.setHeight(std::max(height_of(stacked), 1));
    form_->编辑框2->setValue(canvas.height());
  }
  form_->画板1->show_pictures(stacked, canvas);
}

// Puts the canvas at the left or in the middle.
void StitchWindow::place_canvas(Qt::Alignment side) {
  QScrollBar* across = form_->图片框1->horizontalScrollBar();
  form_->图片框1->setAlignment(side | Qt::AlignTop);
  // Half of the range shows the middle of a canvas that is wider than the view: with 400 pixels
  // out of sight the bar goes to 200.
  across->setValue(side == Qt::AlignLeft ? 0 : across->maximum() / 2);
  form_->图片框1->verticalScrollBar()->setValue(0);
}

// Serves three objects: the viewport of the canvas, the box of the slice height, and the viewport
// of the list, which is what remains for the last branch. The events go on to their objects
// afterwards, so a double click in the list still selects as usual.
bool StitchWindow::eventFilter(QObject* object, QEvent* event) {
  const auto is_click = [event](QEvent::Type type, Qt::MouseButton button) {
    // The type is tested before the cast, as other events are no QMouseEvents.
    return event->type() == type && static_cast<QMouseEvent*>(event)->button() == button;
  };
  const bool double_click = is_click(QEvent::MouseButtonDblClick, Qt::LeftButton);
  const bool right_click = is_click(QEvent::MouseButtonPress, Qt::RightButton);
  if (object == form_->图片框1->viewport()) {
    if (double_click) place_canvas(Qt::AlignLeft);
    if (right_click) place_canvas(Qt::AlignHCenter);
  } else if (object == form_->编辑框4) {
    if (event->type() == QEvent::FocusIn)
      QToolTip::showText(QCursor::pos(), form_->编辑框4->toolTip(), form_->编辑框4);
  } else if (double_click) {
    open_single_picture_setup();
  }
  return QWidget::eventFilter(object, event);
}

// The controls know how wide they are in this skin only when the window shows.
void StitchWindow::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  // Room for the scroll bar is added, so that it doesn't cover the edge of the group when it
  // appears.
  form_->滚动区->setMinimumWidth(form_->分组框1->minimumSizeHint().width() +
                                 form_->滚动区->verticalScrollBar()->sizeHint().width());
}

void StitchWindow::connect_list() {
  QTreeWidget* list = form_->超级列表框1;
  list->hideColumn(path_column);
  // Otherwise the last column would take up free width too, and not just the name.
  list->header()->setStretchLastSection(false);
  list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  list->header()->setSectionResizeMode(name_column, QHeaderView::Stretch);
  list->viewport()->installEventFilter(this);
  // The list has no menu of its own: asking for one, as with a right click, makes the canvas read
  // its pictures from the disk again, such as after one was edited.
  connect(list, &QWidget::customContextMenuRequested, form_->画板1, &PictureCanvas::read_again);
  // Return and the Enter of the number pad are different keys. Both work only while the list
  // itself has the focus.
  for (const auto key : {Qt::Key_Return, Qt::Key_Enter})
    connect(new QShortcut(key, list, {}, {}, Qt::WidgetShortcut), &QShortcut::activated, this,
            &StitchWindow::open_single_picture_setup);
  connect(form_->按钮2, &QPushButton::clicked, this, &StitchWindow::add_stitch_pictures);
  connect(form_->按钮3, &QPushButton::clicked, this, &StitchWindow::remove_stitch_rows);
  connect(form_->按钮6, &QPushButton::clicked, this, [this] { move_stitch_rows(-1); });
  connect(form_->按钮7, &QPushButton::clicked, this, [this] { move_stitch_rows(1); });
  connect(form_->按钮8, &QPushButton::clicked, this, &StitchWindow::replace_stitch_picture);
}

// The list is the one place where the pictures are kept, so they are built from the rows at each
// call, from top to bottom.
std::vector<StackedPicture> StitchWindow::pictures() const {
  std::vector<StackedPicture> pictures;
  for (int row = 0; row < form_->超级列表框1->topLevelItemCount(); ++row)
    pictures.push_back(picture_of(*form_->超级列表框1->topLevelItem(row)));
  return pictures;
}

QTreeWidgetItem* StitchWindow::selected_row() const {
  const QList<QTreeWidgetItem*> selected = form_->超级列表框1->selectedItems();
  return selected.isEmpty() ? nullptr : selected.first();
}

void StitchWindow::add_stitch_pictures() {
  choose_files(this,
               {.title = QStringLiteral("请选择要拼接的图片（图片过大可能会导入失败）"),
                .start = last_picture_folder_,
                .filter = picture_filter(),
                .several = true},
               [this](const QStringList& files) {
                 measure(files, [this](const StackedPicture& picture) {
                   // An item that is made with the list as its parent appends itself, and belongs
                   // to the list.
                   show_row(new QTreeWidgetItem(form_->超级列表框1), picture);
                 });
               });
}

void StitchWindow::replace_stitch_picture() {
  QTreeWidgetItem* row = selected_row();
  if (!row) return tell(this, QStringLiteral("Tarnell提醒您："), QStringLiteral("未选择要替换的图片！"));
  choose_files(this,
               {.title = QStringLiteral("选择要替换的图片"),
                .start = last_picture_folder_,
                .filter = picture_filter()},
               [this, row](const QStringList& files) {
                 // The row must live until the reading ends; measure() locks the list for that
                 // time. The new picture brings its own left margin and gap, so those of the row
                 // are not kept.
                 measure(files, [row](const StackedPicture& picture) { show_row(row, picture); });
               });
}

// Measures the pictures on another thread, since there may be many, and the disk may be slow. The list is
// locked meanwhile.
void StitchWindow::measure(const QStringList& files, std::function<void(const StackedPicture&)> take) {
  // Needs at least one file. Its folder is where the next dialog starts.
  last_picture_folder_ = QFileInfo(files.first()).path();
  form_->分组框3->setEnabled(false);
  // The width is read here, since the other thread mustn't touch the controls. 0 stands for
  // pictures that keep their own size.
  const auto read = [files,
                     width = form_->选择框1->isChecked() ? form_->画板1->width() : 0](std::stop_token stop) {
    std::vector<StackedPicture> pictures;
    pictures.reserve(static_cast<std::size_t>(files.size()));
    for (const QString& file : files) {
      if (stop.stop_requested()) break;
      const Path path = path_from_qstring(file);
      const auto picture = Picture::read(read_file(path).value_or(Bytes()));
      // A file that can't be read keeps its place in the result with an empty size, by which it is
      // later told apart and reported.
      const QSize size = picture ? QSize(picture->width(), picture->height()) : QSize();
      pictures.push_back(
          {.file = path, .size = size.isEmpty() || !width ? size : scaled_to_width(size, width)});
    }
    return pictures;
  };
  reading_ = in_background(this, read, [this, take](const std::vector<StackedPicture>& pictures) {
    QStringList unreadable;
    for (const StackedPicture& picture : pictures) {
      if (picture.size.isEmpty())
        unreadable += path_to_qstring(picture.file);
      else
        take(picture);
    }
    // The group has to be enabled before the focus is set, as a disabled list can't take it.
    form_->分组框3->setEnabled(true);
    form_->超级列表框1->setFocus();
    draw_stitched_canvas();
    // There was at least one file, and even an unreadable one leaves an entry. An empty result
    // therefore means that the reading itself broke off.
    if (pictures.empty()) tell(this, QStringLiteral("Tarnell提醒您："), QStringLiteral("读取图片时出错了！"));
    if (!unreadable.isEmpty())
      tell(this, QStringLiteral("Tarnell提醒您："),
           QStringLiteral("这些文件不是图片，或者已经损坏：\n") + unreadable.join(u'\n'));
  });
}

void StitchWindow::remove_stitch_rows() {
  // An item that is deleted takes itself out of its list.
  qDeleteAll(form_->超级列表框1->selectedItems());
  draw_stitched_canvas();
}

// Moves the selected rows together, by one place.
void StitchWindow::move_stitch_rows(int way) {
  QTreeWidget* list = form_->超级列表框1;
  const auto place = [list](QTreeWidgetItem* row) { return list->indexOfTopLevelItem(row); };
  QList<QTreeWidgetItem*> rows = list->selectedItems();
  // The row that is foremost in the direction of the move comes first, so that none jumps over
  // another. Rows 1 and 2 going down: 2 moves to 3, then 1 to 2. Going up, 1 moves to 0, then 2 to
  // 1.
  std::ranges::sort(rows, {}, [&](QTreeWidgetItem* row) { return -way * place(row); });
  // Beyond either end topLevelItem() gives null. If the foremost row has no room, none of them
  // moves, and so they keep their distances.
  if (rows.isEmpty() || !list->topLevelItem(place(rows.first()) + way)) return;
  for (QTreeWidgetItem* row : rows) {
    const int from = place(row);
    list->insertTopLevelItem(from + way, list->takeTopLevelItem(from));
  }
  // Rows lose their selection when they are taken out. setCurrentItem() may change the selection
  // too, so the rows are selected again after it.
  list->clearSelection();
  list->setCurrentItem(rows.first());
  for (QTreeWidgetItem* row : rows) row->setSelected(true);
  draw_stitched_canvas();
}

// Without a selected row this adds pictures instead, so a double click into an empty list opens
// the file dialog.
void StitchWindow::open_single_picture_setup() {
  QTreeWidgetItem* row = selected_row();
  if (!row) return add_stitch_pictures();
  // open() returns at once, so the dialog can't be a local object; it deletes itself after
  // closing. It blocks this window meanwhile, which keeps the user from removing the row that the
  // slot holds.
  auto* setup = new PictureSetup(this, picture_of(*row));
  setup->setAttribute(Qt::WA_DeleteOnClose);
  connect(setup, &QDialog::accepted, this, [this, setup, row] {
    show_row(row, setup->picture());
    draw_stitched_canvas();
  });
  setup->open();
}

void StitchWindow::connect_saving() {
  form_->编辑框4->installEventFilter(this);
  // The bar must be hidden before the boxes are switched, since its state tells whether a save is
  // running.
  form_->进度条1->hide();
  switch_slice_height_boxes();
  connect(form_->单选框3, &QRadioButton::toggled, this, &StitchWindow::switch_slice_height_boxes);
  take_copied_files(form_->编辑框3);
  connect(form_->按钮4, &QPushButton::clicked, this, [this] { choose_folder(form_->编辑框3); });
  connect(form_->按钮5, &QPushButton::clicked, this, &StitchWindow::start_save_sliced_pictures);
}

bool StitchWindow::is_saving() const {
  // isVisibleTo() tells whether the bar would show if the window did. Plain isVisible() would be
  // false during a save while the window is hidden.
  return form_->进度条1->isVisibleTo(this);
}

// Sets the controls for slicing from two states: nothing can be changed during a save; otherwise
// either the fixed height or the two limits of the random heights are open. Call it after either
// state changes.
void StitchWindow::switch_slice_height_boxes() {
  const bool saving = is_saving(), fixed = form_->单选框3->isChecked();
  for (QWidget* control : std::initializer_list<QWidget*>{form_->按钮5, form_->单选框3, form_->单选框4})
    control->setEnabled(!saving);
  form_->编辑框4->setEnabled(!saving && fixed);
  form_->编辑框5->setEnabled(!saving && !fixed), form_->编辑框6->setEnabled(!saving && !fixed);
}

// Gathers the controls into a value that the saving thread can use without touching them.
LongPicture StitchWindow::long_picture() {
  LongPicture picture{.pictures = pictures(),
                      .canvas = form_->画板1->size(),
                      .look = {.quality = form_->滑块条1->value(),
                               .grey = form_->单选框1->isChecked(),
                               .smoothing = form_->滑块条2->value(),
                               .optimal_code = true}};
  const int height = picture.canvas.height();
  if (form_->单选框3->isChecked()) {
    // The canvas fits into one slice, so the list of slices stays as it is and nothing is cut.
    if (form_->编辑框4->value() >= height) return picture;
    picture.slices = equal_slices(height, form_->编辑框4->value());
    // One digit more than the count has: 9 slices give 2 digits, 12 give 3.
    picture.digits = static_cast<int>(std::to_string(picture.slices.size()).size()) + 1;
    return picture;
  }
  // A new seed each time, so that saves don't repeat the same heights.
  std::minstd_rand random(std::random_device{}());
  // No slice can be higher than the canvas: with 200 in the box and a canvas of 120, the limit is
  // 120.
  const int highest = std::min(form_->编辑框6->value(), height);
  picture.slices = random_slices(height, form_->编辑框5->value(), highest, random);
  picture.digits = 5;
  return picture;
}

void StitchWindow::start_save_sliced_pictures() {
  const QString folder = form_->编辑框3->text();
  if (!QFileInfo(folder).isDir())
    return tell(this, QStringLiteral("信息："), QStringLiteral("保存的位置不存在！"),
                [this] { choose_folder(form_->编辑框3); });
  form_->进度条1->setValue(0);
  // The bar is shown before the boxes are switched, because is_saving() goes by it.
  form_->进度条1->show();
  form_->按钮5->setText(QStringLiteral("正在保存"));
  switch_slice_height_boxes();
  // Called from the saving thread, so the value is queued to the thread of the bar.
  const auto progress = [this](int percent) {
    QMetaObject::invokeMethod(
        form_->进度条1, [this, percent] { form_->进度条1->setValue(percent); }, Qt::QueuedConnection);
  };
  // The time to the second and the number of rows: with 12 rows the name ends in "-12".
  const QString name = QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMddHHmmss-")) +
                       QString::number(form_->超级列表框1->topLevelItemCount());
  const LongPicture picture = long_picture();
  const auto save = [picture, folder = path_from_qstring(folder), name = from_qstring(name),
                     progress](std::stop_token stop) {
    return save_long_picture(picture, folder, free_long_picture_name(folder, name), progress,
                             std::move(stop));
  };
  // A picture counts as cut if any part of its place lies outside the canvas, such as one 500 high
  // on a canvas of 220. This is worked out from the same copy that is saved, so later changes to
  // the list don't matter.
  const bool is_cut = std::ranges::any_of(places(picture.pictures), [&](const QRect& place) {
    return !QRect({}, picture.canvas).contains(place);
  });
  // The last argument holds a fault, because saved() takes an empty optional for success.
  saving_ = in_background(
      this, save, [this, is_cut](const auto& fault) { saved(fault, is_cut); },
      std::optional(LongPictureFault{}));
}

void StitchWindow::saved(const std::optional<LongPictureFault>& fault, bool is_cut) {
  // Hiding the bar ends the state of saving, and has to come before the boxes are switched back.
  form_->进度条1->hide();
  form_->按钮5->setText(QStringLiteral("保存图片"));
  switch_slice_height_boxes();
  if (fault) return tell(this, QStringLiteral("Tarnell提醒您："), description(*fault));
  emit work_ended();  // After a fault the program stays, so that the user can read of it.
  const QString what =
      is_cut ? QStringLiteral("图片超出画布的部分没有保存！请勾选“自适应高度”，或者检查宽度和边距。\n\n")
             : QStringLiteral("保存成功！ ");
  ask(this, QStringLiteral("恭喜"), what + QStringLiteral("是否现在打开保存的位置？"),
      [this] { desktop_.open_folder(path_from_qstring(form_->编辑框3->text())); });
}
