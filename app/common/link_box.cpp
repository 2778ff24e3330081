#include "app/common/link_box.h"

#include <QMimeData>
#include <QTextBlock>
#include <QUrl>
#include <algorithm>

#include "app/batch/link_list.h"
#include "platform/gui/text.h"
#include "toolkit/links.h"

namespace {
QList<QUrl> local_files(const QMimeData* data) {
  QList<QUrl> files = data->urls();
  files.removeIf([](const QUrl& url) { return !url.isLocalFile(); });
  return files;
}
}  // namespace

Text list_from_qstring(const QString& list) {
  const Text text = from_qstring(list);
  if (fits_gbk(text)) return text;
  QStringList lines = list.split(u'\n');
  for (QString& line : lines)
    if (line.contains(QStringLiteral("://"))) line = to_qstring(gbk_address(from_qstring(line)));
  return from_qstring(lines.join(u'\n'));
}

Text LinkBox::list() const {
  return list_from_qstring(toPlainText());
}

// Only the part that differs is replaced, so that the caret and the view stay where they are.
void LinkBox::set_list(View list) {
  const QString before = toPlainText();
  const QString after = to_qstring(list).replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
  if (before == after) return;
  const auto shorter = std::min(before.size(), after.size());
  const auto begin =
      std::mismatch(before.begin(), before.begin() + shorter, after.begin()).first - before.begin();
  const auto rest = shorter - begin;
  const auto end =
      std::mismatch(before.rbegin(), before.rbegin() + rest, after.rbegin()).first - before.rbegin();
  QTextCursor edit(document());
  edit.setPosition(static_cast<int>(begin));
  edit.setPosition(static_cast<int>(before.size() - end), QTextCursor::KeepAnchor);
  edit.insertText(after.mid(begin, after.size() - end - begin));
}

bool LinkBox::add_links(std::vector<Text> links) {
  for (Text& link : links) link = gbk_address(link);  // The list has them so, too.
  const Text list = this->list();
  const Text missing = missing_links(list, links);
  if (!missing.empty()) set_list(list + missing);
  return !missing.empty();
}

QTextBlock LinkBox::find_link(View link) {
  const QTextBlock latest = document()->findBlockByNumber(latest_);
  const auto first = [&](const auto& fits) {
    for (QTextBlock line = latest; line.isValid(); line = line.next())
      if (fits(list_from_qstring(line.text()))) return line;
    for (QTextBlock line = document()->firstBlock(); line.isValid() && line != latest; line = line.next())
      if (fits(list_from_qstring(line.text()))) return line;
    return QTextBlock();
  };
  QTextBlock found = first([&](const Text& line) { return line == link; });
  if (!found.isValid())
    found = first([alike = http_form(link)](const Text& line) { return http_form(line) == alike; });
  if (found.isValid()) latest_ = found.blockNumber();
  return found;
}

Text LinkBox::remove_link(View link) {
  const QTextBlock found = find_link(link);
  if (!found.isValid()) return {};
  Text line = list_from_qstring(found.text());
  const auto names_folder = [](const QTextBlock& block) {
    return is_subfolder_line(list_from_qstring(block.text()));
  };
  const bool is_last_below = found.next().text().isEmpty() || names_folder(found.next());
  QTextCursor edit(is_last_below && names_folder(found.previous()) ? found.previous() : found);
  edit.setPosition(found.position() + found.length() - 1, QTextCursor::KeepAnchor);
  const bool last = !edit.block().next().isValid();
  edit.beginEditBlock();
  edit.removeSelectedText();
  last ? edit.deletePreviousChar() : edit.deleteChar();
  edit.endEditBlock();
  return line;
}

void LinkBox::mark_links(const std::vector<Text>& links) {
  constexpr int faint = 70;
  QColor colour = palette().color(QPalette::Highlight);
  colour.setAlpha(faint);
  QList<QTextEdit::ExtraSelection> marks;
  for (const Text& link : links) {
    const QTextBlock line = find_link(link);
    if (!line.isValid()) continue;
    QTextEdit::ExtraSelection mark{QTextCursor(line), {}};
    mark.cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
    mark.format.setBackground(colour);
    marks += mark;
  }
  setExtraSelections(marks);
  if (marks.isEmpty()) return;
  setTextCursor(QTextCursor(marks.first().cursor.block()));
  ensureCursorVisible();
}

void LinkBox::focusOutEvent(QFocusEvent* event) {
  QPlainTextEdit::focusOutEvent(event);
  const bool stays =
      event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason;
  if (!stays) emit left();
}

void LinkBox::mouseDoubleClickEvent(QMouseEvent* event) {
  QPlainTextEdit::mouseDoubleClickEvent(event);
  emit double_clicked();
}

bool LinkBox::canInsertFromMimeData(const QMimeData* data) const {
  return data->hasUrls() || QPlainTextEdit::canInsertFromMimeData(data);
}

void LinkBox::insertFromMimeData(const QMimeData* data) {
  const QList<QUrl> files = local_files(data);
  if (files.isEmpty()) return paste_text(data);
  std::vector<Path> paths;
  for (const QUrl& file : files) paths.push_back(path_from_qstring(file.toLocalFile()));
  const Text before = list();
  set_list(list_with_files(before, paths));
  setFocus();
  if (!tidy_list(list()).starts_with(tidy_list(before))) emit replaced();
}

// When a copied text holds links, only they are pasted. Any other text is the user's own, and is pasted as it
// is.
void LinkBox::paste_text(const QMimeData* data) {
  const QString text = data->text();
  Text links = lines_in(from_qstring(text));
  if (links.empty())
    for (const Text& link : links_in_page(list_from_qstring(data->html()))) links += link + "\r\n";
  if (!links.empty()) return paste_lines(to_qstring(links).remove(u'\r').chopped(1));
  text.contains(u'\n') ? paste_lines(text) : QPlainTextEdit::insertFromMimeData(data);
}

// Pastes whole lines. Inside or behind a link they begin on a new line below it.
void LinkBox::paste_lines(const QString& text) {
  QTextCursor edit = textCursor();
  edit.beginEditBlock();
  edit.removeSelectedText();
  if (!edit.atBlockStart()) {
    edit.movePosition(QTextCursor::EndOfBlock);
    edit.insertText(QStringLiteral("\n"));
  }
  const bool line_follows = !edit.atBlockEnd() && !text.endsWith(u'\n');
  edit.insertText(line_follows ? text + u'\n' : text);
  edit.endEditBlock();
  setTextCursor(edit);
  ensureCursorVisible();
}
