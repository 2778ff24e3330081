#pragma once
// Lists whose rows have a tick. Every click on a row turns it, wherever the row is hit, and so does the space
// bar.

class QCheckBox;
class QTreeWidget;

// `all` ticks and unticks the whole list. It stays ticked only while all rows are.
void connect_ticks(QTreeWidget* list, QCheckBox* all);
