#include "toolkit/picture.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <algorithm>
#include <array>
#include <mutex>
#include <vector>

#include "toolkit/picture_gif.h"
#include "toolkit/picture_jpeg.h"
#include "toolkit/picture_marks.h"

namespace {

constexpr qint64 most_pixels = 64'000'000;  // 256 MB when decoded; larger pictures are never changed
// Pictures with more pixels are decoded one at a time: four at once would take gigabytes.
constexpr qint64 pixels_beside_others = 16'000'000;
std::mutex one_large_picture;
// Qt's usual limit would refuse pictures that are allowed here. Some have 8 bytes for each pixel.
[[maybe_unused]] const bool allowed = (QImageReader::setAllocationLimit(most_pixels * 8 >> 20), true);

struct Format {
  View first_bytes;
  const char* name;
};
constexpr std::array formats{
    Format{{"\xFF\xD8\xFF", 3}, "jpeg"}, Format{{"\x89PNG", 4}, "png"},
    Format{{"GIF8", 4}, "gif"},          Format{{"BM", 2}, "bmp"},
    Format{{"II*\0", 4}, "tiff"},        Format{{"MM\0*", 4}, "tiff"},
};

// Knows only the formats that shops send: a web page or a vector drawing must never pass for a picture.
const char* format_of(View file) {
  if (file.starts_with("RIFF") && file.substr(0, 12).ends_with("WEBP")) return "webp";
  const auto found = std::find_if(formats.begin(), formats.end(),
                                  [&](const Format& format) { return file.starts_with(format.first_bytes); });
  return found == formats.end() ? nullptr : found->name;
}

std::uint64_t number(View file, std::size_t at, std::size_t bytes) {
  std::uint64_t value = 0;
  for (std::size_t i = std::min(at + bytes, file.size()); i-- > at;)
    value = value << 8 | static_cast<unsigned char>(file[i]);
  return value;
}

// How long a BMP file must be; 0: it can't be told. Some programs leave out the length that the file itself
// should name, so it is counted from where the pixels begin and how many they are.
std::uint64_t size_of_bmp(View file) {
  const std::uint64_t pixels = number(file, 10, 4), header = number(file, 14, 4),
                      packing = number(file, 30, 4);
  if (header < 40 || packing == 1 || packing == 2) return 0;
  const auto height = static_cast<std::int32_t>(number(file, 22, 4));
  const std::uint64_t line = (number(file, 18, 4) * number(file, 28, 2) + 31) / 32 * 4;
  return pixels + line * static_cast<std::uint64_t>(std::abs(std::int64_t(height)));
}

bool animated_png(View file, View format) {
  return format == "png" && file.substr(0, file.find("IDAT")).find("acTL") != View::npos;
}

// A JPEG file can have many scans, and each makes the decoder go over all pixels again. Cameras and shops
// write about ten.
bool has_endless_scans(View file, View format) {
  constexpr int most_scans = 100;
  int scans = 0;
  for (std::size_t at = 0; format == "jpeg" && (at = file.find("\xFF\xDA", at)) != View::npos; ++at) ++scans;
  return scans > most_scans;
}

// Qt unpacks all texts in a PNG file before it tells even the picture's size, and a packed text may become a
// thousand times longer. The texts of honest pictures take a few kilobytes when packed.
bool has_endless_texts(View file, View format) {
  constexpr std::size_t most = 64 << 10;
  std::size_t packed = 0;
  for (std::size_t at = 8, size = 0; format == "png" && at + 12 < file.size(); at += size + 12) {
    size = 0;
    for (const char c : file.substr(at, 4)) size = size << 8 | static_cast<unsigned char>(c);
    const View kind = file.substr(at + 4, 4), text = file.substr(at + 8, size);
    const bool is_packed = text.substr(std::min(text.find('\0'), text.size())).starts_with({"\0\1", 2});
    if (kind == "zTXt" || (kind == "iTXt" && is_packed)) packed += text.size();
  }
  return packed > most;
}

class Reader {
 public:
  Reader(View file, const char* format)
      : bytes_(QByteArray::fromRawData(file.data(), static_cast<qsizetype>(file.size()))), buffer_(&bytes_) {
    buffer_.open(QIODevice::ReadOnly);
    reader_.setDevice(&buffer_);
    reader_.setFormat(format);
  }
  QImageReader* operator->() { return &reader_; }

