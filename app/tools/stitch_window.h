#pragma once
// Stacks pictures into one long picture and saves it in slices, as descriptions need them.
#include <QWidget>
#include <memory>
#include <optional>
#include <thread>

#include "platform/desktop.h"
#include "platform/settings_file.h"
#include "toolkit/long_picture.h"

class QTreeWidgetItem;
namespace Ui {
class StitchWindowForm;
}

class StitchWindow : public QWidget {
  Q_OBJECT
 public:
  StitchWindow(SettingsFile&, Desktop&, const Path& save_folder);
  ~StitchWindow() override;  // Writes the window's settings into the file.
  bool is_saving() const;

 signals:
  void work_ended();

 protected:
  bool eventFilter(QObject*, QEvent*) override;
  void showEvent(QShowEvent*) override;

 private:
  struct Setting {
    View key;
    QWidget* control;
    Text standard;
  };
  std::vector<Setting> settings() const;

  void connect_canvas();
  void connect_list();
  void connect_saving();

  void apply_canvas_size();
  void apply_preset_canvas_size();
  void draw_stitched_canvas();
  void place_canvas(Qt::Alignment side);

  std::vector<StackedPicture> pictures() const;
  QTreeWidgetItem* selected_row() const;  // null: no row is selected.
  void add_stitch_pictures();
  void replace_stitch_picture();
  void measure(const QStringList& files, std::function<void(const StackedPicture&)> take);
  void remove_stitch_rows();
  void move_stitch_rows(int way);
  void open_single_picture_setup();

  void switch_slice_height_boxes();
  void start_save_sliced_pictures();
  LongPicture long_picture();
  void saved(const std::optional<LongPictureFault>&, bool is_cut);

  SettingsFile& file_;
  Desktop& desktop_;
  Path save_folder_;  // The save folder of the main window.
  QString last_picture_folder_;
  std::unique_ptr<Ui::StitchWindowForm> form_;
  std::jthread reading_, saving_;
};
