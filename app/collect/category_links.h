#pragma once
// The window that gathers the links of a shop, sorted into folders by the shop's own categories.
#include <set>

#include "app/collect/collector.h"
#include "collect/categories.h"

namespace Ui {
class CategoryLinksForm;
}

class CategoryLinks : public Collector {
  Q_OBJECT
 public:
  CategoryLinks(QWidget* parent, const Program&);
  ~CategoryLinks() override;

 private:
  void connect_rows();
  void restore_category_list();
  void save_category_list() const;
  void show_rows(const std::vector<Category>&);
  struct Row : Category {
    Text number{};
  };
  std::vector<Row> rows(bool ticked_only) const;

  void fetch_shop_categories_clicked();
  void show_categories(const Categories&);
  void collect_category_links_clicked();
  void note_asked(const std::vector<Row>& ticked, Order);
  void note_gaps(const std::vector<Row>& ticked, const std::vector<bool>& whole);
  void confirm_category_links_clicked();
  void export_categories_clicked();

  std::unique_ptr<Ui::CategoryLinksForm> form_;
  Text category_shop_name_;
  // What was asked for since the box for the links was last emptied, and which of it didn't come as a whole.
  struct Asked {
    std::set<Category> categories{}, with_gaps{};
    Order order = nullptr;
  } asked_;
};
