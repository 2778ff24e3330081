#include "platform/browser/page_window.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QEventLoop>
#include <QInputDialog>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLabel>
#include <QMessageBox>
#include <QPointer>
#include <QSslCertificate>
#include <QSslError>
#include <QTimer>
#include <QWebEngineCertificateError>
#include <QWebEngineNewWindowRequest>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInfo>
#include <QWebEngineUrlRequestInterceptor>
#include <QWindow>
#include <algorithm>

#include "platform/browser/fence.h"
#include "platform/gui/text.h"
#include "platform/site_of.h"
#include "ui_page_window.h"

using namespace std::chrono_literals;

namespace {

// The browser's engine trusts certificates from its own list. Those that the system trusts are good, too: a
// firm's network may need them.
void judge_certificate(QWebEngineCertificateError error) {
  const bool unknown = error.type() == QWebEngineCertificateError::CertificateAuthorityInvalid;
  if (unknown && QSslCertificate::verify(error.certificateChain(), error.url().host()).isEmpty())
    error.acceptCertificate();
  else
    error.rejectCertificate();
}

// A window of a page comes while the user does something else. Whoever types in another program keeps the
// keyboard, and the desktop tells of the window. Qt looks at the attribute only when it makes the window.
void let_come_quietly(QWidget& window) {
  window.setAttribute(Qt::WA_ShowWithoutActivating);
}

void call_for_user(QWidget& window) {
  if (!QApplication::activeWindow()) return QApplication::alert(&window);
  window.raise();
  window.activateWindow();
}

constexpr int refused = -1;  // the answer where the program ends a question

// A page may ask the user while he is at work in it. Else the answer is no: nobody may sit there. What pages
// write into the console is for their makers, and is dropped.
class ShopPage final : public QWebEnginePage {
 public:
  ShopPage(QWebEngineProfile& profile, PageWindow& window)
      : QWebEnginePage(&profile, &window), window_(&window), box_(new QMessageBox(&window)) {
    box_->setTextFormat(Qt::PlainText);
    connect(this, &QWebEnginePage::certificateError, this, judge_certificate);
    connect(this, &QWebEnginePage::loadStarted, this, [this] { at_work_ = window_ && window_->lasts(); });
    qApp->installEventFilter(this);
    // The menu offers these, too, but a page saves no files here, and its links stay in its window.
    for (const WebAction useless : {SavePage, DownloadLinkToDisk, DownloadImageToDisk, DownloadMediaToDisk,
                                    ViewSource, OpenLinkInNewTab, OpenLinkInNewWindow})
      action(useless)->setVisible(false);
    new PageFence(*this);
  }
  static inline QPointer<QDialog> question;  // the open one: all pages stand still until it is answered

 private:
  // The page goes on while the user reads. What it shows him next waits until he has read, or is dropped
  // where nobody may sit there.
  void javaScriptAlert(const QUrl& origin, const QString& text) override {
    if ((may_ask() || is_seen()) && !box_->isVisible()) show_message(origin, text, QMessageBox::Ok);
  }
  bool javaScriptConfirm(const QUrl& origin, const QString& text) override {
    const bool leaves =
        text == tr("Are you sure you want to leave this page? Changes that you made may not be saved.");
    if (leaves || !may_ask()) return leaves;
    show_message(origin, text, QMessageBox::Ok | QMessageBox::Cancel);
    return answer_to(*box_) == QMessageBox::Ok;
  }
  bool javaScriptPrompt(const QUrl& origin, const QString& text, const QString& proposed,
                        QString* written) override {
    if (!may_ask()) return false;
    auto* line = new QInputDialog(window_);
    line->setAttribute(Qt::WA_DeleteOnClose);
    line->setLabelText(text);
    line->findChild<QLabel*>()->setTextFormat(Qt::PlainText);
    line->setTextValue(proposed);
    const QObject call;  // It may end before the dialog does.
    connect(line, &QInputDialog::textValueSelected, &call, [=](const QString& text) { *written = text; });
    show(*line, origin);
    return answer_to(*line) == QDialog::Accepted;
  }
  QStringList chooseFiles(FileSelectionMode, const QStringList&, const QStringList&) override { return {}; }
  void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString&, int, const QString&) override {
  }

