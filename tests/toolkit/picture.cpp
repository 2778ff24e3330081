/*
 * Takes pictures from bytes to bytes: a test image is painted, encoded, opened with Picture::read,
 * reduced, marked or turned into a JPEG, and what bytes() returns is decoded again to look at its
 * size, kind and single pixels. Where a picture has to stay as it is, the result is compared byte
 * for byte with what went in. Marks are checked for place, size and blending, and some tests run
 * the same work on several threads to compare memory use or results. The last test reads watermark
 * settings from a settings file.
 */
#include "toolkit/picture.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QBuffer>
#include <QImage>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <algorithm>
#include <barrier>
#include <fstream>
#include <future>
#include <thread>

#include "tests/support/temporary_folder.h"
#include "tests/support/test_picture.h"
#include "toolkit/marks.h"
#include "toolkit/picture_gif.h"
#include "toolkit/watermark_settings.h"

namespace {

// Left half red, right half blue, and clear below the middle where the kind knows that.
QImage drawn(int width, int height) {
  QImage image(width, height, QImage::Format_ARGB32);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const QRgb colour = x < width / 2 ? qRgb(255, 0, 0) : qRgb(0, 0, 255);
      // The mask takes away the alpha byte alone, so a clear pixel still carries its red or blue
      // underneath.
      image.setPixel(x, y, y < height / 2 ? colour : colour & 0xFFFFFF);
    }
  }
  return image;
}

// Qt reads GIF but can't write it, so that kind goes through write_gif. For PNG the last argument
// of save is a degree of compression and not a loss, hence the default of -1; the other kinds get
// 95, which keeps their colours close enough for near().
Bytes stored(const QImage& image, const char* kind) {
  if (View(kind) == "gif") return write_gif(image);
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  image.save(&buffer, kind, View(kind) == "png" ? -1 : 95);
  return buffer.data().toStdString();
}

QImage shown(const Bytes& file) {
  return QImage::fromData(reinterpret_cast<const uchar*>(file.data()), static_cast<int>(file.size()));
}

QByteArray kind_of(const Bytes& file) {
  QByteArray bytes = QByteArray::fromStdString(file);
  // The buffer works on the array itself and not on a copy, so the array has to outlive it.
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::ReadOnly);
  return QImageReader::imageFormat(&buffer);
}

// Compares each channel by itself and leaves alpha out. The default of 12 makes room for what
// lossy kinds do to a plain colour.
bool near(QRgb a, QRgb b, int most = 12) {
  return std::abs(qRed(a) - qRed(b)) <= most && std::abs(qGreen(a) - qGreen(b)) <= most &&
         std::abs(qBlue(a) - qBlue(b)) <= most;
}

// The smallest rectangle around all that differs.
QRect changed(const QImage& before, const QImage& after) {
  // Starts as a null rectangle, which adds nothing when united with a pixel, and is returned like
  // that when the pictures agree. The tolerance of 60 passes over compression noise and the
  // faintest edges of letters. The loops go by the size of the first picture, so the second must
  // be at least as large.
  QRect all;
  for (int y = 0; y < before.height(); ++y) {
    for (int x = 0; x < before.width(); ++x) {
      if (!near(before.pixel(x, y), after.pixel(x, y), 60)) all |= QRect(x, y, 1, 1);
    }
  }
  return all;
}

QImage plain(int width, int height, QColor colour) {
  QImage image(width, height, QImage::Format_RGB32);
  image.fill(colour);
  return image;
}

WatermarkSettings text_settings(View text) {
  WatermarkSettings settings;
  settings.text_left = text;
  settings.font_size = 30;
  settings.text_place = {};
  return settings;
}

