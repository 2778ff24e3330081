#include "app/common/row_ticks.h"

#include <QCheckBox>
#include <QMouseEvent>
#include <QStyledItemDelegate>
#include <QTreeWidget>
#include <utility>

namespace {

// Qt alone turns a tick only where its box is hit, and by a double click only once.
class RowTicks : public QStyledItemDelegate {
 public:
  explicit RowTicks(QTreeWidget* list) : QStyledItemDelegate(list), list_(list) {
    list->setItemDelegate(this);
    list->viewport()->installEventFilter(this);
  }

 private:
  bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                   const QModelIndex& cell) override {
    return event->type() == QEvent::KeyPress &&
           QStyledItemDelegate::editorEvent(event, model, option, cell.siblingAtColumn(0));
  }

  bool eventFilter(QObject*, QEvent* event) override {
    const bool press =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!press && event->type() != QEvent::MouseButtonRelease) return false;
    const auto* mouse = static_cast<QMouseEvent*>(event);
    if (mouse->button() != Qt::LeftButton) return false;
    press ? pressed(mouse->position().toPoint()) : released(mouse->position().toPoint());
    return false;
  }

  void pressed(const QPoint& place) {
    pressed_row_ = list_->indexAt(place);
    pressed_place_ = list_->visualItemRect(list_->itemAt(place));
  }

  // The list may have scrolled to a new row since the press, so the row's old place tells whether the mouse
  // has left it.
  void released(const QPoint& place) {
    QTreeWidgetItem* row = list_->itemFromIndex(std::exchange(pressed_row_, {}));
    if (row && pressed_place_.contains(place))
      row->setCheckState(0, row->checkState(0) == Qt::Checked ? Qt::Unchecked : Qt::Checked);
  }

  QTreeWidget* const list_;
  QPersistentModelIndex pressed_row_;
  QRect pressed_place_;
};

}  // namespace

void connect_ticks(QTreeWidget* list, QCheckBox* all) {
  new RowTicks(list);
  QObject::connect(all, &QCheckBox::toggled, list, [list](bool on) {
    // Where a row has just lost its tick, the others keep theirs.
    if (!on && *QTreeWidgetItemIterator(list, QTreeWidgetItemIterator::NotChecked)) return;
    for (QTreeWidgetItemIterator row(list); *row; ++row)
      (*row)->setCheckState(0, on ? Qt::Checked : Qt::Unchecked);
  });
  QObject::connect(list, &QTreeWidget::itemChanged, all, [all](const QTreeWidgetItem* row) {
    if (row->checkState(0) != Qt::Checked) all->setChecked(false);
  });
  // Queued, since the list also empties itself while its window is being deleted.
  QObject::connect(
      list->model(), &QAbstractItemModel::modelReset, all, [all] { all->setChecked(false); },
      Qt::QueuedConnection);
}
