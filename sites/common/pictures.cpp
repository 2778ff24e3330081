// The pictures of one kind: fetched ahead, up to four at a time, and handled in the order of the list.
#include <algorithm>
#include <future>
#include <unordered_map>
#include <unordered_set>

#include "sites/common/work.h"
#include "toolkit/digest.h"
#include "toolkit/html.h"
#include "visit/ahead.h"

namespace {

// What the shop's rules and the user's settings ask for. 0: no limit.
struct PictureRules {
  int widest = 0, narrowest = 0, lowest = 0;
  enum class Scale { last, first, before_logo } scale = Scale::last;  // and the watermarks
  bool measure = false;
  bool only_first = false;
  bool no_duplicates = false;  // of the kind; of other pictures: of all kinds
  bool no_repeats = false;     // an address that comes again is passed over, unless it has a new name …
  bool numbers_count = false;  // … or, without any, a number of its own
  bool always_jpg = false;
  bool counted = true;
  int progress = 1;
};

PictureRules rules_for(Kind kind, const Site& site, const Settings& settings) {
  const PictureFilterSettings& filters = settings.store.pictures;
  const bool no_duplicates = settings.options.filter_duplicates;
  const bool size_filter = no_duplicates || site.description_rules.size_filter_alone;
  switch (kind) {
    case Kind::main:
      return {.widest = filters.limits_main && site.main.limit_width ? filters.main_width : 0,
              .only_first = filters.only_first_main,
              .no_duplicates = no_duplicates,
              .no_repeats = !site.main.keep_repeats,
              .always_jpg = site.main.always_jpg,
              .progress = 2};
    case Kind::sku:
      return {.widest = filters.limits_colours && site.sku.limit_width ? filters.colour_width : 0,
              .scale = site.sku.logo_last ? PictureRules::Scale::before_logo : PictureRules::Scale::last,
              .no_repeats = true,
              .numbers_count = site.sku.keep_repeats,
              .always_jpg = site.sku.always_jpg};
    case Kind::description:
      return {.widest = filters.limits_description ? filters.description_width : 0,
              .narrowest = filters.drops_narrow && size_filter ? filters.least_width : 0,
              .lowest = filters.drops_low && size_filter ? filters.least_height : 0,
              .scale = PictureRules::Scale::first,
              .no_duplicates = no_duplicates,
              .always_jpg = site.description_rules.always_jpg};
    case Kind::mobile:
      return {.widest = filters.limits_mobile ? filters.mobile_width : 0,
              .measure = true,
              .counted = false,
              .progress = 0};
    default:
      return {.no_duplicates = no_duplicates && !site.plain_other_pictures};
  }
}

// What an address gives, with the user's marks and width.
struct Fetched {
  Answer answer{};
  OwnFile file{};
  bool left_undone = false;  // of what the user wants
};
// Fetched when it is first asked for, and only once: an address may stand in several places.
using Source = std::shared_future<Fetched>;

struct Wanted {
  RemotePicture picture;     // with its whole address
  int number;                // in the shop's list, from 1
  OwnFile* known = nullptr;  // what an earlier run had of it
  Source source{};
  bool fetch_ahead = true;  // false: when its turn comes, and only if it is wanted then
};

// Behind a picture's own address these ask the server for a smaller copy.
constexpr View smaller_copies[] = {"?imageMogr2/", "?imageView2/", "?x-oss-process=image/"};

// It tells the shop who looks: a dot whose address names no picture.
bool is_counter(View address, const Bytes& file) {
  const auto picture = names_picture(address) ? std::nullopt : Picture::read(file);
  return picture && picture->width() <= 2 && picture->height() <= 2;
}

// Some servers send WebP whatever the address says. Where such a picture is called .jpg, shops refuse it.
bool should_be_jpeg(View extension, View file) {
  return begins_with(extension, ".j") && picture_extension(file) == ".webp";
}

// The pictures of a colour's own page.
struct Gallery {
  Text colour;
  Path folder;
};

class PictureStep {
 public:
  PictureStep(Work& work, Kind kind, const Gallery* gallery = nullptr)
      : work_(work), kind_(kind), gallery_(gallery), rules_(rules_for(kind, work.site, work.settings())) {
    if (gallery) rules_ = {.no_repeats = true};
  }

