// The pictures of one kind: fetched ahead, up to four at a time, and handled in the order of the list.
#include <algorithm>
#include <unordered_set>

#include "sites/common/work.h"
#include "toolkit/digest.h"
#include "toolkit/html.h"
#include "visit/ahead.h"

namespace {

// What the shop's rules and the user's settings ask for. 0: no limit.
struct Orders {
  int widest = 0, narrowest = 0, lowest = 0;
  enum class Scale { last, first, before_logo } scale = Scale::last;  // and the watermarks
  bool measure = false;
  bool only_first = false;
  bool no_duplicates = false;  // of the kind; of other pictures: of all kinds
  bool no_repeats = false;     // an address that comes again is passed over, unless it has a new name …
  bool places_count = false;   // … or, without any, a place of its own
  bool always_jpg = false;
  bool counted = true;
  int progress = 1;
};

Orders orders_for(Kind kind, const Site& site, const Settings& settings) {
  const PictureFilterSettings& filters = settings.store.pictures;
  const bool no_duplicates = settings.options.filter_duplicates;
  const bool size_filter = no_duplicates || site.description_rules.size_filter_alone;
  switch (kind) {
    case Kind::main:
      return {.widest = filters.xx29 && site.main.limit_width ? filters.nl29 : 0,
              .only_first = filters.xx16,
              .no_duplicates = no_duplicates,
              .no_repeats = !site.main.keep_repeats,
              .always_jpg = site.main.always_jpg,
              .progress = 2};
    case Kind::sku:
      return {.widest = filters.xx30 && site.sku.limit_width ? filters.nl30 : 0,
              .scale = site.sku.logo_last ? Orders::Scale::before_logo : Orders::Scale::last,
              .no_repeats = true,
              .places_count = site.sku.keep_repeats,
              .always_jpg = site.sku.always_jpg};
    case Kind::description:
      return {.widest = filters.xx26 ? filters.nl26 : 0,
              .narrowest = filters.xx34 && size_filter ? filters.nl34 : 0,
              .lowest = filters.xx35 && size_filter ? filters.nl35 : 0,
              .scale = Orders::Scale::first,
              .no_duplicates = no_duplicates,
              .always_jpg = site.description_rules.always_jpg};
    case Kind::mobile:
      return {.widest = filters.xx31 ? filters.nl31 : 0, .measure = true, .counted = false, .progress = 0};
    default:
      return {.no_duplicates = no_duplicates && !site.other.plain};
  }
}

struct Fetched {
  Answer answer{};
  Text digest{};  // of the bytes as they came
  int width = 0, height = 0;
  bool too_large = false;  // to be changed as the user wants
  Path earlier{};          // where an earlier run saved it
};

struct Wanted {
  RemotePicture picture;  // with its whole address
  int place;              // in the shop's list, from 1
  std::optional<Fetched> earlier{};
};

// It tells the shop who looks: a dot whose address names no picture.
bool is_counter(View address, const Bytes& file) {
  const auto picture = names_picture(address) ? std::nullopt : Picture::read(file);
  return picture && picture->width() <= 2 && picture->height() <= 2;
}

// The pictures of a colour's own page.
struct Gallery {
  Text colour;
  Path folder;
};

class PictureStep {
 public:
  PictureStep(Work& work, Kind kind, const Gallery* gallery = nullptr)
      : work_(work), kind_(kind), gallery_(gallery), orders_(orders_for(kind, work.site, work.settings())) {
    if (gallery) orders_ = {.no_repeats = true};
  }

  std::vector<SavedPicture> save(const std::vector<RemotePicture>& list) {
    const FolderNamingSettings& naming = work_.settings().store.naming;
    if (naming.tt6 == "a" && work_.kept[kind_] == 0 && !gallery_) work_.serial = naming.tt3;
    work_.listed = list.size();
    std::vector<Wanted> wanted = choose(list);
    std::vector<SavedPicture> results;
    work_ahead(
        wanted.size(), orders_.only_first ? 1 : files_at_once,
        [&](std::size_t i) {
          std::optional<Fetched>& earlier = wanted[i].earlier;
          return earlier ? std::move(*earlier) : fetch(wanted[i].picture);
        },
        [&](std::size_t i, const Fetched& fetched) {
          if (!work_.going()) return false;
          results.push_back(handle(wanted[i], fetched));
          return !orders_.only_first || results.back().file.empty();
        });
    for (const auto& [host, answer] : unsure_)
      if (gave_pictures(host)) work_.missed(answer);
    return results;
  }

