/*
 * Draws pictures onto a tall canvas, portion by portion from top to bottom, and saves it as one
 * JPEG or as numbered slices with an HTML page. Saving has Stack fill a portion of lines, hands it
 * to a JpegWriter and moves top_ on, so that each slice begins where the one before it ended.
 * Stack reads a few pictures ahead on other threads. A failure is kept in fault_, ends the work
 * and has the files finished so far removed.
 */
#include "toolkit/long_picture.h"

#include <QColorSpace>
#include <QPainter>
#include <future>

#include "toolkit/picture.h"
#include "toolkit/text.h"

namespace {

using Fault = LongPictureFault;

// The pictures as they stand on the canvas. Each is read shortly before it is drawn, and freed soon
// afterwards.
class Stack {
 public:
  // Only a reference to the pictures is kept, so the vector must outlive the Stack.
  explicit Stack(const std::vector<StackedPicture>& pictures)
      : pictures_(pictures), places_(places(pictures)), images_(pictures.size()) {}

  // Draws the part of the canvas that begins at the line `top`. Calls must go from top to bottom. Returns a
  // picture that can't be read, or null when all is well.
  const StackedPicture* draw(QImage& lines, int top) {
    // `lines` may still hold the portion before, and what no picture covers has to be white.
    lines.fill(Qt::white);
    QPainter painter(&lines);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const QRect shown = lines.rect().translated(0, top);
    for (std::size_t i = 0; i < pictures_.size(); ++i) {
      if (places_[i].bottom() < top) images_[i] = {};
      if (!places_[i].intersects(shown)) continue;
      // Up to three further reads are under way before get() waits for this picture.
      read_up_to(i + ahead);
      const QImage& image = images_[i].get();
      if (image.isNull()) return &pictures_[i];
      painter.drawImage(places_[i].translated(0, -top), image);
    }
    return nullptr;
  }

 private:
  static constexpr std::size_t ahead = 3;
  void read_up_to(std::size_t last) {
    for (; next_ < pictures_.size() && next_ <= last; ++next_)
      images_[next_] = std::async(std::launch::async, read_stacked, pictures_[next_]).share();
  }

  const std::vector<StackedPicture>& pictures_;
  std::vector<QRect> places_;
  // Shared, because a picture may reach into several portions, and get() works only once on a
  // plain std::future. Letting go of the last reference to an unfinished read waits for its
  // thread.
  std::vector<std::shared_future<QImage>> images_;
  std::size_t next_ = 0;
};

Text page(QSize canvas, const std::vector<Text>& slices) {
  const Text width = std::to_string(canvas.width());
  Text rows;
  for (const Text& slice : slices)
    rows += "\r\n<tr><td><img src=\"" + slice + "\" width=\"" + width + "\" alt=\"Lenticore\"></td></tr>";
  return "<html>\r\n<head>\r\n<title>Lenticore长图拼接切图</title>\r\n"
         "<meta http-equiv=\"Content-Type\" content=\"text/html; charset=gb2312\">\r\n</head>\r\n"
         "<body bgcolor=\"#FFFFFF\" leftmargin=\"0\" topmargin=\"0\" marginwidth=\"0\" "
         "marginheight=\"0\">\r\n"
         "<table id=\"mrbe\" width=\"" +
         width + "\" height=\"" + std::to_string(canvas.height()) +
         "\" border=\"0\" cellpadding=\"0\" cellspacing=\"0\">\r\n" + rows +
         "\r\n</table>\r\n</body>\r\n</html>";
}

// Good for one run: top_, written_ and fault_ are never set back.
class Saving {
 public:
  Saving(const LongPicture& picture, const Path& folder, const std::function<void(int)>& progress,
         std::stop_token stop)
      : picture_(picture),
        folder_(folder),
        progress_(progress),
        stop_(std::move(stop)),
        stack_(picture.pictures) {}

  std::optional<Fault> run(View name) {
    if (!write_all(Text(name)))
      for (const Path& file : written_) remove_file(file);
    return fault_;
  }

