/*
 * Gathers the links of one shop, given by its address or by a shared link. A shared link is first
 * followed by a worker, and the address found goes into the box and through
 * `collect_shop_links_clicked` again, so both ways pass the same checks. For one kind of shop a
 * question comes before the search.
 */
#include "app/collect/shop_links.h"

#include "app/batch/link_list.h"
#include "app/common/messages.h"
#include "collect/routes.h"
#include "platform/gui/text.h"
#include "ui_shop_links.h"
#include "visit/shared_links.h"

ShopLinks::ShopLinks(QWidget* parent, const Program& program)
    : Collector(parent, program), form_(std::make_unique<Ui::ShopLinksForm>()) {
  form_->setupUi(this);
  setWindowModality(Qt::WindowModal);
  use({.links = form_->编辑框2,
       .progress = form_->进度条1,
       .status = form_->标签4,
       .counter = form_->标签6,
       .slider = form_->滑块条1,
       .slider_step = 1,
       .locked = {form_->按钮1, form_->按钮2, form_->按钮3, form_->编辑框1, form_->组合框1},
       .address = form_->编辑框1,
       .visit = form_->按钮4,
       .clear = form_->按钮3});
  connect(form_->按钮1, &QPushButton::clicked, this, &ShopLinks::collect_shop_links_clicked);
  connect(form_->按钮2, &QPushButton::clicked, this, &ShopLinks::hand_over);
}

ShopLinks::~ShopLinks() = default;

void ShopLinks::follow(const Text& shared) {
  const auto found = std::make_shared<SharedLink>();
  const auto work = [=](const CrawlRun& run) {
    run.host.status("正在打开分享链接……");
    *found = follow_shared_link({run.host, run.http, run.pages, run.stop}, shared);
    run.host.status({});
    // After a stop the result is emptied, so the follow-up ends at its first test, with neither
    // message nor search.
    if (run.stop.stop_requested()) *found = {};
  };
  start(form_->按钮1, work, [this, found] {
    if (found->address.empty()) return;
    // An address that is still a shared link has to stop here, or following and collecting would
    // call each other without end.
    if (is_shared_link(found->address)) return refuse(to_qstring(found->problem));
    form_->编辑框1->setText(to_qstring(found->address));
    // The first work counts as ended by now, so this call starts the search instead of stopping
    // it.
    collect_shop_links_clicked();
  });
}

void ShopLinks::collect_shop_links_clicked() {
  if (runs()) return stop();
  const Text typed = from_qstring(form_->编辑框1->text().trimmed());
  if (typed.empty()) return refuse(QStringLiteral("店铺地址不能不输入的！"));
  const std::vector<Text> links = links_in(typed);  // Apps put words around the link that they share.
  if (!links.empty() && is_shared_link(links.front())) return follow(links.front());
  const Target shop = shop_at(typed);
  if (!shop.route) return refuse(QStringLiteral("请输入正确的店铺首页地址？！\n\n") + form_->标签3->text());
  form_->编辑框1->setText(to_qstring(shop.address));
  const Wish wish{.address = shop.address, .order = shop_orders[form_->组合框1->currentIndex()]};
  // The route is a function, and its address tells which kind of shop this is.
  if (shop.route != &collect_jd_shop_links) return search(form_->按钮1, {{shop.route, wish}});
  const auto begin = [this, wish](bool one_of_each) {
    Wish whole = wish;
    whole.one_of_each = one_of_each;
    search(form_->按钮1, {{&collect_jd_shop_links, whole}});
  };
  ask(
      this, QStringLiteral("Tarnell提醒您："), QStringLiteral("是否启用自动过滤重复SKU商品？"),
      [begin] { begin(true); }, [begin] { begin(false); });
}