  std::vector<SavedPicture> save(const std::vector<RemotePicture>& list) {
    const FolderNamingSettings& naming = work_.settings().store.naming;
    if (naming.numbered_by_kind == "a" && work_.kept[kind_] == 0 && !gallery_)
      work_.serial = naming.first_number;
    work_.listed = list.size();
    std::vector<Wanted> wanted = choose(list);
    std::vector<SavedPicture> results;
    work_ahead(
        wanted.size(), rules_.only_first ? 1 : files_at_once,
        [&](std::size_t i) {
          Source source = std::move(wanted[i].source);
          if (wanted[i].fetch_ahead) source.wait();
          return source;
        },
        [&](std::size_t i, const Source& source) {
          if (!work_.going()) return false;
          results.push_back(handle(wanted[i], source));
          return !rules_.only_first || results.back().file.empty();
        });
    const bool none_came = std::ranges::all_of(results, &Path::empty, &SavedPicture::file);
    for (const auto& [host, picture, answer] : unsure_)
      if (none_came || std::ranges::count(unsure_, host, &Unsure::host) > 1 ||
          (answer.try_later() && gave_pictures(host)))
        miss(*picture, answer);
    return results;
  }

 private:
  void miss(const Wanted& wanted, const Answer& answer) {
    const Text kind = gallery_ ? gallery_->colour : kind_title(work_.settings(), kind_);
    work_.missed(answer, Lacking::holds, kind + "第" + std::to_string(wanted.number) + "张");
  }

  std::vector<Wanted> choose(const std::vector<RemotePicture>& list) {
    std::vector<Wanted> chosen;
    std::unordered_set<Text> seen;
    std::unordered_map<Text, Source> sources;
    for (int number = 0; const RemotePicture& picture : list) {
      Wanted wanted{picture, ++number};
      Text& url = wanted.picture.url;
      if (kind_ == Kind::main) std::erase(url, ' ');  // some galleries hold blanks that no address has
      url = media_address(work_.page_address, url);
      for (const View smaller : smaller_copies)
        if (contains(url, smaller)) url = before(wanted.picture.otherwise = url, smaller);
      const bool by_number = rules_.numbers_count && picture.name.empty();
      const Text own_name = by_number ? std::to_string(number) : picture.name;
      const bool same_address = !seen.insert(http_form(url)).second;
      const bool same_name = !seen.insert(http_form(url) + "\n" + own_name).second;
      const bool names_count = kind_ == Kind::sku;
      const bool repeat =
          rules_.no_repeats && same_address && (!names_count || own_name.empty() || same_name);
      const bool shows_goods = kind_ == Kind::main || kind_ == Kind::sku;
      if (url.empty() || repeat || (shows_goods && is_placeholder(url, work_.site.placeholders))) {
        if (kind_ == Kind::sku) work_.advance(1);
        continue;
      }
      Source& source = sources[http_form(url)];
      if (!source.valid())
        source =
            std::async(std::launch::deferred, [this, picture = wanted.picture] { return fetch(picture); });
      wanted.source = source;
      wanted.known = work_.files.find(kind_, url);
      if (OwnFile* known = wanted.known) {
        measure(*known);
        const bool is_copy = rules_.no_duplicates && !seen.insert(known->came).second;
        wanted.fetch_ahead = !known->file.empty() && !is_copy && !stays(*known);
      }
      chosen.push_back(std::move(wanted));
    }
    return chosen;
  }

  // Whether an earlier picture comes out as it is: with the marks that it has, or left out again.
  bool stays(const OwnFile& known) const {
    return (!known.file.empty() && is_made(known)) || leaves_out(known);
  }

  bool is_made(const OwnFile& known) const {
    const Text wanted = made(work_.run.host.settings().watermark);
    if (known.made != wanted) return known.made == wanted + Text(made_jpeg);
    // Earlier versions kept WebP as it came.
    constexpr std::size_t enough_to_tell = 16;
    return !should_be_jpeg(to_text(known.file.extension()), read_beginning(known.file, enough_to_tell));
  }

  bool measures() const { return rules_.measure || rules_.narrowest > 0 || rules_.lowest > 0; }

  // The user may have asked for a least size only now.
  void measure(OwnFile& known) {
    if (known.file.empty() || known.width > 0 || !measures()) return;
    const std::optional<Picture> picture = Picture::read(read_file(known.file).value_or(""));
    if (!picture) return;
    known.width = picture->width();
    known.height = picture->height();
    work_.files.note(known);
  }

  Text made(const WatermarkSettings& marks) const {
    const Text width = rules_.widest > 0 ? std::to_string(rules_.widest) : Text{};
    return work_.marks_noted(marks, kind_) + width;
  }

