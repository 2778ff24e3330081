/*
 * Turns a shop's address into a list of categories, and the ticked categories into searches whose
 * links the base class gathers in the box. A worker fills a shared result, and the window reads it
 * in the callback that follows the work. The rows live in the list widget and are read back from
 * its cells when they are needed. Confirming writes address, rows and shop name to disk, and the
 * constructor reads them again. `asked_` lasts until the box for the links is emptied, and decides
 * whether a new search adds to the box or starts it afresh.
 */
#include "app/collect/category_links.h"

#include <algorithm>

#include "app/common/file_dialogs.h"
#include "app/common/messages.h"
#include "app/common/row_ticks.h"
#include "collect/routes.h"
#include "platform/gui/text.h"
#include "ui_category_links.h"

namespace {

constexpr const char *address_file = "lb_url.zr", *list_file = "lb_list.zr";
// A row is stored as `u<!zr!>t<?zr?>`, with address u and title t. Reading and writing share these
// marks, so changing one makes lists that were saved earlier unreadable.
constexpr View field_end = "<!zr!>", row_end = "<?zr?>";
constexpr View section = "分类下载", shop_name = "店铺名称";
enum Column { number_column, address_column, title_column };

}  // namespace

CategoryLinks::CategoryLinks(QWidget* parent, const Program& program)
    : Collector(parent, program), form_(std::make_unique<Ui::CategoryLinksForm>()) {
  form_->setupUi(this);
  setWindowFlags(Qt::Window);  // The window gets a place of its own in the task bar.
  use({.links = form_->编辑框2,
       .progress = form_->进度条1,
       .status = form_->标签2,
       .slider = form_->滑块条1,
       .slider_step = 1000,
       .locked = {form_->按钮1, form_->按钮2, form_->按钮3, form_->按钮5, form_->编辑框1, form_->选择框1,
                  form_->选择框2, form_->组合框1},
       .address = form_->编辑框1,
       .visit = form_->按钮6,
       .clear = form_->按钮5});
  connect(form_->按钮1, &QPushButton::clicked, this, &CategoryLinks::fetch_shop_categories_clicked);
  connect(form_->按钮3, &QPushButton::clicked, this, &CategoryLinks::collect_category_links_clicked);
  connect(form_->按钮2, &QPushButton::clicked, this, &CategoryLinks::confirm_category_links_clicked);
  connect(form_->按钮4, &QPushButton::clicked, this, &CategoryLinks::export_categories_clicked);
  connect(form_->按钮5, &QPushButton::clicked, form_->超级列表框1, &QTreeWidget::clear);
  // Once the box is empty, no matter what emptied it, there are no earlier links to add to, so the
  // record of what was asked for goes too.
  connect(form_->编辑框2, &QPlainTextEdit::textChanged, this, [this] {
    if (form_->编辑框2->document()->isEmpty()) asked_ = {};
  });
  connect(form_->编辑框1, &QLineEdit::textChanged, this, [this](const QString& address) {
    form_->选择框2->setVisible(address.contains(QStringLiteral(".jd.")));
  });
  connect_rows();
  restore_category_list();
}

CategoryLinks::~CategoryLinks() = default;

void CategoryLinks::connect_rows() {
  QTreeWidget* list = form_->超级列表框1;
  list->setColumnWidth(number_column, 70);
  list->setColumnWidth(address_column, 120);
  connect_ticks(list, form_->全选项);
}

// Replaces the list and numbers the rows from 1 in the given order. The texts must stand in the
// order of `Column`, because `rows` reads them back by these columns.
void CategoryLinks::show_rows(const std::vector<Category>& rows) {
  form_->超级列表框1->clear();
  int number = 0;
  for (const Category& row : rows) {
    auto* item = new QTreeWidgetItem(
        form_->超级列表框1, {QString::number(++number), to_qstring(row.address), to_qstring(row.title)});
    // An item gets a tick box only once it has a check state, so even an unticked row needs this.
    item->setCheckState(number_column, Qt::Unchecked);
    item->setToolTip(address_column, item->text(address_column));
  }
}

std::vector<CategoryLinks::Row> CategoryLinks::rows(bool ticked_only) const {
  const auto text = [](const QTreeWidgetItem& row, Column column) { return from_qstring(row.text(column)); };
  std::vector<Row> rows;
  for (int i = 0; i < form_->超级列表框1->topLevelItemCount(); ++i) {
    const QTreeWidgetItem& item = *form_->超级列表框1->topLevelItem(i);
    if (!ticked_only || item.checkState(number_column) == Qt::Checked)
      rows.push_back({{text(item, address_column), text(item, title_column)}, text(item, number_column)});
  }
  return rows;
}

void CategoryLinks::restore_category_list() {
  form_->编辑框1->setText(to_qstring(read_text(program_.data_folder / address_file)));
  // If the stored address equals what the box already holds, for instance when both are empty,
  // `textChanged` doesn't come, so the visibility is set here too.
  form_->选择框2->setVisible(form_->编辑框1->text().contains(QStringLiteral(".jd.")));
  std::vector<Category> rows;
  // Pieces without `field_end` aren't rows and are skipped, such as an empty one.
  for (const Text& row : split(read_text(program_.data_folder / list_file), row_end))
    if (contains(row, field_end)) rows.push_back({before(row, field_end), piece(row, field_end, "")});
  show_rows(rows);
  category_shop_name_ = program_.preferences.file.read(section, shop_name);
}

// Stores all rows, ticked or not. The ticks themselves aren't stored, so a restored list starts
// without any.
void CategoryLinks::save_category_list() const {
  Text list;
  for (const Category& row : rows(false)) list += row.address + Text(field_end) + row.title + Text(row_end);
  write_text(program_.data_folder / address_file, from_qstring(form_->编辑框1->text()));
  write_text(program_.data_folder / list_file, list);
  program_.preferences.file.write(section, shop_name, category_shop_name_);
  program_.preferences.save();
}