  bool eventFilter(QObject* object, QEvent* event) override {
    constexpr QEvent::Type touches[] = {QEvent::KeyPress, QEvent::MouseButtonPress, QEvent::TouchBegin};
    if (std::ranges::find(touches, event->type()) == std::end(touches)) return false;
    const QWidget* view = QWebEngineView::forPage(this);
    const auto* touched = qobject_cast<QWidget*>(object);
    at_work_ |= view && touched && view->isAncestorOf(touched);
    return false;
  }
  bool is_seen() const { return window_ && window_->on_screen(); }
  bool may_ask() {
    if (is_seen() && at_work_ && box_->isVisible()) answer_to(*box_);
    // Behind the user's own window, which he has closed, a page might ask for ever. When he comes back, it is
    // loaded anew.
    if (window_ && window_->lasts() && !is_seen())
      QMetaObject::invokeMethod(
          this, [this] { setLifecycleState(LifecycleState::Discarded); }, Qt::QueuedConnection);
    return is_seen() && at_work_;
  }

  void show_message(const QUrl& origin, const QString& text, QMessageBox::StandardButtons buttons) {
    box_->setText(text);
    box_->setStandardButtons(buttons);
    show(*box_, origin);
  }
  // It isn't modal, so that the user can close the window, or stop the batch, in place of an answer.
  void show(QDialog& dialog, const QUrl& origin) {
    dialog.setModal(false);
    dialog.setWindowTitle(origin.host(QUrl::FullyEncoded));
    let_come_quietly(dialog);
    dialog.show();
    // The keyboard may still be on its way back from the question before.
    QTimer::singleShot(200ms, &dialog, [&dialog] {
      if (dialog.isVisible()) call_for_user(dialog);
    });
  }
  // The window may go meanwhile, and takes the question along, but the page must live until it has its
  // answer.
  int answer_to(QDialog& dialog) {
    int answer = refused;
    QEventLoop loop;
    connect(&dialog, &QDialog::finished, &loop, [&](int given) {
      answer = given;
      loop.quit();
    });
    question = &dialog;
    setParent(nullptr);
    loop.exec();
    question = nullptr;
    setParent(window_);
    if (!window_) deleteLater();
    at_work_ &= answer != refused;
    return answer;
  }

  const QPointer<PageWindow> window_;
  QMessageBox* const box_;
  bool at_work_ = false;  // The user has touched the page, or named its address.
};

bool is_web(const QUrl& url) {
  return url.scheme() == QStringLiteral("http") || url.scheme() == QStringLiteral("https");
}

// The page's own scripts can't see this one. It compares the address itself, because the page could change
// between two scripts.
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

PageWindow::PageWindow(QWebEngineProfile& profile, View caption)
    : caption_(to_qstring(caption)), ui_(std::make_unique<Ui::PageWindow>()) {
  ui_->setupUi(this);
  ui_->login->hide();
  setWindowTitle(caption_);
  setAttribute(Qt::WA_QuitOnClose, false);
  setAttribute(Qt::WA_DontShowOnScreen);
  let_come_quietly(*this);

  auto* page = new ShopPage(profile, *this);
  page->setAudioMuted(true);
  ui_->超文本浏览框1->setPage(page);
  connect(ui_->按钮1, &QPushButton::clicked, page, [page] { page->triggerAction(QWebEnginePage::Reload); });
  connect(page, &QWebEnginePage::newWindowRequested, this, &PageWindow::open_other);
  connect(page, &QWebEnginePage::urlChanged, this, [this](const QUrl& url) {
    if (on_screen() && when_seen) when_seen(url);
    show_address(url);
  });
  // With its first page the view gets a surface to draw on, for which Qt makes the window anew and shows it.
  // So this happens now, while the window is kept off the screen.
  page->setUrl(QUrl(QStringLiteral("about:blank")));
  show();
}

PageWindow::~PageWindow() {
  hide();
}

QWebEnginePage& PageWindow::page() const {
  return *ui_->超文本浏览框1->page();
}

bool PageWindow::open(View address) {
  const QUrl url = QUrl::fromUserInput(to_qstring(address));
  if (is_web(url)) page().setUrl(url);
  return is_web(url);
}

// A page works together with a small or an empty window: it fills it, or waits for what it tells, as logins
// by another site's account do. Any other address takes the place of the page.
void PageWindow::open_other(QWebEngineNewWindowRequest& request) {
  const QUrl url = request.requestedUrl();
  const bool is_empty = url.scheme() == QStringLiteral("about");
  if (!request.isUserInitiated() || !(is_web(url) || is_empty)) return;
  if (is_empty || request.destination() == QWebEngineNewWindowRequest::InNewDialog)
    return open_second(request);
  // An advert may have asked for it. An empty page leads to its address, so that the site there gets no
  // cookies that it keeps for its own pages.
  page().setHtml(
      QStringLiteral("<script>location.replace(\"%1\")</script>").arg(QString::fromLatin1(url.toEncoded())),
      QUrl(QStringLiteral("about:blank")));
}