 private:
  QByteArray bytes_;
  QBuffer buffer_;
  QImageReader reader_;
};

QSize stored_size(View file, Reader& reader) {
  const QSize size = reader->size();
  if (size.isEmpty() || !file.starts_with("GIF8")) return size;
  // Qt would tell the size of the first frame, which may cover only a part.
  return {static_cast<int>(number(file, 6, 2)), static_cast<int>(number(file, 8, 2))};
}

QSize turned(QSize size, QImageIOHandler::Transformations turn) {
  return turn & QImageIOHandler::TransformationRotate90 ? size.transposed() : size;
}

QImage turned(const QImage& image, QImageIOHandler::Transformations turn) {
  const QImage mirrored = image.mirrored(turn & QImageIOHandler::TransformationMirror,
                                         turn & QImageIOHandler::TransformationFlip);
  if (!(turn & QImageIOHandler::TransformationRotate90)) return mirrored;
  return mirrored.transformed(QTransform().rotate(90));
}

// The picture is copied, because convertTo spoils pictures with 16 bits for a colour.
QImage in_drawable_format(const QImage& read) {
  QImage image = read.convertToFormat(read.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                             : QImage::Format_RGB32);
  // A profile for grey or for ink would spoil the colours of what is now red, green and blue.
  if (image.colorSpace().iccProfile().mid(16, 4) != "RGB ") image.setColorSpace({});
  return image;
}

QImage on_white(const QImage& picture) {
  QImage image(picture.size(), QImage::Format_RGB32);
  if (image.isNull()) return image;
  image.fill(Qt::white);
  image.setColorSpace(picture.colorSpace());
  QPainter(&image).drawImage(0, 0, picture);
  return image;
}

}  // namespace

Text picture_extension(View file) {
  const char* format = format_of(file);
  return !format ? "" : View(format) == "jpeg" ? ".jpg" : "." + Text(format);
}

// The end mark of a JPEG can't occur inside the pixels' data.
bool broken_off(View file) {
  const char* format = format_of(file);
  const View kind = format ? format : "";
  if (kind == "gif") return !file.substr(0, file.find_last_not_of('\0') + 1).ends_with(';');
  if (kind == "png") return file.rfind("IEND") == View::npos;
  if (kind == "webp") return file.size() < number(file, 4, 4) + 8;
  if (kind == "bmp") return file.size() < size_of_bmp(file);
  if (kind != "jpeg") return false;
  const auto end = file.rfind("\xFF\xD9"), last_scan = file.rfind("\xFF\xDA");
  return end == View::npos || last_scan == View::npos || end < last_scan;
}

struct Picture::Data {
  struct PlacedMark {
    QSize picture;  // its size when the mark was placed
    Mark mark;
  };

  Bytes file;
  const char* format;
  QImageIOHandler::Transformations turn{};  // the file's note on how the camera was held
  QSize size{};                             // of the upright picture, after all changes
  bool changeable = false, animated = false, large = false;
  bool resized = false, to_jpeg = false, left_undone = false;
  int quality = 100;
  std::vector<PlacedMark> marks{};

  bool may_change();
  bool to_be_marked(const WatermarkSettings&);
  void add(Mark, int mark_quality);
  std::unique_lock<std::mutex> turn_to_draw() const;
  QImage draw(QSize) const;
  Bytes write(const QImage&) const;
};

bool Picture::Data::may_change() {
  left_undone |= !changeable && !animated;
  return changeable;
}

bool Picture::Data::to_be_marked(const WatermarkSettings& settings) {
  const bool wanted = !settings.size_filter ||
                      (size.width() >= settings.least_width && size.height() >= settings.least_height);
  return wanted && may_change();
}

void Picture::Data::add(Mark mark, int mark_quality) {
  if (!mark.draw) return;
  marks.push_back({size, std::move(mark)});
  quality = mark_quality;
}

std::unique_lock<std::mutex> Picture::Data::turn_to_draw() const {
  return large ? std::unique_lock(one_large_picture) : std::unique_lock<std::mutex>();
}

