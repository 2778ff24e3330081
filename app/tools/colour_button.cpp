#include "app/tools/colour_button.h"

#include <QColorDialog>
#include <QEvent>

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
  for (auto* part : dialog->findChildren<QWidget*>())
    if (QByteArrayView(part->metaObject()->className()).endsWith("QColorPicker"))
      part->installEventFilter(this);
  dialog->open();
}

// The dialog's large field shows all colours in one brightness. A click there would keep that of the colour
// before, and black would stay black.
bool ColourButton::eventFilter(QObject* field, QEvent* event) {
  constexpr int shown_brightness = 200;
  if (event->type() == QEvent::MouseButtonPress)
    static_cast<QColorDialog*>(static_cast<QWidget*>(field)->window())
        ->setCurrentColor(QColor::fromHsv(0, 0, shown_brightness));
  return QPushButton::eventFilter(field, event);
}
