#pragma once
// What all windows that gather links have: a worker, the box for its links, and the way to the main list.
#include <QDialog>
#include <thread>

#include "app/collect/worker_host.h"
#include "app/common/program.h"

class QAbstractButton;
class QAbstractSlider;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QProgressBar;

// What the lines of the box 排序方式 mean for whole shops and their categories.
constexpr Order shop_orders[] = {&Orders::usual,      &Orders::sales,   &Orders::popular, &Orders::newest,
                                 &Orders::favourites, &Orders::dearest, &Orders::cheapest};

class Collector : public QDialog {
  Q_OBJECT
 public:
  ~Collector() override;
  bool runs() const { return stop_button_ != nullptr; }
  Text take_links();  // They leave the window, so that nobody gets them twice.

 signals:
  void links_taken(const Text& lines, bool in_place_of_the_list);
  void work_ended();

 protected:
  struct Controls {
    QPlainTextEdit* links;
    QProgressBar* progress;
    QLabel* status;
    QLabel* counter = nullptr;  // null: the counter stands behind the status.
    QAbstractSlider* slider = nullptr;
    int slider_step = 0;             // How many milliseconds one step of the slider means.
    std::vector<QWidget*> locked{};  // Controls that are locked while a worker runs.
    QLineEdit* address = nullptr;    // The box for the site's address.
    QAbstractButton *visit = nullptr, *clear = nullptr;
  };
  using Work = std::function<void(const CrawlRun&)>;

  Collector(QWidget* parent, const Program&);
  void use(const Controls&);
  // Starts the work. The button that was clicked stops it until `then` is called.
  void start(QAbstractButton*, Work, std::function<void()> then = {});
  // `then` learns for each search whether it has brought everything.
  void search(QAbstractButton*, std::vector<Search>,
              std::function<void(const std::vector<bool>& whole)> then = {});
  void stop();
  void refuse(const QString& why);
  void hand_over();
  Text links() const;

  void keyPressEvent(QKeyEvent*) override;

  const Program& program_;

 private:
  void connect_address();
  void add_lines(const std::vector<Text>&);
  void show_status();
  void ended(bool is_whole, const std::function<void()>& then);

  Controls controls_{};
  QString status_, counter_, button_text_;
  QAbstractButton* stop_button_ = nullptr;
  std::shared_ptr<void> awake_;  // Held while the worker runs.
  WorkerHost host_;
  std::jthread worker_;  // The last member, so that the worker ends before the things that it uses.
};
