#pragma once
// The window of every page that the browser loads. A hidden one lays its page out and runs its scripts like a
// visible one, but never comes to the screen.
#include <QWebEngineView>
#include <functional>
#include <memory>

#include "platform/browser/pages.h"

namespace Ui {
class PageWindow;
}

class PageWindow final : public QWidget {
 public:
  PageWindow(QWebEngineProfile&, View caption);
  ~PageWindow() override;

  QWebEnginePage& page() const;
  bool open(View address);  // false: no address of a web page
  void reveal();
  void conceal();  // it lives on, as before it was revealed
  bool on_screen() const;
  void pass_for_phone();
  void join_modal_window();  // a modal window lets only those be used that belong to it

  void offer_address_line();  // to the user, whose own browser window it is: it lasts as long as the program
  bool lasts() const;
  void offer_login(const LoginForm&, View account, std::function<void(View account)> save);

  std::function<void()> when_closed{};           // by the user
  std::function<void(const QUrl&)> when_seen{};  // a page on the screen

 private:
  void closeEvent(QCloseEvent*) override;
  void show_address(const QUrl&);

  std::unique_ptr<Ui::PageWindow> ui_;
};
