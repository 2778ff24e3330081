#pragma once
// The window of every page that the browser loads. A hidden one lays its page out and runs its scripts like a
// visible one, but never comes to the screen.
#include <QPointer>
#include <QWebEngineView>
#include <functional>
#include <memory>

#include "platform/browser/pages.h"

class QWebEngineNewWindowRequest;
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
  void conceal();  // hides the window from the user; its page goes on
  bool on_screen() const;
  void pass_for_phone();
  // While a modal window is open, only windows that belong to it can be used.
  void join_modal_window();
  // Ends the question of a page, since all others stand still until it is answered. False: there is none.
  static bool refuse_question();

  // Makes this the user's own browser window, which lasts as long as the program.
  void offer_address_line();
  bool lasts() const;
  void offer_login(const LoginForm&, View account, std::function<void(View account)> save);

  std::function<void()> when_closed{};           // called when the user closes the window
  std::function<void(const QUrl&)> when_seen{};  // called when the user sees a page
  // Makes the second window that a page asks for, to work with it.
  std::function<std::unique_ptr<PageWindow>(QWebEngineNewWindowRequest&)> make_second{};

 private:
  void closeEvent(QCloseEvent*) override;
  void hideEvent(QHideEvent*) override;
  void open_other(QWebEngineNewWindowRequest&);
  void open_second(QWebEngineNewWindowRequest&);
  void show_address(const QUrl&);

  const QString caption_;
  std::unique_ptr<Ui::PageWindow> ui_;
  QPointer<PageWindow> second_;
};
