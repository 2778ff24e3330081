#pragma once
// Asks what closing the main window means: to wait for the batch, or to quit at once.
#include <QDialog>
#include <memory>

#include "platform/text_codec.h"

namespace Ui {
class ClosePromptForm;
}

class ClosePrompt : public QDialog {
 public:
  ClosePrompt(QWidget* parent, View remembered, bool batch_runs);
  ~ClosePrompt() override;
  bool wait_for_batch() const;
  Text remembered() const;  // "a": wait, "b": quit at once, "": ask again

 private:
  std::unique_ptr<Ui::ClosePromptForm> form_;
};
