/*
 * Brings the address of a list and its range of pages into order and starts a single search over
 * them. While the address is edited, a page number found in it moves the range. A click then
 * replaces the address with the one from `list_at` and hands it on with the pages.
 */
#include "app/collect/page_links.h"

#include <QSignalBlocker>

#include "collect/routes.h"
#include "platform/gui/text.h"
#include "ui_page_links.h"

PageLinks::PageLinks(QWidget* parent, const Program& program)
    : Collector(parent, program), form_(std::make_unique<Ui::PageLinksForm>()) {
  form_->setupUi(this);
  setWindowModality(Qt::WindowModal);
  use({.links = form_->编辑框2,
       .progress = form_->进度条1,
       .status = form_->标签4,
       .locked = {form_->按钮1, form_->按钮2, form_->按钮3, form_->编辑框1, form_->编辑框3, form_->编辑框4},
       .address = form_->编辑框1,
       .visit = form_->按钮4,
       .clear = form_->按钮3});
  connect(form_->编辑框1, &QLineEdit::textChanged, this, &PageLinks::derive_start_page_from_address);
  connect(form_->按钮1, &QPushButton::clicked, this, &PageLinks::collect_list_page_links_clicked);
  connect(form_->按钮2, &QPushButton::clicked, this, &PageLinks::hand_over);
}

PageLinks::~PageLinks() = default;

// An address without a page number leaves both page boxes alone. Page 5 turns a range of 1 to 3
// into 5 to 5, and 1 to 8 into 5 to 8.
void PageLinks::derive_start_page_from_address() {
  const int page = page_in_address(from_qstring(form_->编辑框1->text()));
  if (page < 1) return;
  form_->编辑框3->setValue(page);
  form_->编辑框4->setValue(std::max(page, form_->编辑框4->value()));
}

void PageLinks::collect_list_page_links_clicked() {
  if (runs()) return stop();
  const Text typed = from_qstring(form_->编辑框1->text().trimmed());
  if (typed.empty()) return refuse(QStringLiteral("列表地址不能不输入的！"));
  const Target list = list_at(typed);
  if (!list.route)
    return refuse(QStringLiteral("请输入正确的列表地址？！\n\n") + form_->编辑框5->toPlainText());
  {
    const QSignalBlocker keeps_pages(form_->编辑框1);  // The pages that the user has chosen by now stay.
    form_->编辑框1->setText(to_qstring(list.address));
  }
  const int first = form_->编辑框3->value();
  // The first page wins if the range is reversed: 7 to 4 becomes 7 to 7.
  form_->编辑框4->setValue(std::max(first, form_->编辑框4->value()));
  search(
      form_->按钮1,
      {{list.route, {.address = list.address, .first_page = first, .last_page = form_->编辑框4->value()}}});
}
