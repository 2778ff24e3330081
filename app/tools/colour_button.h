#pragma once
// A button that shows a colour, and lets the user choose another one.
#include <QPushButton>

class ColourButton : public QPushButton {
  Q_OBJECT
 public:
  explicit ColourButton(QWidget* parent);
  QColor colour() const { return colour_; }
  void set_colour(const QColor&);

 signals:
  void colour_changed();

 private:
  bool eventFilter(QObject* field, QEvent*) override;
  void choose();
  QColor colour_;
};
