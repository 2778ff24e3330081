// The list of an album window.
#include <QCheckBox>
#include <QHeaderView>
#include <QMenu>
#include <QTreeWidget>

#include "app/albums/album_window.h"
#include "app/common/file_dialogs.h"
#include "app/common/row_ticks.h"
#include "platform/gui/text.h"
#include "toolkit/picture.h"
#include "toolkit/records.h"

namespace {

// The cover, cut to the shape in which the list shows it, so that no borders are left.
QImage cover_picture(const Bytes& bytes, const QSize& size) {
  // Bytes that can't be read as a picture give a null image; insert_row() then leaves the row
  // without an icon.
  const std::optional<Picture> picture = Picture::read(bytes);
  if (!picture) return {};
  const QSize whole(picture->width(), picture->height());
  // Scaled until both sides fill the shape, then cut. For a shape of 200×200, a picture of 800×400
  // becomes 400×200 and loses 100 on the left and on the right; one of 400×800 becomes 200×400 and
  // loses its lower half, since the cut starts at the top.
  const QImage cover = picture->image(whole.scaled(size, Qt::KeepAspectRatioByExpanding));
  // The largest area of the wanted shape that fits in the cover. For the shape 200×200 and a cover
  // of 100×50 it is 50×50, taken from x = 25.
  const QSize part = size.scaled(cover.size(), Qt::KeepAspectRatio);  // a small cover isn't enlarged
  return cover.copy(QRect(QPoint((cover.width() - part.width()) / 2, 0), part));
}

}  // namespace

// In the form's list of columns "title:600" is a column of that width, and "url:0" one that nobody sees.
void AlbumWindow::connect_list() {
  // Read here on the window's thread, so that add_row() needs no widget when it scales on the
  // worker's thread.
  cover_size_ = list_->iconSize() * 2;
  for (const QString& column : list_->property("columns").toStringList()) {
    // The place is the number of columns taken so far, so the property must name them in the order
    // of the list. A name without a width gives 0 and is hidden like "url:0".
    const int place = static_cast<int>(columns_.size()), width = column.section(u':', 1).toInt();
    columns_.push_back(from_qstring(column.section(u':', 0, 0)));
    list_->setColumnWidth(place, width);
    list_->setColumnHidden(place, width == 0);
  }
  list_->setContextMenuPolicy(Qt::CustomContextMenu);
  connect(list_, &QWidget::customContextMenuRequested, this, &AlbumWindow::show_row_menu);
  // A double click opens the folder only in lists without ticks; the others are tied to their 全选项
  // box instead.
  if (!list_->property("ticks").toBool()) {
    connect(list_, &QTreeWidget::itemDoubleClicked, this,
            [this] { program_.desktop.open_folder(path_from_text(field("folder"))); });
    return;
  }
  connect_ticks(list_, findChild<QCheckBox*>(QStringLiteral("全选项")));
}

int AlbumWindow::column(View name) const {
  // The answer is -1 for a column that the form doesn't have; callers that fill or read cells test
  // for it.
  const auto found = std::find(columns_.begin(), columns_.end(), name);
  return found == columns_.end() ? -1 : static_cast<int>(found - columns_.begin());
}

// Called on the worker's thread, where the covers are scaled down.
void AlbumWindow::add_row(const Album& album, const Bytes& cover) {
  // Only the QImage is made here. The QPixmap for the icon has to wait for insert_row(), which
  // runs on the window's thread.
  const QImage picture = cover_picture(cover, cover_size_);
  post([=, this] { insert_row(album, picture); });
}

void AlbumWindow::insert_row(const Album& album, const QImage& cover) {
  // An album and its row share one index: change_row() and order() rely on it, so both must grow
  // and be emptied together. A form without a list still collects the albums.
  albums_.push_back(album);
  if (!list_) return;
  auto* row = new QTreeWidgetItem;
  // Counted after the album was added, so the numbers begin with 1.
  const std::pair<View, Text> fields[] = {{"number", std::to_string(albums_.size())},
                                          {"title", album.title},
                                          {"count", album.count},
                                          {"url", album.url},
                                          {"state", "未下载"}};
  const auto show = [&](View name, const Text& text) {
    if (const int place = column(name); place >= 0) row->setText(place, to_qstring(text));
  };
  for (const auto& [name, text] : fields) show(name, text);
  // Comes after the fixed fields, so a value in more, such as another state, replaces the one
  // shown above.
  for (const auto& [name, text] : album.more) show(name, text);
  if (!cover.isNull()) row->setIcon(0, QIcon(QPixmap::fromImage(cover)));
  row->setData(0, Qt::AccessibleTextRole, to_qstring(album.title));
  list_->addTopLevelItem(row);
  // An item gets its check box by being given a check state, so rows of lists without ticks must
  // not receive one.
  if (list_->property("ticks").toBool()) row->setCheckState(0, Qt::Unchecked);
  list_->scrollToItem(row);
}