TEST(Picture, KeepsKindAndTransparencyWhenReduced) {
  for (const char* kind : {"jpeg", "png", "gif", "webp", "bmp", "tiff"}) {
    SCOPED_TRACE(kind);
    const Bytes file = stored(drawn(800, 600), kind);
    auto picture = Picture::read(file);
    ASSERT_TRUE(picture);
    picture->resize_to_width(800);
    // Equal bytes show that nothing was encoded anew, which would cost a lossy kind some quality.
    EXPECT_EQ(picture->bytes(), file) << "not wider, so the fetched bytes";
    picture->resize_to_width(400);
    // 600 × 400 / 800 = 300, so the sides keep their proportion.
    EXPECT_EQ(picture->height(), 300);
    const Bytes small = picture->bytes();
    const QImage image = shown(small);
    EXPECT_EQ(kind_of(small), kind);
    EXPECT_EQ(image.size(), QSize(400, 300));
    EXPECT_TRUE(near(image.pixel(100, 75), qRgb(255, 0, 0)));
    EXPECT_TRUE(near(image.pixel(300, 75), qRgb(0, 0, 255)));
    // JPEG and BMP come back opaque here. The pixel looked at, (100, 225), lies below the middle
    // of the 300 rows, where the drawing is clear.
    const bool knows_clear = View(kind) != "jpeg" && View(kind) != "bmp";
    EXPECT_EQ(qAlpha(image.pixel(100, 225)) == 0, knows_clear);
  }
}

TEST(Picture, IsWhiteWhereItWasClearOnceItIsAJpeg) {
  auto picture = Picture::read(stored(drawn(800, 600), "webp"));
  ASSERT_TRUE(picture);
  picture->turn_into_jpeg();
  const Bytes jpeg = picture->bytes();
  EXPECT_EQ(kind_of(jpeg), "jpeg");
  EXPECT_TRUE(near(shown(jpeg).pixel(200, 150), qRgb(255, 0, 0)));
  // Row 450 of 600 is in the clear half. Its hidden red must not come through when the alpha is
  // dropped.
  EXPECT_TRUE(near(shown(jpeg).pixel(200, 450), qRgb(255, 255, 255)));
  // A picture that is a JPEG already has nothing to turn into, so it keeps its bytes and isn't
  // compressed a second time.
  auto same = Picture::read(jpeg);
  same->turn_into_jpeg();
  EXPECT_EQ(same->bytes(), jpeg);
}

