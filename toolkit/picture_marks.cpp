#include "toolkit/picture_marks.h"

#include <QFont>
#include <QFontMetricsF>
#include <QImageReader>
#include <QPainter>
#include <algorithm>
#include <array>
#include <vector>

#include "platform/gui/text.h"
#include "toolkit/text.h"

namespace {

constexpr double preview = 400;  // Distances from the left and the top edge count on a preview of this size.

Text marked_text(const WatermarkSettings& settings, View middle) {
  const bool has_middle = settings.text_middle != WatermarkSettings::Middle::nothing;
  return settings.text_left + Text(has_middle ? middle : View()) + settings.text_right;
}

QFont mark_font(const WatermarkSettings& settings, int em) {
  QFont font;
  QStringList families{QStringLiteral("Noto Sans CJK SC")};
  if (!settings.font.empty()) families.prepend(to_qstring(settings.font));
  font.setFamilies(families);
  font.setPixelSize(em);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

QColor mark_colour(int colour) {
  return {colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF};
}

QImage draw_default_watermark() {
  QImage image(100, 50, QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(QColor(200, 60, 40), 3));
  painter.drawRoundedRect(QRectF(3, 3, 94, 44), 8, 8);
  QFont font(QStringLiteral("Noto Sans CJK SC"));
  font.setPixelSize(20);
  font.setBold(true);
  painter.setFont(font);
  painter.drawText(image.rect(), Qt::AlignCenter, QStringLiteral("Kolvane"));
  return image;
}

// The logo for users who never chose a picture.
const QImage& default_watermark() {
  static const QImage image = draw_default_watermark();
  return image;
}

struct Logo {
  QImage image{};
  bool loses_details = false;  // its kind of file does, and with them the pure white beside other colours
};

Logo read_logo(const Path& file) {
  if (file.empty()) return {default_watermark()};
  QImageReader reader(path_to_qstring(file));
  reader.setAutoTransform(true);
  const QByteArray kind = reader.format();
  return {reader.read(), kind == "jpeg" || kind == "webp"};
}

int white_in(QRgb colour) {
  return std::min({qRed(colour), qGreen(colour), qBlue(colour)});
}

// How much white most of the logo's border has.
int white_in_border(const QImage& logo) {
  std::vector<int> all;
  const auto take = [&](int x, int y) { all.push_back(white_in(logo.pixel(x, y))); };
  for (int x = 0; x < logo.width(); ++x) take(x, 0), take(x, logo.height() - 1);
  for (int y = 0; y < logo.height(); ++y) take(0, y), take(logo.width() - 1, y);
  const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
  std::ranges::nth_element(all, middle);
  return *middle;
}

// The edge of a letter is mixed with the white around it, which goes, too: else a light line would stay. What
// has hardly any colour is no letter, but noise in the white, and fades.
QRgb without_its_white(QRgb edge, QRgb letter) {
  constexpr int least_colour = 100;
  const int part = 255 - white_in(edge), whole = std::max(255 - white_in(letter), least_colour);
  return qPremultiply(qRgba(qRed(letter), qGreen(letter), qBlue(letter), 255 * part / whole));
}

QImage without_nearly_white(const QImage& logo, int least_white) {
  QImage image = logo;
  const int width = logo.width();
  const auto* from = reinterpret_cast<const QRgb*>(logo.constBits());
  auto* to = reinterpret_cast<QRgb*>(image.bits());
  const auto colour_at = [&](int x, int y) {
    return from[std::clamp(y, 0, logo.height() - 1) * width + std::clamp(x, 0, width - 1)];
  };
  const auto is_white = [=](QRgb colour) { return white_in(colour) >= least_white; };
  const auto has_less_white = [](QRgb a, QRgb b) { return white_in(a) < white_in(b); };
  for (int y = 0; y < logo.height(); ++y) {
    for (int x = 0; x < width; ++x, ++to) {
      if (is_white(*to)) {
        *to = 0;
        continue;
      }
      const std::array around{*to, colour_at(x - 1, y), colour_at(x + 1, y), colour_at(x, y - 1),
                              colour_at(x, y + 1)};
      if (std::ranges::any_of(around, is_white))
        *to = without_its_white(*to, std::ranges::min(around, has_less_white));
    }
  }
  return image;
}

QImage without_white(const Logo& logo) {
  QImage image = logo.image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  if (logo.loses_details) {
    constexpr int noise = 31;  // By so much white gets darker beside other colours.
    const int border = logo.image.hasAlphaChannel() ? 0 : white_in_border(image);
    return border < 255 - noise ? image : without_nearly_white(image, border - noise);
  }
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    std::replace(line, line + image.width(), qRgb(255, 255, 255), qRgba(0, 0, 0, 0));
  }
  return image;
}

// The painter alone would leave ragged edges on a logo that is drawn much smaller than its file is.
void draw_logo(QImage& picture, const QRectF& place, const QImage& logo) {
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  const QSize size = place.toAlignedRect().size().boundedTo(logo.size());
  painter.drawImage(place, logo.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

// Only bits that both the picture and the logo have stay: white leaves the picture as it is, black blackens
// it.
void darken(QImage& picture, const QRectF& place, const QImage& logo) {
  const QRect shown = place.toAlignedRect() & picture.rect();
  if (shown.isEmpty()) return;
  QImage layer(shown.size(), QImage::Format_RGB32);
  layer.fill(Qt::white);
  draw_logo(layer, place.translated(-shown.topLeft()), logo);
  for (int y = 0; y < shown.height(); ++y) {
    const auto* from = reinterpret_cast<const QRgb*>(layer.constScanLine(y));
    auto* to = reinterpret_cast<QRgb*>(picture.scanLine(shown.top() + y)) + shown.left();
    for (int x = 0; x < shown.width(); ++x) to[x] &= from[x] | qRgba(0, 0, 0, 255);
  }
}

// Where a mark of this length begins in a picture, from left to right or from top to bottom. `span` is what
// the width or height of the preview stands for.
double beginning(int distance, bool from_end, double length, double picture, double span) {
  return from_end ? picture - (distance + length) : distance / preview * span;
}

// Where a text must begin so that its letters, which reach from `first` to `last` there, lie in the picture.
double moved_in(double beginning, double first, double last, double picture) {
  return std::max(std::min(beginning, std::floor(picture - last)), std::ceil(-first));
}

struct Line {
  QString text{};
  QFont font{};
  QPointF baseline{};
  QSizeF cell{};     // what the settings window counts on
  QRectF letters{};  // some reach out of the cell
};

Line line_of(const Text& text, const WatermarkSettings& settings) {
  const double size = settings.font_size;
  const int em = qRound(size * 96 / 72);
  Line line{.text = to_qstring(text), .font = mark_font(settings, em)};
  const QFontMetricsF metrics(line.font);
  const double width = metrics.horizontalAdvance(line.text);
  line.cell = {std::max(static_cast<double>(gbk_length(text)) * size / 1.5, width), size * 1.3};
  // Chinese characters fill a square that reaches 0.88 of its height above the baseline, whatever line
  // spacing the font asks for.
  line.baseline = {0, 0.88 * em};
  line.letters = metrics.tightBoundingRect(line.text).translated(line.baseline) |
                 QRectF(line.baseline, QSizeF(width, 0));
  return line;
}

// In one direction, what the settings say of a mark that was moved. With less than half as much room behind
// it as in front it keeps its distance from the far edge.
void keep_distance(double begin, double length, double picture, double span, int way, int& distance,
                   bool& from_end) {
  constexpr double noise = 1e-6;
  const double now = std::floor(begin + noise) + way, behind = picture - now - length;
  from_end = 2 * std::max(behind, 0.0) < now;
  const auto distance_to = [&](double place) { return qRound(place / span * preview); };
  distance = from_end ? static_cast<int>(std::floor(behind + noise)) : distance_to(begin + way);
  // One more in the distance may lead further than the mark was moved.
  if (!from_end && distance == distance_to(begin)) distance += way > 0 ? 1 : -1;
}

}  // namespace

Mark text_mark(const WatermarkSettings& settings, View middle, QSize picture) {
  const Text text = marked_text(settings, middle);
  if (text.empty()) return {};
  default_watermark();  // Until Qt has drawn a first text, several threads at once spoil theirs.
  const Line line = line_of(text, settings);
  // The finished line is made smaller, because the widths of smaller letters would be rounded.
  const double scale = std::min(1.0, picture.width() / line.letters.width());
  const QRectF letters(line.letters.topLeft() * scale, line.letters.size() * scale);
  const WatermarkPlace& place = settings.text_place;
  QRectF cell({}, (line.cell * scale).boundedTo(picture));
  const double x = beginning(place.x, place.from_right, cell.width(), picture.width(), picture.width());
  const double y = beginning(place.y, place.from_bottom, cell.height(), picture.height(), picture.height());
  cell.moveTo(moved_in(x, letters.left(), letters.right(), picture.width()),
              moved_in(y, letters.top(), letters.bottom(), picture.height()));
  const auto draw = [=, colour = mark_colour(settings.colour)](QImage& image, const QTransform& to_final) {
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setTransform(to_final);
    painter.translate(std::trunc(cell.x()), std::trunc(cell.y()));
    painter.scale(scale, scale);
    painter.setFont(line.font);
    painter.setPen(colour);
    painter.drawText(line.baseline, line.text);
  };
  return {cell, picture, draw};
}

Mark picture_mark(const WatermarkSettings& settings, QSize picture) {
  const Logo logo = read_logo(settings.picture_file);
  const int width = settings.picture_width ? settings.picture_width : logo.image.width();
  const int height = settings.picture_height ? settings.picture_height : logo.image.height();
  if (logo.image.isNull() || width < 0 || height < 0) return {};
  const WatermarkPlace& place = settings.picture_place;
  const QSize span(picture.width() + width, picture.height());
  const QRectF exact(beginning(place.x, place.from_right, width, picture.width(), span.width()),
                     beginning(place.y, place.from_bottom, height, picture.height(), span.height()), width,
                     height);
  const QRectF target(std::trunc(exact.x()), std::trunc(exact.y()), width, height);
  const bool darkens = settings.blend == WatermarkSettings::Blend::darken;
  const bool clear = settings.blend == WatermarkSettings::Blend::white_is_clear;
  const auto draw = [=, drawn = clear ? without_white(logo) : logo.image](QImage& to,
                                                                          const QTransform& to_final) {
    (darkens ? darken : draw_logo)(to, to_final.mapRect(target), drawn);
  };
  return {exact, span, draw};
}

WatermarkPlace moved(const Mark& mark, WatermarkPlace place, QPoint way, QSize picture) {
  const QRectF& from = mark.place;
  if (way.x())
    keep_distance(from.x(), from.width(), picture.width(), mark.span.width(), way.x(), place.x,
                  place.from_right);
  if (way.y())
    keep_distance(from.y(), from.height(), picture.height(), mark.span.height(), way.y(), place.y,
                  place.from_bottom);
  return place;
}