  // Runs on other threads: it reads nothing that handle() changes.
  Fetched fetch(const RemotePicture& picture) const {
    Fetched fetched{.answer = work_.fetch_file(picture.url), .file = {.kind = kind_, .url = picture.url}};
    const bool gone = !fetched.answer.ok() && !fetched.answer.try_later();
    if (gone && !picture.otherwise.empty())
      fetched.answer = work_.fetch_file(complete_address(work_.page_address, picture.otherwise));
    if (is_counter(picture.url, fetched.answer.body)) fetched.answer.end = Answer::End::no_media;
    if (!fetched.answer.ok()) return fetched;
    fetched.file.came = md5(fetched.answer.body);
    change(fetched);
    return fetched;
  }

  void change(Fetched& fetched) const {
    const WatermarkSettings marks = work_.run.host.settings().watermark;
    fetched.file.made = made(marks);
    const bool to_jpeg =
        should_be_jpeg(told_extension(fetched.file.url, fetched.answer.body), fetched.answer.body);
    if (fetched.file.made.empty() && !measures() && !to_jpeg) return;
    std::optional<Picture> picture = Picture::read(fetched.answer.body);
    fetched.left_undone = !picture && !fetched.file.made.empty();
    if (!picture) return;
    if (to_jpeg) picture->turn_into_jpeg();
    const auto widest = [&](PictureRules::Scale when) { return rules_.scale == when ? rules_.widest : 0; };
    picture->resize_to_width(widest(PictureRules::Scale::first));
    apply_marks(*picture, marks, kind_, work_.mark_words(), widest(PictureRules::Scale::before_logo));
    picture->resize_to_width(widest(PictureRules::Scale::last));
    fetched.file.width = picture->width();
    fetched.file.height = picture->height();
    fetched.answer.body = picture->bytes();
    if (to_jpeg && picture_extension(fetched.answer.body) == ".jpg") fetched.file.made += made_jpeg;
    fetched.left_undone = picture->left_undone();
  }

  SavedPicture handle(const Wanted& wanted, const Source& source) {
    const RemotePicture& picture = wanted.picture;
    const OwnFile* known = wanted.known;
    const bool was_there = known && !known->file.empty();
    const Fetched* fetched = known && stays(*known) ? nullptr : &source.get();
    const bool failed = fetched && !fetched->answer.ok();
    // A picture that doesn't come with new marks keeps its file.
    const OwnFile file = !fetched || (failed && was_there) ? *known : fetched->file;
    SavedPicture saved{.kind = kind_,
                       .number = gallery_             ? kept_ + 1
                                 : kind_ == Kind::sku ? wanted.number
                                                      : work_.kept[kind_] + 1,
                       .url = picture.url,
                       .record_url = picture.record_url.empty()
                                         ? picture.url
                                         : complete_address(work_.page_address, picture.record_url),
                       .name = picture.name,
                       .width = file.width,
                       .height = file.height,
                       .page = picture.page,
                       .in_gallery = gallery_ != nullptr};
    // A description also shows counters and other things that are no pictures of goods.
    const bool is_sure = was_there || kind_ == Kind::main || kind_ == Kind::sku || names_picture(picture.url);
    if (failed && !is_sure) {
      if (fetched->answer.try_later() || fetched->answer.gone())
        unsure_.push_back({host_of(picture.url), &wanted, fetched->answer});
      return saved;
    }
    if (failed) miss(wanted, fetched->answer);
    if (!failed || was_there) sort_in(saved, wanted, file, failed ? nullptr : fetched);
    work_.advance(rules_.progress);
    work_.saved.push_back(saved);
    if (work_.site.picture_saved && !saved.file.empty() && !saved.repeated)
      work_.site.picture_saved(work_, saved);
    return saved;
  }

  // `fetched`: null where the earlier file stays as it is.
  void sort_in(SavedPicture& saved, const Wanted& wanted, const OwnFile& file, const Fetched* fetched) {
    const Path* equal = equal_picture(file.came);
    const bool left_out = leaves_out(file);
    if (!left_out && !keep(saved, wanted, file, fetched)) return;
    if (equal) {
      saved.file = *equal;
      saved.repeated = true;
      if (kind_ == Kind::description) work_.counter("过滤重复的图片");
    } else {
      work_.outcome.left_undone += fetched && fetched->left_undone;
      work_.digests[{kind_, file.came}] = saved.file;
    }
    // Its earlier file may be known by an equal picture's address now.
    const bool is_noted = !fetched && wanted.known->url == http_form(saved.url);
    if (left_out && !is_noted)
      work_.files.note(
          {.kind = kind_, .url = saved.url, .came = file.came, .width = file.width, .height = file.height});
  }

  bool gave_pictures(const Text& host) const {
    return std::ranges::any_of(work_.saved, [&](const SavedPicture& picture) {
      return !picture.file.empty() && host_of(picture.url) == host;
    });
  }

