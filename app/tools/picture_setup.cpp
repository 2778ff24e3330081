/*
 * Fills the form from one picture, and builds the picture anew from the form whenever it is asked
 * for. The preview puts that picture alone on a canvas just large enough for it, first on opening
 * and then at each press of its button. The file can't be changed here.
 */
#include "app/tools/picture_setup.h"

#include "platform/gui/text.h"
#include "ui_picture_setup.h"

PictureSetup::PictureSetup(QWidget* parent, const StackedPicture& picture)
    : QDialog(parent), file_(picture.file), form_(std::make_unique<Ui::PictureSetupForm>()) {
  form_->setupUi(this);
  setWindowTitle(QStringLiteral("设置单张待拼接的图片 （%1）").arg(path_to_qstring(file_)));
  form_->编辑框1->setValue(picture.size.width());
  form_->编辑框2->setValue(picture.size.height());
  form_->编辑框3->setValue(picture.left);
  form_->编辑框4->setValue(picture.gap);
  connect(form_->按钮1, &QPushButton::clicked, this, &QDialog::accept);
  connect(form_->按钮2, &QPushButton::clicked, this, &PictureSetup::preview_single_picture);
  preview_single_picture();
}

PictureSetup::~PictureSetup() = default;

StackedPicture PictureSetup::picture() const {
  return {.file = file_,
          .size = {form_->编辑框1->value(), form_->编辑框2->value()},
          .left = form_->编辑框3->value(),
          .gap = form_->编辑框4->value()};
}

// Shows where the picture will stand on the canvas, at the chosen scale.
void PictureSetup::preview_single_picture() {
  // The first entry of the list gives the largest scale: of ten entries it would mean 10 tenths,
  // and the last 1 tenth.
  const int tenths = form_->组合框1->count() - form_->组合框1->currentIndex();
  const auto scaled = [=](int pixels) { return pixels * tenths / 10; };
  StackedPicture shown = picture();
  shown.size = {scaled(shown.size.width()), scaled(shown.size.height())};
  // The picture above isn't shown here. One that lies on it would stand outside.
  shown.left = scaled(shown.left), shown.gap = std::max(scaled(shown.gap), 0);
  // bottomRight() is the last pixel inside: a picture 300 wide at 20 ends at 319 and needs a
  // canvas of 320.
  const QPoint corner = places({shown}).front().bottomRight();
  form_->画板1->show_pictures({shown}, {corner.x() + 1, corner.y() + 1});
}