void PageWindow::open_second(QWebEngineNewWindowRequest& request) {
  if (!on_screen()) return;
  if (second_) second_->close();
  second_ = make_second(request).release();
  second_->resize(request.requestedGeometry().size().expandedTo({800, 600}));
  second_->setParent(this, Qt::Dialog);
  second_->setAttribute(Qt::WA_DeleteOnClose);
  connect(&second_->page(), &QWebEnginePage::windowCloseRequested, second_, &QWidget::close);
  // The engine gives a page its settings with its first address, and crashes without them once another page
  // has written something into the empty window. Any change of a setting hands over all of them.
  QWebEngineSettings& settings = *second_->page().settings();
  settings.setDefaultTextEncoding(settings.defaultTextEncoding());
  second_->reveal();
}

bool PageWindow::on_screen() const {
  return isVisible() && !testAttribute(Qt::WA_DontShowOnScreen);
}

void PageWindow::reveal() {
  if (!on_screen()) {
    hide();
    setAttribute(Qt::WA_DontShowOnScreen, false);
    ui_->address->setFocus();  // Nobody's typing lands in the page.
    page().setAudioMuted(false);
    join_modal_window();
    show();
  }
  if (when_seen) when_seen(page().url());
  call_for_user(*this);
}

void PageWindow::conceal() {
  hide();
  setAttribute(Qt::WA_DontShowOnScreen);
  page().setAudioMuted(true);
  show();
}

void PageWindow::pass_for_phone() {
  static const QByteArray agent = QByteArray(phone_agent.data(), phone_agent.size()).mid(12);
  struct Phone : QWebEngineUrlRequestInterceptor {
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
      request.setHttpHeader("User-Agent", agent);
    }
  };
  page().setUrlRequestInterceptor(new Phone(&page()));
  QWebEngineScript script;
  script.setInjectionPoint(QWebEngineScript::DocumentCreation);
  script.setWorldId(QWebEngineScript::MainWorld);
  script.setRunsOnSubFrames(true);
  script.setSourceCode(QStringLiteral("Object.defineProperty(navigator, 'userAgent', {value: '%1'})")
                           .arg(QString::fromLatin1(agent)));
  page().scripts().insert(script);
}

void PageWindow::join_modal_window() {
  if (parentWidget()) return;  // A second window belongs to the first.
  QWidget* modal = QApplication::activeModalWidget();
  for (QWidget* widget = modal; widget; widget = widget->parentWidget()) {
    if (widget == this) return;  // the modal window is a question of this page
  }
  winId();  // makes the window handle
  QWindow* owner = modal ? modal->window()->windowHandle() : nullptr;
  if (windowHandle()->transientParent() == owner) return;
  windowHandle()->setTransientParent(owner);
  // Whether the windows of this one can be used, Qt looks up only when they get an owner.
  for (const QWidget* part : findChildren<QWidget*>())
    if (QWindow* window = part->windowHandle(); window && part->isWindow())
      window->setTransientParent(window->transientParent());
}

bool PageWindow::refuse_question() {
  const bool is_open = ShopPage::question;
  if (is_open) ShopPage::question->done(refused);
  return is_open;
}

bool PageWindow::lasts() const {
  return !ui_->address->isReadOnly();
}

void PageWindow::offer_address_line() {
  ui_->address->setReadOnly(false);
  ui_->address->setPlaceholderText(QStringLiteral("请输入网址，按回车键访问"));
  ui_->address->setFocus();
  connect(ui_->address, &QLineEdit::returnPressed, this,
          [this] { open(from_qstring(ui_->address->text())); });
}

// Whoever types a password must see where it goes. The end of the host tells this, so it is always in sight,
// and letters that look like others are shown in their coded form.
void PageWindow::show_address(const QUrl& url) {
  if (url.scheme() == QStringLiteral("about")) return;
  const Text site = site_of(url.host(QUrl::FullyEncoded).toStdString());
  if (!lasts() && !site.empty()) setWindowTitle(to_qstring(site + "：") + caption_);
  const QString address = QString::fromLatin1(url.toEncoded(QUrl::RemoveUserInfo));
  const auto host = address.indexOf(QStringLiteral("//")) + 2;
  ui_->address->setText(address);
  ui_->address->setCursorPosition(0);
  ui_->address->setCursorPosition(static_cast<int>(address.indexOf(u'/', host)));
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

// What a page has opened goes with its window, however that leaves the screen. One that the user makes small
// hasn't left it.
void PageWindow::hideEvent(QHideEvent* event) {
  if (event->spontaneous()) return;
  for (auto* question : findChildren<QDialog*>()) question->reject();
  if (second_) second_->close();
}
