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
  bool add_links(const std::vector<Text>& links);  // those that it lacks, each on a line of its own
  // The whole line that is this link, with http or https alike, and the name of a folder that has no other
  // one; gives the link's line as it stood, "" when there is none.
  Text remove_link(View link);
  void mark_links(const std::vector<Text>& links);  // until the next call; the first one comes into view
  bool takes(const QMimeData* data) const { return isEnabled() && canInsertFromMimeData(data); }
  void take(const QMimeData* data) { insertFromMimeData(data); }  // what was dropped beside the box

 signals:
  void left();  // for another part of the window, not for another program
  void double_clicked();

 protected:
  void focusOutEvent(QFocusEvent*) override;
  void mouseDoubleClickEvent(QMouseEvent*) override;
  bool canInsertFromMimeData(const QMimeData*) const override;
  void insertFromMimeData(const QMimeData*) override;

 private:
  void paste_text(const QMimeData*);
  void paste_lines(const QString& text);
  QTextBlock find_link(View link);

  int latest_ = 0;  // where the latest link was found: a batch goes through the list from top to bottom
};

// A list as the batch reads it. Letters of a link that GBK lacks are written as a browser sends them.
Text list_from_qstring(const QString& list);