void CategoryLinks::fetch_shop_categories_clicked() {
  if (runs()) return stop();
  const Text typed = from_qstring(form_->编辑框1->text().trimmed());
  if (typed.empty()) return refuse(QStringLiteral("店铺地址不能不输入的！"));
  const Text shop = category_shop_at(typed);
  if (shop.empty())
    return refuse(QStringLiteral(
        "请输入正确的店铺地址？！\n\n可输入淘宝、天猫、1688阿里、京东、速卖通、极有家的首页地址。"));
  form_->编辑框1->setText(to_qstring(shop));
  // The old rows go before the work starts, so a run that fails doesn't leave another shop's
  // categories under the new address.
  form_->超级列表框1->clear();
  const auto found = std::make_shared<Categories>();
  start(
      form_->按钮1, [found, shop](const CrawlRun& run) { *found = read_categories(run, shop); },
      [this, found] { show_categories(*found); });
}

void CategoryLinks::show_categories(const Categories& found) {
  category_shop_name_ = found.shop;
  show_rows(found.rows);
  if (found.rows.empty()) return refuse(to_qstring(found.problem));
  form_->标签2->setText(QStringLiteral("共 %1 个分类，请勾选后获取宝贝地址。").arg(found.rows.size()));
}

// Empties the box for the links, unless the user asks once more for what didn't come.
void CategoryLinks::note_asked(const std::vector<Row>& ticked, Order order) {
  const auto was_asked = [this](const Category& row) { return asked_.categories.contains(row); };
  // The links in the box stay only if something still has gaps, the order is the same and every
  // ticked category was asked for before. Say A and B were asked for by sales and B came short:
  // ticking B by sales again adds to the box, while ticking C, or B in another order, empties it.
  if (asked_.with_gaps.empty() || asked_.order != order || !std::ranges::all_of(ticked, was_asked)) {
    form_->编辑框2->clear();
    // Clearing the box runs the `textChanged` handler, which resets `asked_`, so the new order has
    // to be set after it.
    asked_ = {.order = order};
  }
  // The sets take just the `Category` part of each row. Its number in the list is dropped and
  // plays no part when rows are compared.
  asked_.categories.insert(ticked.begin(), ticked.end());
  asked_.with_gaps.insert(ticked.begin(), ticked.end());  // Until they have come.
}

// `whole[i]` belongs to `ticked[i]`, since the searches are built one for each ticked row in the
// same order. If the work fails, this isn't called and the ticked categories keep counting as
// gaps.
void CategoryLinks::note_gaps(const std::vector<Row>& ticked, const std::vector<bool>& whole) {
  for (std::size_t i = 0; i < ticked.size(); ++i)
    if (whole[i]) asked_.with_gaps.erase(ticked[i]);
  // The status tells only of the categories that were asked for now.
  const auto others = std::ranges::count_if(
      asked_.with_gaps, [&](const Category& row) { return std::ranges::count(ticked, row) == 0; });
  // If B and C have gaps and only B was ticked this time, the number here is 1, for C.
  if (others > 0)
    form_->标签2->setText(form_->标签2->text() +
                          QStringLiteral("另有 %1 个分类之前没有取到或没有取全。").arg(others));
}

void CategoryLinks::collect_category_links_clicked() {
  if (runs()) return stop();
  const std::vector<Row> ticked = rows(true);
  // The lines of the box must stand in the order of `shop_orders`, as the index alone picks the
  // entry.
  const Order order = shop_orders[form_->组合框1->currentIndex()];
  std::vector<Search> searches;
  for (const Row& row : ticked) {
    const Target category = category_at(row.address);
    const Text title = safe_name(title_to_file_name(row.title), row.number);
    // Shop S and title T give the name `S_T`. Without a known shop name the title stands alone,
    // even if the box is ticked.
    const bool with_shop = form_->选择框1->isChecked() && !category_shop_name_.empty();
    searches.push_back(
        {category.route,
         {.address = category.address, .order = order, .one_of_each = form_->选择框2->isChecked()},
         with_shop ? category_shop_name_ + "_" + title : title});
  }
  // This must come before `note_asked`, which could otherwise empty the box although nothing was
  // ticked.
  if (searches.empty()) return form_->标签2->setText(QStringLiteral("请先勾选分类！"));
  note_asked(ticked, order);
  search(form_->按钮3, std::move(searches),
         [this, ticked](const std::vector<bool>& whole) { note_gaps(ticked, whole); });
}

void CategoryLinks::confirm_category_links_clicked() {
  // Saving comes first because `hand_over` may close the window. It also happens when `hand_over`
  // refuses for want of links.
  save_category_list();
  hand_over();
}

void CategoryLinks::export_categories_clicked() {
  Text list;
  // The title comes first here, then a tab and the address, the other way round than in the saved
  // list.
  for (const Category& row : rows(true)) list += trim(row.title) + "\t" + trim(row.address) + "\r\n";
  if (list.empty()) return form_->标签2->setText(QStringLiteral("请先勾选分类！"));
  choose_new_file(this, {.title = form_->按钮4->text(), .filter = QStringLiteral("文本文档 (*.txt)")},
                  QStringLiteral(".txt"), [this, list](const Path& file) {
                    if (!write_text(file, list))
                      return refuse(QStringLiteral("保存失败，请检查磁盘空间和文件夹权限！"));
                    tell(this, QStringLiteral("恭喜"), QStringLiteral("导出分类成功！"));
                  });
}