  const Path* equal_picture(const Text& digest) const {
    if (!rules_.no_duplicates) return nullptr;
    const bool like_main = kind_ == Kind::description && !work_.site.description_rules.repeats_main_pictures;
    for (const Kind kind : {Kind::main, Kind::sku, Kind::description, Kind::mobile, Kind::other}) {
      const bool counts = kind == kind_ || kind_ == Kind::other || (kind == Kind::main && like_main);
      const auto known = work_.digests.find({kind, digest});
      if (counts && known != work_.digests.end()) return &known->second;
    }
    return nullptr;
  }

  bool leaves_out(const OwnFile& file) const {
    const bool too_small = file.width > 0 && (file.width < rules_.narrowest || file.height < rules_.lowest);
    return too_small || equal_picture(file.came);
  }

  // Under the name that it has now; false: it could not be written.
  bool keep(SavedPicture& saved, const Wanted& wanted, const OwnFile& file, const Fetched* fetched) {
    const Text name = gallery_ ? gallery_name(work_, wanted.picture, gallery_->colour, saved.number)
                               : picture_name(work_, wanted.picture, kind_, saved.number);
    const Text ending = fetched ? extension(file.url, fetched->answer.body) : to_text(file.file.extension());
    const Path place = work_.place(gallery_ ? gallery_->folder : work_.folder(kind_), name + ending);
    OwnFile* known = wanted.known;
    if (fetched) {
      if (!known && rules_.no_duplicates) known = work_.files.find_copy(kind_, file.came, true);
      const auto [written, is_new] = work_.files.save(place, file, {.bytes = fetched->answer.body}, known);
      saved.file = written;
      if (is_new && rules_.counted) work_.count_new_file();
    } else if (work_.files.rename(*known, place)) {
      saved.file = known->file;
    }
    if (saved.file.empty()) return false;
    if (gallery_) {
      ++kept_;
      return true;
    }
    ++work_.kept[kind_];
    const FolderNamingSettings& naming = work_.settings().store.naming;
    work_.serial += naming.number_direction == "a" ? naming.number_step : -naming.number_step;
    return true;
  }

  // What can't become a JPEG, such as an animated picture, says what it is.
  Text extension(const Text& url, View bytes) const {
    const Text told = told_extension(url, bytes);
    return should_be_jpeg(told, bytes) ? ".webp" : told;
  }

  Text told_extension(const Text& url, View bytes) const {
    if (rules_.always_jpg) return ".jpg";
    const bool is_gif =
        kind_ == Kind::description && work_.site.names == Names::taobao && bytes.starts_with("GIF");
    // WeChat sends other kinds than its addresses say.
    const Text sent = contains(url, "mmbiz.qpic.cn/") ? picture_extension(bytes) : Text{};
    return is_gif ? ".gif" : sent.empty() ? picture_extension_from_url(url) : sent;
  }

  Work& work_;
  const Kind kind_;
  const Gallery* const gallery_;
  PictureRules rules_;
  int kept_ = 0;  // of a gallery
  // What did not come. An address without an ending may be no picture's: that shows by what else came.
  struct Unsure {
    Text host;
    const Wanted* picture;
    Answer answer;
  };
  std::vector<Unsure> unsure_{};
};

Path gallery_folder(Work& work, const RemotePicture& colour) {
  if (work.site.sku.galleries_beside_pictures) {
    const auto shown = std::ranges::find_if(work.saved, [&](const SavedPicture& picture) {
      return picture.kind == Kind::sku && picture.page == colour.page && !picture.file.empty();
    });
    if (shown != work.saved.end()) return shown->file.parent_path() / shown->file.stem();
  }
  if (work.settings().store.naming.kinds_together) return work.item_folder;
  return work.item_folder / to_path(kind_title(work.settings(), Kind::sku)) /
         to_path(safe_name(title_to_file_name(colour.name), "1"));
}

}  // namespace

std::vector<SavedPicture> Item::save_pictures(Kind kind, const std::vector<RemotePicture>& list) {
  return PictureStep(work(), kind).save(list);
}

void save_galleries(Work& work, const std::vector<RemotePicture>& colours) {
  for (const RemotePicture& colour : colours) {
    if (colour.page.empty() || !work.going()) continue;
    const Gallery gallery{title_to_file_name(colour.name), gallery_folder(work, colour)};
    const auto [list, whole] = work.ask_shop(Kind::sku, work.site.colour_gallery, colour);
    if (!work.leaves_as_it_was(Kind::sku, list.size(), whole))
      PictureStep(work, Kind::sku, &gallery).save(list);
  }
}
