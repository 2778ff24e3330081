#pragma once
// Asks what closing the main window means: to wait until nothing is at work, or to quit at once.
#include <QDialog>
#include <memory>

#include "platform/text_codec.h"

namespace Ui {
class ClosePromptForm;
}

class ClosePrompt : public QDialog {
 public:
  ClosePrompt(QWidget* parent, View remembered, bool is_working);
  ~ClosePrompt() override;
  bool waits() const;
  Text remembered() const;  // "a": wait, "b": quit at once, "": ask again

 private:
  std::unique_ptr<Ui::ClosePromptForm> form_;
};
