#pragma once
// Lets a click anywhere on a row tick it. A click on the tick box itself has already done that.
#include <QTreeWidget>
#include <memory>

inline void tick_clicked_rows(QTreeWidget* list) {
  const auto before = std::make_shared<Qt::CheckState>();
  QObject::connect(list, &QTreeWidget::itemPressed, list,
                   [before](const QTreeWidgetItem* row) { *before = row->checkState(0); });
  QObject::connect(list, &QTreeWidget::itemClicked, list, [before](QTreeWidgetItem* row) {
    if (row->checkState(0) == *before)
      row->setCheckState(0, *before == Qt::Checked ? Qt::Unchecked : Qt::Checked);
  });
}