TEST(Picture, LargeOnesTakeTheMemoryOneAfterTheOther) {
  // 5000 × 3300 pixels of 4 bytes are 66 million bytes once unpacked, while the file of a single
  // colour stays small. What the process takes is therefore nearly all due to unpacked pictures.
  const Bytes file = stored(plain(5000, 3300, Qt::red), "png");
  const auto megabytes = [] {
    long all = 0, in_memory = 0;
    // The second number in statm counts the pages that are resident. Multiplied by the page size
    // and shifted by 20 bits it gives megabytes.
    std::ifstream("/proc/self/statm") >> all >> in_memory;
    return in_memory * ::sysconf(_SC_PAGESIZE) >> 20;
  };
  const auto most_for = [&](int together) {
    std::vector<std::future<Bytes>> work;
    for (int i = 0; i < together; ++i) {
      // Without the async policy the work could be put off until somebody asks for the result, and
      // wait_for below would then report it as deferred and never as ready.
      work.push_back(std::async(std::launch::async, [&] {
        auto picture = Picture::read(file);
        picture->apply_text_watermark(text_settings("Kolvane"), {});
        return picture->bytes();
      }));
    }
    // Memory is sampled about once a millisecond while work is still going on. The futures are
    // waited for in turn, so the loop ends when the last of them is ready.
    long most = 0;
    for (const auto& one : work)
      while (one.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        most = std::max(most, megabytes());
    return most;
  };
  // The single run comes first and sets the measure. Four pictures unpacked at once would need
  // about 3 × 66 more than one, far above the 100 allowed, so the test passes only if they wait
  // for each other.
  const long alone = most_for(1);
  EXPECT_LT(most_for(4), alone + 100);  // each takes 66 to be drawn on
}

// Each scan makes a decoder go over all pixels again.
Bytes with_repeated_scan(const QImage& image, int times) {
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  QImageWriter writer(&buffer, "jpeg");
  // A progressive JPEG consists of several scans over the same pixels, which is why a decoder
  // accepts further ones.
  writer.setProgressiveScanWrite(true);
  writer.write(image);
  Bytes file = buffer.data().toStdString();
  // Cuts out the last scan, from its start marker up to the two bytes of the end marker. Searching
  // for the marker is sound, as compressed data has a zero put after each FF byte.
  const Bytes scan = file.substr(file.rfind("\xFF\xDA"), file.size() - 2 - file.rfind("\xFF\xDA"));
  Bytes scans;
  for (int i = 0; i < times; ++i) scans += scan;
  // The copies go in before the end marker, since a decoder stops reading there.
  return file.insert(file.size() - 2, scans);
}

TEST(Picture, LeavesAloneWhatItCannotChange) {
  const Bytes jpeg = stored(drawn(300, 200), "jpeg");
  // An animated PNG says so in a chunk before its pixels.
  Bytes animated_png = stored(drawn(300, 200), "png");
  // 33 is where the first chunk ends: 8 bytes of signature, then 25 of header chunk. The new chunk
  // has 4 bytes of length, 4 of name, 8 of data and 4 of checksum, and the 20 has to be given
  // because the literal contains zeros.
  animated_png.insert(33, Bytes("\0\0\0\x08"
                                "acTL"
                                "\0\0\0\x02"
                                "\0\0\0\0"
                                "\xF3\x8D\x93\x70",
                                20));
  Bytes png_of_texts = stored(drawn(300, 200), "png");
  // The chunk claims 0x19000 bytes of data. Nine of them, the keyword with its zero and the
  // method, are in the literal, so 0x19000 - 9 follow, and 4 more stand in for the checksum.
  png_of_texts.insert(33, Bytes("\0\1\x90\0zTXtComment\0\0", 17) + Bytes(0x19000 - 9 + 4, 'x'));
  // The second picture of a GIF follows the first, before the end mark.
  Bytes animated_gif = stored(drawn(300, 200), "gif");
  // Skips 13 bytes of header and screen description and a table of 256 × 3 = 768 bytes, and leaves
  // out the end mark of one byte. It relies on write_gif putting out a full table of 256 colours.
  const Bytes frame = animated_gif.substr(13 + 768, animated_gif.size() - 13 - 768 - 1);
  animated_gif.insert(animated_gif.size() - 1, frame);
  Bytes huge_gif = stored(drawn(300, 200), "gif");
  // Bytes 6 to 9 hold width and height, two bytes each, so both become 65535. That makes over four
  // thousand million pixels, although the file itself stays tiny.
  huge_gif.replace(6, 4, "\xFF\xFF\xFF\xFF");
  const Bytes bmp = stored(drawn(300, 200), "bmp");
  struct {
    const char* what;
    Bytes file;
    int width;  // 0: no picture
  } const cases[] = {
      {"BMP that broke off", bmp.substr(0, bmp.size() / 2), 300},
      {"JPEG of thousands of scans", with_repeated_scan(drawn(300, 200), 10'000), 300},
      {"animated PNG", animated_png, 300},
      {"animated GIF", animated_gif, 300},
      {"GIF of gigabytes", huge_gif, 65535},
      {"JPEG that broke off", jpeg.substr(0, jpeg.size() / 2), 300},
      {"PNG of packed texts", png_of_texts, 0},
      {"JPEG head", jpeg.substr(0, 20), 0},
      {"web page", "<html><svg width='9' height='9'></svg></html>", 0},
      {"nothing", "", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    auto picture = Picture::read(c.file);
    // A width is expected even from files that broke off or are too costly to unpack: the head of
    // the file is enough to tell it. Files that yield no picture count as 0.
    EXPECT_EQ(picture ? picture->width() : 0, c.width);
    if (!picture) continue;
    // Both calls must pass over such a picture without a failure. The width stays although 100 was
    // asked for, and the bytes are those that came in.
    picture->resize_to_width(100);
    picture->apply_text_watermark(text_settings("Kolvane"), {});
    EXPECT_EQ(picture->width(), c.width);
    EXPECT_EQ(picture->bytes(), c.file);
  }
}

TEST(Picture, ReducesLongDescriptionsToo) {
  auto picture = Picture::read(stored(plain(800, 42'000, Qt::red), "bmp"));
  ASSERT_TRUE(picture);
  picture->resize_to_width(10);
  // 42,000 × 10 / 800 = 525.
  EXPECT_EQ(shown(picture->bytes()).size(), QSize(10, 525));
}

TEST(Picture, TurnsWhatACameraHeldSideways) {
  Bytes file = stored(drawn(400, 200), "jpeg");
  // Goes in right after the two bytes that start a JPEG. The segment holds one Exif entry, the
  // orientation with value 6, meaning that a viewer has to turn the picture clockwise by a
  // quarter. Its length of 0x22 = 34 counts itself but not the marker, which makes 36 bytes in
  // all.
  file.insert(2, Bytes("\xFF\xE1\0\x22"
                       "Exif\0\0"
                       "MM\0*\0\0\0\x08"
                       "\0\x01"
                       "\x01\x12\0\x03\0\0\0\x01\0\x06\0\0"
                       "\0\0\0\0",
                       36));
  auto picture = Picture::read(file);
  ASSERT_TRUE(picture);
  // Width and height are those after turning, even before anything is reduced; 400 × 200 is
  // reported as 200 × 400.
  EXPECT_EQ(picture->width(), 200);
  EXPECT_EQ(picture->height(), 400);
  picture->resize_to_width(100);
  const QImage image = shown(picture->bytes());
  ASSERT_EQ(image.size(), QSize(100, 200));
  // The turn brings the upper edge to the right, so column 75 of 100 shows the upper, opaque half
  // of the drawing.
  EXPECT_TRUE(near(image.pixel(75, 50), qRgb(255, 0, 0)));  // the left half is on top now
  EXPECT_TRUE(near(image.pixel(75, 150), qRgb(0, 0, 255)));
}

TEST(Picture, PrintersColoursBecomeThoseOfAScreen) {
  auto picture = Picture::read(test_picture_in_red_ink(200, 100));
  ASSERT_TRUE(picture);
  // Reducing makes bytes() encode the picture anew, so the pixel below has gone through the
  // conversion of colours.
  picture->resize_to_width(100);
  EXPECT_TRUE(near(shown(picture->bytes()).pixel(50, 25), qRgb(255, 0, 0)));
}

TEST(Picture, TextStandsWhereTheSettingsSay) {
  const QImage white = plain(800, 600, Qt::white);
  const Bytes file = stored(white, "png");
  // "水印水印": 8 bytes at size 30, a cell of 160 × 40 pixels.
  struct {
    View text;
    // Counted from the left or top, 400 stands for the whole side: 100 gives 100 / 400 × 800 = 200
    // across, and 200 gives 300 down. With the flags set, the distance is measured from the right
    // and bottom edges.
    WatermarkPlace place;
    // The box that the text has to stay in. A place beyond the edge is moved back: 390 would start
    // at 780, but a text 160 wide then begins at 639. The long text has 21 characters, which at 40
    // pixels each would need 840, so it is drawn smaller to fit into 798.
    QRect cell;
  } const cases[] = {
      {"水印水印", {100, 200, false, false}, {200, 300, 160, 40}},
      {"水印水印", {10, 20, true, true}, {800 - 170, 600 - 59, 160, 40}},
      {"水印水印", {390, 395, false, false}, {800 - 161, 600 - 41, 160, 40}},
      {"水印水印", {700, 700, true, true}, {0, 0, 160, 40}},
      {"春季新款连衣裙全场包邮七天无理由退换货正品", {10, 200, false, false}, {1, 300, 798, 39}},
  };
  for (const auto& c : cases) {
    auto settings = text_settings(c.text);
    settings.text_place = c.place;
    auto picture = Picture::read(file);
    picture->apply_text_watermark(settings, {});
    const QRect text = changed(white, shown(picture->bytes()));
    // One pixel of play on each side allows for the soft edges of letters. The two lower bounds
    // after it catch a text that is drawn too small or only in part.
    EXPECT_TRUE(c.cell.adjusted(-1, -1, 1, 1).contains(text)) << text.x() << " " << text.y();
    EXPECT_GT(text.width(), 145);
    EXPECT_GT(text.height(), 30);
  }
}

TEST(Picture, TheTitleStandsInTheMiddleOfTheText) {
  const Bytes file = stored(plain(400, 100, Qt::white), "png");
  // Inside this test the name stands for the lambda and hides the function of the same name that
  // other tests call.
  const auto marked = [&](WatermarkSettings::Middle kind, View left, View middle) {
    auto settings = text_settings(left);
    settings.text_middle = kind;
    auto picture = Picture::read(file);
    picture->apply_text_watermark(settings, middle);
    return picture->bytes();
  };
  using enum WatermarkSettings::Middle;
  // The title follows the left text directly and its bar is kept as an ordinary character. With
  // the middle set to nothing, the title handed over is ignored, here "x".
  EXPECT_EQ(marked(title, "A", "春|夏"), marked(nothing, "A春|夏", "x"));
  // No text at all leaves the fetched bytes alone.
  EXPECT_EQ(marked(nothing, "", "left out"), file);
}

// Several pictures of an item are marked at once, also the very first ones of the program.
TEST(Picture, TheFirstTextsAreDrawnAsAllOthers) {
  const Bytes file = test_picture(400, 300);
  WatermarkSettings settings{.text_left = "Kolvane"};
  settings.text = {.on = true, .main = true};
  std::vector<Bytes> first(8);
  // Lets the threads go on only when all eight have arrived, so that their drawing starts
  // together. The count must equal the number of threads, or they would wait forever.
  std::barrier all(std::ssize(first));
  {
    // The threads are joined at the end of this block, before the results are compared. Each
    // writes to its own element of a vector that doesn't change its size meanwhile, so no lock is
    // needed.
    std::vector<std::jthread> threads;
    for (Bytes& picture : first)
      threads.emplace_back([&] {
        all.arrive_and_wait();
        picture = marked(file, settings, PictureKind::main, {}).bytes;
      });
  }
  const Bytes later = marked(file, settings, PictureKind::main, {}).bytes;
  // Without this, eight pictures that all stayed unmarked would pass the comparison.
  EXPECT_NE(later, file);
  EXPECT_EQ(std::ranges::count(first, later), std::ssize(first));
}

// A picture with other marks than those that were noted of it is fetched again.
TEST(Marks, HaveTheDigestThatEarlierVersionsNoted) {
  const WatermarkSettings settings{.text = {.on = true, .main = true},
                                   .text_left = "正品",
                                   .text_middle = WatermarkSettings::Middle::title};
  // The title is part of what is drawn here, as the middle of the text is set to it. The expected
  // value is fixed on purpose: if it has to be altered, digests noted before no longer match.
  EXPECT_EQ(marks_digest(settings, PictureKind::main, {.title = "女鞋"}), "34432abcc0085197ef91b7f2b370d9fb");
  const WatermarkSettings logo{.picture = {.on = true, .main = true}, .colour = 0xFFFFFF};
  EXPECT_EQ(marks_digest(logo, PictureKind::main, {}), "584b94fd357bd25f94ba7a82ad872f5f")
      << "without a text";
}

TEST(Picture, LogoIsBlendedAsChosen) {
  const TemporaryFolder folder;
  // The left half of the logo stays white, the right half gets a colour. Enlarged five times to
  // 100 × 50, each half is 50 pixels wide.
  QImage logo = plain(20, 10, Qt::white);
  for (int y = 0; y < 10; ++y) {
    for (int x = 10; x < 20; ++x) logo.setPixel(x, y, qRgb(0xF0, 0x0F, 0x3C));
  }
  write_file(folder / "logo.png", stored(logo, "png"));
  const QRgb ground = qRgb(0x55, 0xAA, 0x66);
  using enum WatermarkSettings::Blend;
  struct {
    WatermarkSettings::Blend blend;
    // What the ground becomes under the white and under the coloured half of the logo.
    QRgb white, coloured;
  } const cases[] = {{cover, qRgb(255, 255, 255), qRgb(0xF0, 0x0F, 0x3C)},
                     {darken, ground, qRgb(0x50, 0x0A, 0x24)},
                     {white_is_clear, ground, qRgb(0xF0, 0x0F, 0x3C)}};
  for (const auto& c : cases) {
    WatermarkSettings settings;
    settings.picture_file = folder / "logo.png";
    settings.picture_width = 100;
    settings.picture_height = 50;
    settings.blend = c.blend;
    settings.picture_place = {200, 10, false, true};  // left at 200 / 400 × (800 + 100)
    auto picture = Picture::read(stored(plain(800, 600, ground), "png"));
    picture->apply_picture_watermark(settings);
    const QImage image = shown(picture->bytes());
    // The logo covers columns 450 to 549 and ends about 10 rows above the lower edge. Column 460
    // is in its white half and 540 in the coloured one; row 595 lies below it and column 555 to
    // its right, where the ground has to be untouched.
    EXPECT_EQ(image.pixel(460, 560), c.white);
    EXPECT_EQ(image.pixel(540, 560), c.coloured);
    EXPECT_EQ(image.pixel(540, 595), ground);
    EXPECT_EQ(image.pixel(555, 560), ground);
  }

  WatermarkSettings lost;
  lost.picture = {.on = true, .main = true};
  EXPECT_EQ(missing_logo(lost), "") << "the built-in one";
  lost.picture_file = folder / "on another disk.png";
  EXPECT_EQ(missing_logo(lost), "找不到水印文件：" + to_text(lost.picture_file));
  const Bytes file = stored(plain(800, 600, ground), "png");
  // A logo that can't be found must not spoil the picture: the bytes come back as they were, and
  // left_undone tells the caller that a mark is lacking.
  const Marked unmarked = marked(file, lost, PictureKind::main, {});
  EXPECT_EQ(unmarked.bytes, file);
  EXPECT_TRUE(unmarked.left_undone);
}

// JPEG leaves no pure white around the letters of a logo.
TEST(Picture, TheWhiteOfAJpegLogoGoesWhereItStandsOnWhite) {
  const TemporaryFolder folder;
  const QColor white(Qt::white), cream(248, 240, 224), red(200, 20, 30), grey(150, 150, 150),
      ground(20, 40, 30);
  // White and cream borders have to vanish, cream being close enough to white. A red border
  // belongs to the logo and stays, together with its white letter. The thin grey line tests a
  // letter that consists of little more than soft edges.
  for (const auto& [border, letter, width] :
       {std::tuple{white, red, 8}, {red, white, 8}, {white, grey, 2}, {cream, red, 8}}) {
    QImage logo = plain(100, 50, border);
    QPainter painter(&logo);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(letter, width));
    painter.drawEllipse(20, 10, 60, 30);
    // Painting has to be finished before the image is encoded.
    painter.end();
    write_file(folder / "logo.jpg", stored(logo, "jpeg"));
    WatermarkSettings settings;
    settings.picture_file = folder / "logo.jpg";
    // The picture is as large as the logo, so with the default place and size the points checked
    // below are the same in both.
    auto picture = Picture::read(stored(plain(100, 50, ground), "png"));
    picture->apply_picture_watermark(settings);
    const QImage image = shown(picture->bytes());
    const bool on_white = border != red;
    // The ellipse starts at column 20, so this point is on the line itself, while (50, 25) is in
    // the middle that it encloses.
    EXPECT_TRUE(near(image.pixel(20, 25), letter.rgb()));
    EXPECT_TRUE(near(image.pixel(50, 25), (on_white ? ground : border).rgb()));
    int greenest = 0;
    for (int y = 0; y < 50; ++y)
      for (int x = 0; x < 100; ++x) greenest = std::max(greenest, qGreen(image.pixel(x, y)));
    // Remains of a white border would show by their green, near 255. With the red letter the limit
    // is 40 + 40 = 80, with the grey one 150 + 40 = 190.
    EXPECT_LE(greenest, std::max(letter.green(), ground.green()) + 40) << "a light line around the letter";
  }
}

TEST(Picture, SmallOnesStayUnmarked) {
  auto settings = text_settings("Kolvane");
  settings.size_filter = true;
  settings.least_width = 300;
  for (const int width : {299, 300}) {
    const Bytes file = stored(plain(width, 100, Qt::white), "jpeg");
    auto picture = Picture::read(file);
    picture->apply_text_watermark(settings, {});
    picture->apply_picture_watermark(settings);
    // The least width itself is still marked: 300 changes the bytes, 299 leaves them.
    EXPECT_EQ(picture->bytes() == file, width == 299);
  }
}

TEST(Picture, MarksShrinkWithThePictureAndThreadsAgree) {
  const Bytes file = stored(plain(1600, 800, Qt::white), "jpeg");
  const auto work = [&] {
    auto settings = text_settings("水印水印");
    settings.text_place = {100, 100, false, false};
    auto picture = Picture::read(file);
    picture->apply_text_watermark(settings, {});
    picture->apply_picture_watermark(settings);
    // Reducing comes after marking, so the marks lose size along with the picture.
    picture->resize_to_width(400);
    return picture->bytes();
  };
  std::vector<std::future<Bytes>> others;
  for (int i = 0; i < 8; ++i) others.push_back(std::async(std::launch::async, work));
  // Runs here while the other eight may still be at work; equal bytes show that they share nothing
  // that alters a result.
  const Bytes bytes = work();
  for (auto& other : others) EXPECT_EQ(other.get(), bytes);
  const QRect marks = changed(plain(400, 200, Qt::white), shown(bytes));
  // In the large picture the text starts at 100 / 400 × 1600 = 400 and 200 down, and its cell of
  // 160 × 40 ends at 560 and 240. A quarter of that is 140 and 60, the last column and row allowed
  // here.
  EXPECT_TRUE(QRect(0, 0, 141, 61).contains(marks)) << marks.right() << " " << marks.bottom();
  EXPECT_GT(marks.right(), 130);
}

TEST(WatermarkSettings, ReadsTheSectionWithTheWindowsDefaults) {
  const TemporaryFolder folder;
  SettingsFile file(folder / "settings.ini");
  WatermarkSettings settings = read_watermark_settings(file);
  EXPECT_EQ(settings.quality, 75);
  EXPECT_EQ(settings.font_size, 36);
  EXPECT_FALSE(settings.text_on(PictureKind::main));

  // Mixes usable values with zero, negative, fractional and overflowing ones, as a file edited by
  // hand may hold them.
  const std::pair<View, View> values[] = {
      {"开启文字水印", "是"}, {"文字属性图水印", "是"}, {"主图水印", "是"},    {"图片品质", "0"},
      {"字号", "-5"},         {"颜色", "16777215"},     {"文字左右", "右边"},  {"文字左边", "12.9"},
      {"水印模式", "b"},      {"文字水印内容中", "b"},  {"水印宽度", "99e99"},
  };
  for (const auto& [key, value] : values) file.write("下图水印", key, value);
  settings = read_watermark_settings(file);
  // A kind of picture is marked only if the general switch and its own are both on. For texts that
  // is so for sku, but the switch for main pictures wasn't written.
  EXPECT_TRUE(settings.text_on(PictureKind::sku));
  EXPECT_FALSE(settings.text_on(PictureKind::main));
  EXPECT_FALSE(settings.picture_on(PictureKind::main)) << "the general switch is off";
  // Zero as quality and -5 as font size can't be used, so the defaults from above return.
  EXPECT_EQ(settings.quality, 75);
  EXPECT_EQ(settings.font_size, 36);
  EXPECT_EQ(settings.colour, 0xFFFFFF);
  EXPECT_TRUE(settings.text_place.from_right);
  // The fraction of 12.9 is cut off, not rounded.
  EXPECT_EQ(settings.text_place.x, 12);
  EXPECT_EQ(settings.blend, WatermarkSettings::Blend::darken);
  EXPECT_EQ(settings.text_middle, WatermarkSettings::Middle::line_number);
}

}  // namespace