 private:
  std::vector<Wanted> choose(const std::vector<RemotePicture>& list) {
    std::vector<Wanted> chosen;
    std::unordered_set<Text> seen;
    for (int place = 0; const RemotePicture& picture : list) {
      Wanted wanted{picture, ++place};
      Text& url = wanted.picture.url;
      if (kind_ == Kind::main) std::erase(url, ' ');  // some galleries hold blanks that no address has
      url = media_address(work_.page_address, url);
      const bool by_place = orders_.places_count && picture.name.empty();
      const Text own_name = by_place ? std::to_string(place) : picture.name;
      const bool same_address = !seen.insert(http_form(url)).second;
      const bool same_name = !seen.insert(http_form(url) + "\n" + own_name).second;
      const bool names_count = kind_ == Kind::sku;
      const bool repeat =
          orders_.no_repeats && same_address && (!names_count || own_name.empty() || same_name);
      const bool shows_goods = kind_ == Kind::main || kind_ == Kind::sku;
      if (url.empty() || repeat || (shows_goods && is_placeholder(url, work_.site.placeholders))) {
        if (kind_ == Kind::sku) work_.advance(1);
      } else {
        wanted.earlier = fetched_earlier(url);
        chosen.push_back(std::move(wanted));
      }
    }
    return chosen;
  }

  // Read before the step writes anything: another picture may get its file's name now.
  std::optional<Fetched> fetched_earlier(const Text& url) {
    const EarlierFile* known = work_.earlier.find(kind_, url);
    if (!known) return std::nullopt;
    Fetched fetched{.answer = {.status = 200},
                    .digest = known->came,
                    .width = known->width,
                    .height = known->height,
                    .earlier = known->file};
    if (known->file.empty()) {
      const bool left_out = too_small(fetched) || came_.contains(known->came) || equal_picture(known->came);
      return left_out ? std::optional(fetched) : std::nullopt;
    }
    came_.insert(known->came);
    std::optional<Bytes> bytes = read_file(known->file);
    if (!bytes) return std::nullopt;
    fetched.answer.body = std::move(*bytes);
    return fetched;
  }

  // Runs on other threads: it reads nothing that handle() changes.
  Fetched fetch(const RemotePicture& picture) const {
    Fetched fetched{.answer = work_.fetch_file(picture.url)};
    const bool gone = !fetched.answer.ok() && !fetched.answer.try_later();
    if (gone && !picture.otherwise.empty())
      fetched.answer = work_.fetch_file(complete_address(work_.page_address, picture.otherwise));
    if (is_counter(picture.url, fetched.answer.body)) fetched.answer.end = Answer::End::no_media;
    if (!fetched.answer.ok()) return fetched;
    fetched.digest = md5(fetched.answer.body);
    change(fetched);
    return fetched;
  }

  void change(Fetched& fetched) const {
    const WatermarkSettings marks = work_.run.host.settings().watermark;
    const bool measure = orders_.measure || orders_.narrowest > 0 || orders_.lowest > 0;
    if (!wants_marks(marks, kind_) && !measure && orders_.widest == 0) return;
    std::optional<Picture> picture = Picture::read(fetched.answer.body);
    if (!picture) return;
    const auto widest = [&](Orders::Scale when) { return orders_.scale == when ? orders_.widest : 0; };
    picture->resize_to_width(widest(Orders::Scale::first));
    apply_marks(*picture, marks, kind_, work_.mark_words(), widest(Orders::Scale::before_logo));
    picture->resize_to_width(widest(Orders::Scale::last));
    fetched.too_large = picture->too_large();
    fetched.width = picture->width();
    fetched.height = picture->height();
    fetched.answer.body = picture->bytes();
  }

  SavedPicture handle(const Wanted& wanted, const Fetched& fetched) {
    const RemotePicture& picture = wanted.picture;
    SavedPicture saved{.kind = kind_,
                       .number = gallery_             ? kept_ + 1
                                 : kind_ == Kind::sku ? wanted.place
                                                      : work_.kept[kind_] + 1,
                       .url = picture.url,
                       .record_url = picture.record_url.empty()
                                         ? picture.url
                                         : complete_address(work_.page_address, picture.record_url),
                       .name = picture.name,
                       .width = fetched.width,
                       .height = fetched.height,
                       .page = picture.page,
                       .in_gallery = gallery_ != nullptr};
    // A description also shows counters and other things that are no pictures of goods.
    const bool is_sure = kind_ == Kind::main || kind_ == Kind::sku || names_picture(picture.url);
    if (!fetched.answer.ok() && !is_sure) {
      if (fetched.answer.try_later()) unsure_.emplace_back(host_of(picture.url), fetched.answer);
      return saved;
    }
    if (!fetched.answer.ok()) {
      work_.missed(fetched.answer);
    } else if (const Path* equal = equal_picture(fetched.digest)) {
      saved.file = *equal;
      saved.repeated = true;
      if (kind_ == Kind::description) work_.counter("过滤重复的图片");
    } else {
      if (!too_small(fetched)) keep(saved, picture, fetched);
      work_.outcome.too_large += fetched.too_large;
      work_.digests[{kind_, fetched.digest}] = saved.file;
    }
    if (fetched.answer.ok() && (fetched.earlier.empty() || fetched.earlier != saved.file))
      work_.earlier.add({.kind = kind_,
                         .url = picture.url,
                         .came = fetched.digest,
                         .width = fetched.width,
                         .height = fetched.height,
                         .file = saved.repeated ? Path{} : saved.file,
                         .written = md5(fetched.answer.body)});
    work_.advance(orders_.progress);
    work_.saved.push_back(saved);
    if (work_.site.picture_saved && !saved.file.empty() && !saved.repeated)
      work_.site.picture_saved(work_, saved);
    return saved;
  }