void AlbumWindow::change_row(int row, const Text& column, const Text& text) {
  post([=, this] {
    // Kept in the album even if the form has no such column, so that the next order() hands it to
    // the work again. The row counts from 0 and must exist by the time this runs.
    albums_[static_cast<std::size_t>(row)].more[column] = text;
    const int place = this->column(column);
    if (!list_ || place < 0) return;
    list_->topLevelItem(row)->setText(place, to_qstring(text));
    if (column == "state" && text == site_.words.running) list_->scrollToItem(list_->topLevelItem(row));
  });
}

void AlbumWindow::clear_rows() {
  // Queued like the rows themselves, so rows posted earlier are added first and then cleared with
  // the others.
  post([this] {
    albums_.clear();
    if (list_) list_->clear();
  });
}

// The rows follow the box by themselves.
void AlbumWindow::tick_all() {
  auto* box = findChild<QCheckBox*>(QStringLiteral("全选项"));
  // Without rows there is nothing to tick, so the box springs back. The caption below names what
  // the next click does.
  if (albums_.empty() && box->property("needsRows").toBool()) box->setChecked(false);
  box->setText(box->isChecked() ? QStringLiteral("取消选择") : QStringLiteral("全部选择"));
}

Text AlbumWindow::field(const char* name) const {
  const int place = column(name);
  // Reads the current row, the one with the focus, and not the selected or ticked ones. Without a
  // current row or such a column the text is empty, which show_row_menu() uses to disable actions.
  const QTreeWidgetItem* row = list_->currentItem();
  return row && place >= 0 ? from_qstring(row->text(place)) : Text{};
}

void AlbumWindow::show_row_menu(const QPoint& place) {
  if (list_->actions().isEmpty()) return;
  auto* menu = new QMenu(list_);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->addActions(list_->actions());
  // The actions belong to the list and outlive the menu, so their state is worked out afresh at
  // each opening. Clearing is barred during work because the worker addresses rows by their index.
  for (QAction* action : list_->actions()) {
    const QString work = action->property("work").toString();
    if (work == QStringLiteral("open_row_page")) action->setEnabled(!field("url").empty());
    if (work == QStringLiteral("open_row_folder")) action->setEnabled(!field("folder").empty());
    if (work == QStringLiteral("clear_rows")) action->setEnabled(!pressed_);
  }
  menu->popup(list_->viewport()->mapToGlobal(place));
}

// ---- export

void AlbumWindow::invert_selection() {
  for (int row = 0; row < list_->topLevelItemCount(); ++row) {
    QTreeWidgetItem* item = list_->topLevelItem(row);
    item->setSelected(!item->isSelected());
  }
  list_->setFocus();
}

void AlbumWindow::export_rows() {
  if (list_->selectedItems().isEmpty()) return message("请先选择要导出的内容！");
  // The dialog starts one level above the folder of the first selected row.
  const Path folder = path_from_text(from_qstring(list_->selectedItems()[0]->text(column("folder"))));
  choose_new_file(this,
                  {.title = QStringLiteral("选择导出的文件名"),
                   .start = path_to_qstring(folder.parent_path()),
                   .filter = QStringLiteral("EXCEL表格 (*.xls)")},
                  QStringLiteral(".xls"), [this](const Path& file) { write_table(file); });
}

// Writes all columns but the folder and the state.
void AlbumWindow::write_table(const Path& file) {
  // The header and the rows go through the same function and so lose the same columns and stay
  // aligned. Hidden columns such as the address are written too.
  const auto line = [this](const QTreeWidgetItem* row) {
    std::vector<Text> fields;
    for (int column = 0; column < list_->columnCount(); ++column)
      if (column != this->column("folder") && column != this->column("state"))
        fields.push_back(from_qstring(row->text(column)));
    return table_row(fields);
  };
  Text table = line(list_->headerItem());
  int count = 0;
  // Walking the list instead of the selection keeps the rows in the order shown, whatever order
  // they were selected in.
  for (int row = 0; row < list_->topLevelItemCount(); ++row)
    if (const QTreeWidgetItem* item = list_->topLevelItem(row); item->isSelected())
      table += "\r\n" + line(item), ++count;
  if (!write_text(file, table)) return message("导出失败，请检查文件是否正在使用！");
  // message() only queues its box, so the request to open the file goes out before the box
  // appears.
  message("所选择的" + std::to_string(count) + "个记录已经导出表格了！\r\n\r\n请用EXCEL打开即可。");
  program_.desktop.open_file(file);
}
