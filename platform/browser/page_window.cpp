#include "platform/browser/page_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QJsonArray>
#include <QJsonDocument>
#include <QMessageBox>
#include <QPointer>
#include <QSslCertificate>
#include <QSslError>
#include <QWebEngineCertificateError>
#include <QWebEngineNewWindowRequest>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <QWindow>

#include "platform/gui/text.h"
#include "ui_page_window.h"

namespace {

// The engine trusts a list of its own. What the system trusts besides, for a firm's network, say, is as good.
void judge_certificate(QWebEngineCertificateError error) {
  const bool unknown = error.type() == QWebEngineCertificateError::CertificateAuthorityInvalid;
  if (unknown && QSslCertificate::verify(error.certificateChain(), error.url().host()).isEmpty())
    error.acceptCertificate();
  else
    error.rejectCertificate();
}

// No page may hold up the program with a question: its window can go at any moment. What pages tell their
// makers is no business of ours.
class ShopPage final : public QWebEnginePage {
 public:
  ShopPage(QWebEngineProfile& profile, PageWindow& window)
      : QWebEnginePage(&profile, &window), window_(window) {
    connect(this, &QWebEnginePage::certificateError, this, judge_certificate);
  }

 private:
  void javaScriptAlert(const QUrl& origin, const QString& text) override {
    if (!window_.on_screen()) return;
    auto* box = new QMessageBox(QMessageBox::NoIcon, origin.host(), text, QMessageBox::Ok, &window_);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
  }
  bool javaScriptConfirm(const QUrl&, const QString&) override { return true; }
  bool javaScriptPrompt(const QUrl&, const QString&, const QString&, QString*) override { return false; }
  QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override { return {}; }
  void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString&, int, const QString&) override {
  }

  PageWindow& window_;
};

bool is_web(const QUrl& url) {
  return url.scheme() == QStringLiteral("http") || url.scheme() == QStringLiteral("https");
}

// The page's own script can't see this one, and the address is compared where it can't change in between.
QString login_script(const LoginForm& form, const QString& action, const QString& account = {}) {
  const QJsonArray values{to_qstring(form.origin), to_qstring(form.field), account};
  return QStringLiteral(
             "((origin, id, account) => {"
             "  const field = location.origin === origin && document.getElementById(id);"
             "  if (!field) return '';"
             "  %1"
             "  return field.value;"
             "})(...%2)")
      .arg(action, QString::fromUtf8(QJsonDocument(values).toJson(QJsonDocument::Compact)));
}

const QString write_account = QStringLiteral(
    "Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(field, account);"
    "field.dispatchEvent(new Event('input', {bubbles: true}));");

}  // namespace

PageWindow::PageWindow(QWebEngineProfile& profile, View caption) : ui_(std::make_unique<Ui::PageWindow>()) {
  ui_->setupUi(this);
  ui_->login->hide();
  setWindowTitle(to_qstring(caption));
  setAttribute(Qt::WA_QuitOnClose, false);
  setAttribute(Qt::WA_DontShowOnScreen);

  auto* page = new ShopPage(profile, *this);
  page->setAudioMuted(true);
  ui_->超文本浏览框1->setPage(page);
  connect(ui_->按钮1, &QPushButton::clicked, page, [page] { page->triggerAction(QWebEnginePage::Reload); });
  connect(page, &QWebEnginePage::newWindowRequested, page, [page](const QWebEngineNewWindowRequest& request) {
    if (is_web(request.requestedUrl())) page->setUrl(request.requestedUrl());
  });
  connect(page, &QWebEnginePage::urlChanged, this, [this](const QUrl& url) {
    if (on_screen() && when_seen) when_seen(url);
    show_address(url);
  });
  // With its first page the view gets what it draws on, and Qt makes a window anew for that, on the screen.
  page->setUrl(QUrl(QStringLiteral("about:blank")));
  show();
}

PageWindow::~PageWindow() = default;

QWebEnginePage& PageWindow::page() const {
  return *ui_->超文本浏览框1->page();
}

bool PageWindow::open(View address) {
  const QUrl url = QUrl::fromUserInput(to_qstring(address));
  if (is_web(url)) page().setUrl(url);
  return is_web(url);
}

bool PageWindow::on_screen() const {
  return isVisible() && !testAttribute(Qt::WA_DontShowOnScreen);
}

void PageWindow::reveal() {
  if (!on_screen()) {
    hide();
    setAttribute(Qt::WA_DontShowOnScreen, false);
    page().setAudioMuted(false);
    join_modal_window();
    show();
  }
  if (when_seen) when_seen(page().url());
  raise();
  activateWindow();
}

void PageWindow::join_modal_window() {
  QWidget* modal = QApplication::activeModalWidget();
  for (QWidget* widget = modal; widget; widget = widget->parentWidget()) {
    if (widget == this) return;  // a question of the page itself
  }
  winId();  // makes the window handle
  QWindow* owner = modal ? modal->window()->windowHandle() : nullptr;
  if (windowHandle()->transientParent() != owner) windowHandle()->setTransientParent(owner);
}

void PageWindow::offer_address_line() {
  ui_->address->setReadOnly(false);
  ui_->address->setPlaceholderText(QStringLiteral("请输入网址，按回车键访问"));
  ui_->address->setFocus();
  connect(ui_->address, &QLineEdit::returnPressed, this,
          [this] { open(from_qstring(ui_->address->text())); });
}

// Whoever types a password must see where it goes: the host stands in front.
void PageWindow::show_address(const QUrl& url) {
  if (!is_web(url)) return;
  ui_->address->setText(url.toDisplayString());
  ui_->address->setCursorPosition(0);
}

void PageWindow::offer_login(const LoginForm& form, View account, std::function<void(View account)> save) {
  const auto run = [this](const QString& script, auto&&... then) {
    page().runJavaScript(script, QWebEngineScript::ApplicationWorld, then...);
  };
  const auto fill = [this, run, form] {
    const QString name = ui_->account->text();
    if (!name.isEmpty()) run(login_script(form, write_account, name));
  };
  ui_->login->show();
  ui_->account->setText(to_qstring(account));
  connect(&page(), &QWebEnginePage::loadFinished, this, fill);
  connect(ui_->fill, &QPushButton::clicked, this, fill);
  connect(ui_->take, &QPushButton::clicked, this, [this, run, form] {
    run(login_script(form, {}), [window = QPointer<PageWindow>(this)](const QVariant& name) {
      if (window && !name.toString().isEmpty()) window->ui_->account->setText(name.toString());
    });
  });
  connect(ui_->save, &QPushButton::clicked, this, [this, save = std::move(save)] {
    if (!ui_->account->text().isEmpty()) save(from_qstring(ui_->account->text()));
  });
}

void PageWindow::closeEvent(QCloseEvent* event) {
  event->accept();
  if (when_closed) when_closed();
}
