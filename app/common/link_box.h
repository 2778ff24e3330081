#pragma once
// The box that holds the link list. Whatever the program changes in it is an edit that Ctrl+Z takes back.
#include <QPlainTextEdit>
#include <QTextBlock>
#include <vector>

#include "platform/text_codec.h"

class LinkBox : public QPlainTextEdit {
  Q_OBJECT
 public:
  using QPlainTextEdit::QPlainTextEdit;
  Text list() const;
  void set_list(View list);
  // Adds the links that the list lacks, each on a line of its own.
  bool add_links(std::vector<Text> links);
  // Removes the line of this link, also when it has https in place of http, and the line of a folder that has
  // no other link. Returns the link's line as it stood; "": the list doesn't have it.
  Text remove_link(View link);
  // The marks stay until the next call. The first marked link comes into view.
  void mark_links(const std::vector<Text>& links);
  bool takes(const QMimeData* data) const { return isEnabled() && canInsertFromMimeData(data); }
  void take(const QMimeData* data) { insertFromMimeData(data); }  // Takes what was dropped beside the box.

 signals:
  void left();  // The user went to another part of the window, not to another program.
  void double_clicked();
  void replaced();  // A dropped list took the place of the one that was there.

 protected:
  void focusOutEvent(QFocusEvent*) override;
  void mouseDoubleClickEvent(QMouseEvent*) override;
  bool canInsertFromMimeData(const QMimeData*) const override;
  void insertFromMimeData(const QMimeData*) override;

 private:
  void paste_text(const QMimeData*);
  void paste_lines(const QString& text);
  QTextBlock find_link(View link);

  // The line where the latest link was found: a batch goes through the list from top to bottom.
  int latest_ = 0;
};

// The list as the batch reads it. Links are gbk_address: by it earlier versions knew them, and a link in a
// copied text doesn't end at a foreign letter.
Text list_from_qstring(const QString& list);