  bool gave_pictures(const Text& host) const {
    return std::ranges::any_of(work_.saved, [&](const SavedPicture& picture) {
      return !picture.file.empty() && host_of(picture.url) == host;
    });
  }

  const Path* equal_picture(const Text& digest) const {
    if (!orders_.no_duplicates) return nullptr;
    const bool like_main = kind_ == Kind::description && !work_.site.description_rules.repeats_main_pictures;
    for (const Kind kind : {Kind::main, Kind::sku, Kind::description, Kind::mobile, Kind::other}) {
      const bool counts = kind == kind_ || kind_ == Kind::other || (kind == Kind::main && like_main);
      const auto known = work_.digests.find({kind, digest});
      if (counts && known != work_.digests.end()) return &known->second;
    }
    return nullptr;
  }

  bool too_small(const Fetched& fetched) const {
    return fetched.width > 0 && (fetched.width < orders_.narrowest || fetched.height < orders_.lowest);
  }

  void keep(SavedPicture& saved, const RemotePicture& picture, const Fetched& fetched) {
    const Bytes& bytes = fetched.answer.body;
    const Text name = gallery_ ? gallery_name(work_, picture, gallery_->colour, saved.number)
                               : picture_name(work_, picture, kind_, saved.number);
    const Path file =
        work_.place(gallery_ ? gallery_->folder : work_.folder(kind_), name + extension(picture.url, bytes));
    if (file != fetched.earlier && !work_.write(file, bytes)) return;
    saved.file = file;
    if (gallery_) {
      ++kept_;
      return work_.count_new_file();
    }
    ++work_.kept[kind_];
    const FolderNamingSettings& naming = work_.settings().store.naming;
    work_.serial += naming.tt4 == "a" ? naming.tt5 : -naming.tt5;
    if (orders_.counted && fetched.earlier.empty()) work_.count_new_file();
  }

  Text extension(const Text& url, View bytes) const {
    if (orders_.always_jpg) return ".jpg";
    const bool is_gif =
        kind_ == Kind::description && work_.site.names == Names::taobao && bytes.starts_with("GIF");
    return is_gif ? ".gif" : picture_extension_from_url(url);
  }

  Work& work_;
  const Kind kind_;
  const Gallery* const gallery_;
  Orders orders_;
  int kept_ = 0;                     // of a gallery
  std::unordered_set<Text> came_{};  // what earlier runs kept of this list
  // What did not come though a later try may bring it: a picture only where its host gave others.
  std::vector<std::pair<Text, Answer>> unsure_{};
};

Path gallery_folder(Work& work, const RemotePicture& colour) {
  if (work.site.sku.galleries_beside_pictures) {
    const auto shown = std::ranges::find_if(work.saved, [&](const SavedPicture& picture) {
      return picture.kind == Kind::sku && picture.page == colour.page && !picture.file.empty();
    });
    if (shown != work.saved.end()) return shown->file.parent_path() / shown->file.stem();
  }
  if (work.settings().store.naming.xx19) return work.item_folder;
  return work.item_folder / to_path(kind_title(work.settings(), Kind::sku)) /
         to_path(safe_name(title_to_file_name(colour.name), "1"));
}

}  // namespace

std::vector<SavedPicture> Item::save_pictures(Kind kind, const std::vector<RemotePicture>& list) {
  return PictureStep(work(), kind).save(list);
}

void save_galleries(Item& item, const std::vector<RemotePicture>& colours) {
  Work& work = item.work();
  for (const RemotePicture& colour : colours) {
    if (colour.page.empty() || !work.going()) continue;
    const Gallery gallery{title_to_file_name(colour.name), gallery_folder(work, colour)};
    PictureStep(work, Kind::sku, &gallery).save(work.site.colour_gallery(work, colour));
  }
}
