#pragma once
// The window that sets the size and place of one picture in the long picture.
#include <QDialog>
#include <memory>

#include "toolkit/stitching.h"

namespace Ui {
class PictureSetupForm;
}

class PictureSetup : public QDialog {
 public:
  PictureSetup(QWidget* parent, const StackedPicture&);
  ~PictureSetup() override;
  StackedPicture picture() const;  // The picture as it is set now.

 private:
  void preview_single_picture();

  Path file_;
  std::unique_ptr<Ui::PictureSetupForm> form_;
};