QImage Picture::Data::draw(QSize wanted) const {
  const QSize unturned = turned(wanted, turn);
  QImage image = View(format) == "jpeg" ? read_jpeg(file, unturned) : Reader(file, format)->read();
  if (image.isNull()) return image;
  image = in_drawable_format(image);
  if (to_jpeg) image = on_white(image);
  if (image.size() != unturned)
    image = image.scaled(unturned, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  if (turn) image = turned(image, turn);
  for (const auto& [picture, mark] : marks)
    mark.draw(image, QTransform::fromScale(double(wanted.width()) / picture.width(),
                                           double(wanted.height()) / picture.height()));
  return image;
}

Bytes Picture::Data::write(const QImage& image) const {
  constexpr int hardly_any_loss = 95;  // of what was packed before; 100 would make the file twice as large
  const View kind = format;
  if (to_jpeg) return write_jpeg(image, std::min(quality, hardly_any_loss));
  if (kind == "jpeg") return write_jpeg(image, quality);
  if (kind == "gif") return write_gif(image);
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  QImageWriter writer(&buffer, format);
  if (kind == "webp") writer.setQuality(std::min(quality, 95));  // 100 would mean lossless, and a huge file
  if (kind == "tiff") writer.setCompression(1);
  return writer.write(image) ? buffer.data().toStdString() : Bytes();
}

std::optional<Picture> Picture::read(Bytes file) {
  const char* format = format_of(file);
  if (!format || has_endless_texts(file, format)) return std::nullopt;
  auto data = std::make_unique<Data>(Data{.file = std::move(file), .format = format});
  Reader reader(data->file, format);
  data->turn = reader->transformation();
  data->size = turned(stored_size(data->file, reader), data->turn);
  if (data->size.isEmpty()) return std::nullopt;
  const qint64 pixels = qint64(data->size.width()) * data->size.height();
  const bool fits = pixels <= most_pixels && !has_endless_scans(data->file, format);
  data->animated = reader->imageCount() > 1 || animated_png(data->file, format);
  data->changeable = fits && !data->animated && !broken_off(data->file);
  data->large = pixels > pixels_beside_others;
  return Picture(std::move(data));
}

Picture::Picture(std::unique_ptr<Data> data) : data_(std::move(data)) {}
Picture::Picture(Picture&&) noexcept = default;
Picture& Picture::operator=(Picture&&) noexcept = default;
Picture::~Picture() = default;

bool Picture::left_undone() const {
  return data_->left_undone;
}

int Picture::width() const {
  return data_->size.width();
}

int Picture::height() const {
  return data_->size.height();
}

void Picture::resize_to_width(int most) {
  if (most < 1 || width() <= most || !data_->may_change()) return;
  data_->size = {most, std::max(1, static_cast<int>(qint64(height()) * most / width()))};
  data_->resized = true;
}

void Picture::turn_into_jpeg() {
  data_->to_jpeg = View(data_->format) != "jpeg" && data_->changeable;
}

void Picture::apply_text_watermark(const WatermarkSettings& settings, View middle) {
  if (data_->to_be_marked(settings)) data_->add(text_mark(settings, middle, data_->size), settings.quality);
}

void Picture::apply_picture_watermark(const WatermarkSettings& settings) {
  if (!data_->to_be_marked(settings)) return;
  Mark mark = picture_mark(settings, data_->size);
  data_->left_undone |= !mark.draw;  // the logo's file is gone since the batch began
  data_->add(std::move(mark), settings.quality);
}

QImage Picture::image(QSize wanted) const {
  const bool readable = !broken_off(data_->file) && !has_endless_scans(data_->file, data_->format);
  const auto turn = data_->turn_to_draw();
  return readable ? data_->draw(wanted.boundedTo(data_->size)) : QImage();
}

Bytes Picture::bytes() {
  if (!data_->resized && !data_->to_jpeg && data_->marks.empty()) return data_->file;
  const auto turn = data_->turn_to_draw();
  const QImage image = data_->draw(data_->size);
  Bytes changed = image.isNull() ? Bytes() : data_->write(image);
  data_->left_undone |= changed.empty();
  return changed.empty() ? data_->file : changed;
}
