#pragma once
// Looks for a newer version, offers it, and fetches it when the user wants it.
#include <QDialog>
#include <thread>

#include "app/common/preferences.h"
#include "app/update/update.h"

class Updates : public QObject {
  Q_OBJECT
 public:
  Updates(QWidget* window, Http&, const Preferences&, Path data_folder);
  void check();           // The user asked for it.
  void check_at_start();  // Checks only when the settings say so.

 signals:
  void page_asked();                        // The user wants the maker's download page.
  void program_ready(const Path& program);  // The newer program is to be started in place of this one.

 private:
  UpdateSource source() const;
  void find_newest(std::function<void(const Text& version)> then);
  void offer(const Text& newest);
  void take(const Text& newest);
  void fetch(const Text& newest);
  void fetched(QDialog*, const Text& newest, bool whole);

  QWidget* window_;
  Http& http_;
  const Preferences& preferences_;
  Path data_folder_;
  std::jthread check_, log_, fetch_;
};
