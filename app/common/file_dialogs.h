#pragma once
// The dialogs for files and folders. They don't hold up the program.
#include <QStringList>
#include <functional>

#include "platform/files.h"

class QLineEdit;
class QWidget;

void choose_folder(QLineEdit* box);  // Where pictures are saved. The box then shows the folder.
// What was copied in a file manager may be pasted as "file:///…". The box then shows its path.
void take_copied_files(QLineEdit* box);
QString picture_filter();  // For questions after pictures: all kinds that the program reads.
struct FileQuestion {
  QString title{}, start{}, filter{};
  bool several = false;
};
void choose_files(QWidget* parent, const FileQuestion&, std::function<void(const QStringList&)> then);
// Where to save something. The file gets the ending, like ".txt", whatever points its name has.
void choose_new_file(QWidget* parent, const FileQuestion&, const QString& ending,
                     std::function<void(const Path&)> then);
