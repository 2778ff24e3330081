#include "app/tools/colour_button.h"

#include <QColorDialog>

ColourButton::ColourButton(QWidget* parent) : QPushButton(parent) {
  connect(this, &QPushButton::clicked, this, &ColourButton::choose);
}

void ColourButton::set_colour(const QColor& colour) {
  colour_ = colour;
  QPixmap sample(iconSize() * devicePixelRatioF());
  sample.fill(colour);
  setIcon(sample);
  setText(colour.name());
  emit colour_changed();
}

void ColourButton::choose() {
  auto* dialog = new QColorDialog(colour_, this);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QColorDialog::colorSelected, this, &ColourButton::set_colour);
  dialog->open();
}
