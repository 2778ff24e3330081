/*
 * Makes one search from each keyword line, with the chosen site, order and pages, and runs them
 * together as one piece of work. Corrected keywords and pages are written back to their boxes
 * first, so the window shows what is searched for. A double-click on the results offers to clear
 * them.
 */
#include "app/collect/search_links.h"

#include <QEvent>

#include "app/common/messages.h"
#include "collect/routes.h"
#include "platform/gui/text.h"
#include "ui_search_links.h"

namespace {

// The orders that the lines of the box 排序方式 stand for.
constexpr Order orders[] = {&Orders::usual, &Orders::sales, &Orders::popular, &Orders::dearest,
                            &Orders::cheapest};

}  // namespace

SearchLinks::SearchLinks(QWidget* parent, const Program& program)
    : Collector(parent, program), form_(std::make_unique<Ui::SearchLinksForm>()) {
  form_->setupUi(this);
  setWindowModality(Qt::WindowModal);
  use({.links = form_->编辑框3,
       .progress = form_->进度条1,
       .status = form_->标签1,
       .slider = form_->滑块条1,
       .slider_step = 100,
       .locked = {form_->按钮1, form_->按钮2, form_->编辑框1, form_->组合框1, form_->组合框2, form_->编辑框2,
                  form_->编辑框4}});
  // A text box gets its mouse events through its viewport, so a filter on the box itself would
  // miss the double-click.
  form_->编辑框3->viewport()->installEventFilter(this);
  connect(form_->按钮1, &QPushButton::clicked, this, &SearchLinks::search_keywords_clicked);
  connect(form_->按钮2, &QPushButton::clicked, this, &SearchLinks::hand_over);
}

SearchLinks::~SearchLinks() = default;

void SearchLinks::search_keywords_clicked() {
  if (runs()) return stop();
  const Text keywords = remove_duplicate_lines(from_qstring(form_->编辑框1->toPlainText()));
  form_->编辑框1->setPlainText(to_qstring(keywords));
  const QString site = form_->组合框1->currentText();
  const bool one_page_only = site == QStringLiteral("拼多多");
  const int last = one_page_only ? 1 : form_->编辑框4->value();
  // Here the last page wins: 5 to 3 becomes 3 to 3. For the site with one page only, both become
  // 1.
  const int first = std::min(form_->编辑框2->value(), last);
  form_->编辑框2->setValue(first);
  form_->编辑框4->setValue(last);
  // Keyword k with pages 1 to 3 is named `k_site_order_1-3`, which keeps searches with other
  // settings apart.
  const QString details =
      QStringLiteral("_%1_%2_%3-%4").arg(site, form_->组合框2->currentText()).arg(first).arg(last);
  std::vector<Search> searches;
  for (const Text& line : lines(keywords)) {
    const Text keyword = trim(line);
    // Blank lines make no search, so a box that holds nothing else ends in the refusal below.
    if (keyword.empty()) continue;
    const Wish wish{.keyword = keyword,
                    .order = orders[form_->组合框2->currentIndex()],
                    .first_page = first,
                    .last_page = last};
    searches.push_back({route_for_keyword(from_qstring(site)), wish, keyword + from_qstring(details)});
  }
  if (searches.empty()) return refuse(QStringLiteral("请输入关键词！"));
  search(form_->按钮1, std::move(searches));
}

void SearchLinks::clear_search_results_double_clicked() {
  // While a worker runs, it may still add lines, so the box isn't offered for clearing then.
  if (runs() || form_->编辑框3->toPlainText().isEmpty()) return;
  ask(this, QStringLiteral("Tarnell提醒您："), QStringLiteral("是否清空已获取的链接？"),
      [this] { form_->编辑框3->clear(); });
}

bool SearchLinks::eventFilter(QObject* box, QEvent* event) {
  if (event->type() == QEvent::MouseButtonDblClick) clear_search_results_double_clicked();
  // The double-click is only watched and goes on to the box, where it still selects a word.
  return QDialog::eventFilter(box, event);
}
