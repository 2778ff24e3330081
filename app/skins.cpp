/*
 * Gives the whole application one of a fixed set of looks. A row of colours becomes both a palette
 * and, by filling in the @names of a template, a style sheet, whose sizes are measured from the
 * application's font. That font must therefore be set before apply_skin is called, and a later
 * change of font needs another call.
 */
#include "app/skins.h"

#include <QApplication>
#include <QFile>
#include <QLabel>
#include <QStyleFactory>
#include <QTextLayout>
#include <QToolTip>
#include <cmath>
#include <tuple>

// Q_INIT_RESOURCE can't be used inside a namespace, so this function stands outside the one below.
static void add_resources() {
  Q_INIT_RESOURCE(app);
}

namespace {
struct Skin {
  QRgb window, field, text, faint, border, button, hover, accent, on_accent;
};

// Row n - 1 belongs to number n in the settings file, so the order must not change.
constexpr Skin skins[skin_count] = {
    // blue sky
    {0xffeaf2fb, 0xffffffff, 0xff1d2b3a, 0xff5b6f84, 0xffb9cde2, 0xfff8fbfe, 0xffdcebfa, 0xff1667b7,
     0xffffffff},
    // white paper, the standard
    {0xfff5f6f7, 0xffffffff, 0xff24292f, 0xff636c76, 0xffcfd4da, 0xffffffff, 0xffe9edf1, 0xff2563c4,
     0xffffffff},
    // bamboo
    {0xffeef4ee, 0xfffcfefb, 0xff22312a, 0xff5a6e62, 0xffbccfbf, 0xfff9fcf8, 0xffddebdd, 0xff2a7a4b,
     0xffffffff},
    // warm paper, easy on the eyes in the evening
    {0xfff6efe2, 0xfffdf9f0, 0xff3b3024, 0xff7a6a55, 0xffd9c9ac, 0xfffcf7ec, 0xffefe3cb, 0xffa8561a,
     0xffffffff},
    // plum
    {0xfff6f0f5, 0xfffffdff, 0xff35263a, 0xff75647a, 0xffd5c3d6, 0xfffdfafd, 0xffebdded, 0xff8a3d8f,
     0xffffffff},
    // night
    {0xff23272e, 0xff1b1e24, 0xffe3e6ea, 0xff9aa4b0, 0xff434b57, 0xff4b5664, 0xff5a6777, 0xff5aa2f0,
     0xff10151b},
};

QPalette palette_of(const Skin& skin) {
  QPalette palette;
  const auto set = [&](QPalette::ColorRole role, QRgb colour) { palette.setColor(role, QColor(colour)); };
  set(QPalette::Window, skin.window), set(QPalette::WindowText, skin.text);
  set(QPalette::Base, skin.button), set(QPalette::Text, skin.text), set(QPalette::AlternateBase, skin.window);
  set(QPalette::Button, skin.button), set(QPalette::ButtonText, skin.text);
  set(QPalette::ToolTipBase, skin.field), set(QPalette::ToolTipText, skin.text);
  set(QPalette::Highlight, skin.accent), set(QPalette::HighlightedText, skin.on_accent);
  set(QPalette::Link, skin.accent), set(QPalette::LinkVisited, skin.accent);
  set(QPalette::PlaceholderText, skin.faint), set(QPalette::Mid, skin.border);
  // The calls above set a colour for all states, so the disabled ones must come after them.
  for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, QColor(skin.faint));
  // The entries of menus get no shadow.
  palette.setColor(QPalette::Disabled, QPalette::Light, Qt::transparent);
  return palette;
}

// How high a line with Chinese letters is. The letters often come from another font than the one that a field
// measures, so they need more room, and must be moved to stand in the middle.
struct ChineseLine {
  int height, lower;
};

ChineseLine chinese_line() {
  const QFontMetrics field(QApplication::font());
  const QString letter = QStringLiteral("中");
  const QRect ink = field.tightBoundingRect(letter);
  // A text layout also counts the font that really supplies the letter, which the metrics of the
  // field's font may not.
  QTextLayout text(letter, QApplication::font());
  text.beginLayout();
  const QTextLine line = text.createLine();
  text.endLayout();
  // Counted from the line that the letters stand on.
  const double middle = -(ink.top() + ink.bottom() + 1) / 2.0;
  // With ink from -13 to 0, middle is 6. A field with ascent 12 and descent 4 has its middle at 4,
  // so lower is 2: the letters must move down 2 pixels.
  return {static_cast<int>(std::ceil(line.height())),
          static_cast<int>(std::lround(middle - (field.ascent() - field.descent()) / 2.0))};
}

QString style_sheet(const Skin& skin) {
  QFile file(QStringLiteral(":/skin.qss"));
  // Without the template, the look rests on the palette alone.
  if (!file.open(QFile::ReadOnly)) return {};
  QString sheet = QString::fromUtf8(file.readAll());
  const std::pair<const char16_t*, QRgb> colours[] = {
      {u"@window", skin.window}, {u"@field", skin.field},   {u"@text", skin.text},
      {u"@faint", skin.faint},   {u"@border", skin.border}, {u"@button", skin.button},
      {u"@hover", skin.hover},   {u"@accent", skin.accent}, {u"@on-accent", skin.on_accent}};
  for (const auto& [name, colour] : colours)
    sheet.replace(QStringView(name).toString(), QColor(colour).name());
  const auto [height, lower] = chinese_line();
  constexpr int padding = 3;
  const double letters = QFontInfo(QApplication::font()).pointSizeF();
  // The divisions are between whole numbers: a height of 21 gives 10, 16 and 5. With lower at 2,
  // the padding is 5 above and 1 below, so the sum stays 6 and the field keeps its height.
  const std::tuple<const char16_t*, double, const char16_t*> sizes[] = {
      {u"@half-line", height / 2, u"px"},
      {u"@box-title", height * 4 / 5, u"px"},
      {u"@quarter-line", height / 4, u"px"},
      {u"@line", height, u"px"},
      {u"@above", padding + lower, u"px"},
      {u"@below", padding - lower, u"px"},
      {u"@lower", lower, u"px"},
      {u"@larger", letters * 1.3, u"pt"},
      {u"@large", letters * 1.6, u"pt"}};
  // "@larger" must be replaced before "@large", which would otherwise match its beginning and
  // leave an "r" behind.
  for (const auto& [name, size, unit] : sizes)
    sheet.replace(QStringView(name).toString(), QString::number(size) + QStringView(unit).toString());
  return sheet;
}

// Sets the texts with links anew: a link keeps the colour that was in force when its text was set.
void colour_links() {
  for (QWidget* widget : QApplication::allWidgets()) {
    auto* label = qobject_cast<QLabel*>(widget);
    if (!label || !label->text().startsWith(u"<a")) continue;
    const QString text = label->text();
    // QLabel ignores a text equal to the one it has, so it must be emptied first.
    label->clear();
    label->setText(text);
  }
}
}  // namespace

void apply_skin(int number) {
  add_resources();
  const Skin& skin = skins[number >= 1 && number <= skin_count ? number - 1 : standard_skin - 1];
  QApplication::setStyle(QStyleFactory::create(QStringLiteral("Fusion")));
  QApplication::setPalette(palette_of(skin));
  QToolTip::setPalette(palette_of(skin));
  qApp->setStyleSheet(style_sheet(skin));
  // Comes last, because the links take their colour from the palette set above.
  colour_links();
}