 private:
  bool write_all(const Text& name) {
    const QSize canvas = picture_.canvas;
    if (picture_.slices.empty()) return write(name + ".jpg", next_lines(canvas.height()));
    std::vector<Text> names;
    for (const int height : picture_.slices) {
      // The size is taken before the name is added, so the first slice gets number 1.
      names.push_back(name + "_" + padded(static_cast<long>(names.size()) + 1, picture_.digits) + ".jpg");
      if (!write(names.back(), next_lines(height))) return false;
    }
    return write(name + ".html", file_bytes(page(canvas, names)));
  }

  Bytes next_lines(int height) {
    // A slice of 300 lines is drawn in portions of 128, 128 and 44, so its height doesn't decide
    // how many unpacked lines are held.
    constexpr int portion = 128;
    const QSize canvas = picture_.canvas;
    JpegWriter writer({canvas.width(), height}, picture_.look);
    for (const int end = top_ + height; top_ < end;) {
      const QSize size(canvas.width(), std::min(portion, end - top_));
      if (lines_.size() != size) lines_ = QImage(size, QImage::Format_RGB32);
      // The empty bytes go on to write(), which finds the fault and creates no file.
      if (stop_.stop_requested()) return failed(Fault::Kind::stopped, {}), Bytes();
      if (const auto* unreadable = stack_.draw(lines_, top_))
        return failed(Fault::Kind::unreadable, unreadable->file), Bytes();
      writer.write(lines_);
      top_ += size.height();
      // With 32 bits the product would overflow beyond 21,474,836 lines.
      progress_(static_cast<int>(qint64(top_) * 100 / canvas.height()));
    }
    return writer.finish();
  }

  bool write(const Text& name, View bytes) {
    // Without this, the empty bytes of a stopped or unreadable slice would be reported as
    // unwritable, in place of the real fault.
    if (fault_) return false;
    const Path place = folder_ / to_path(name);
    NewFile file(place);
    if (bytes.empty() || !file.write(bytes) || !file.finish())
      return failed(file.disk_full() ? Fault::Kind::disk_full : Fault::Kind::unwritable, place);
    written_.push_back(place);
    return true;
  }

  bool failed(Fault::Kind kind, const Path& file) {
    fault_ = {kind, file};
    return false;
  }

  const LongPicture& picture_;
  const Path& folder_;
  const std::function<void(int)>& progress_;
  std::stop_token stop_;
  Stack stack_;
  QImage lines_{};
  int top_ = 0;
  std::vector<Path> written_{};
  std::optional<Fault> fault_{};
};

}  // namespace

// Runs on several threads at once. A missing file becomes empty bytes, which Picture::read
// refuses, so both end as a null image. Only a picture with a colour profile is converted to sRGB.
QImage read_stacked(const StackedPicture& picture) {
  const auto read = Picture::read(read_file(picture.file).value_or(Bytes()));
  QImage image = read ? read->image(picture.size) : QImage();
  const QColorSpace screen = QColorSpace::SRgb;
  if (image.colorSpace().isValid() && image.colorSpace() != screen) image.convertToColorSpace(screen);
  return image;
}

std::optional<Fault> save_long_picture(const LongPicture& picture, const Path& folder, View name,
                                       const std::function<void(int)>& progress, std::stop_token stop) {
  return Saving(picture, folder, progress, std::move(stop)).run(name);
}

// A longer name counts as well: beside "a_01.jpg" and "a_2.jpg", "a" becomes "a_3". A folder that
// can't be listed leaves `wanted` as it is.
Text free_long_picture_name(const Path& folder, View wanted) {
  const auto taken = [&](View name) {
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
      if (entry->path().filename().native().starts_with(name)) return true;
    return false;
  };
  Text name(wanted);
  for (int i = 2; taken(name); ++i) name = Text(wanted) + "_" + std::to_string(i);
  return name;
}
