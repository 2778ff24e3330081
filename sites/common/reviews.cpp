// What buyers wrote and showed: 评论内容.txt, a table for spreadsheets, pictures and videos.
#include <algorithm>
#include <unordered_set>

#include "sites/common/work.h"
#include "toolkit/escapes.h"
#include "toolkit/records.h"
#include "visit/ahead.h"

namespace {

Text in_brackets(const Text& text) {
  return "（" + text + "）";
}

constexpr View text_name = "评论内容.txt";
constexpr std::size_t least_picture = 2000;  // bytes; smaller ones are no pictures of buyers

struct ReviewFile {
  Text address, number;  // of its review
  Text name;             // without the digits of the clock that name_of() puts behind it
  bool video = false;
  OwnFiles::Kind kind() const { return video ? std::nullopt : OwnFiles::Kind(Kind::review); }
};

constexpr std::size_t clock_digits = 5;

// In "（3_16）红_3_16_212345.jpg": "3_16" and "12345". Both are empty in a name that is no review's.
struct Digits {
  Text number{}, clock{};
};

Digits digits_in(const Path& file) {
  const auto is_number = [](const Text& part) {
    return !part.empty() && part.find_first_not_of(decimal_digits) == Text::npos;
  };
  std::vector<Text> parts = split(to_text(file.stem()), "_");
  // Behind the clock's digits may stand the mark of a video, and the "_2" of a name that was taken.
  while (!parts.empty() && !(is_number(parts.back()) && parts.back().size() > clock_digits)) parts.pop_back();
  if (parts.empty()) return {};
  Digits digits{.clock = parts.back().substr(parts.back().size() - clock_digits)};
  const std::size_t count = parts.size();
  if (count > 2 && is_number(parts[count - 3]) && is_number(parts[count - 2]))
    digits.number = parts[count - 3] + "_" + parts[count - 2];
  return digits;
}

Text without_number(const Text& name, const Text& number) {
  return rewritten(name, {{in_brackets(number)}, {"_" + number + "_", "_"}});
}

struct TextFile {
  Text name;
  Bytes bytes;
};

class ReviewStep {
 public:
  explicit ReviewStep(Work& work)
      : work_(work), rules_(work_.site.reviews), wishes_(work_.settings().store.comments) {}

  void run() {
    int unanswered = 0, empty = 0;
    const auto [first, last] = range();
    if (first > last) return;
    folder_ = work_.folder(Kind::review);
    has_earlier_text_ = file_exists(work_.place(folder_, text_name));
    // Until the new text is saved, files keep the numbers of the one that is there.
    work_.files.use(OwnFiles::Names::kept);
    std::vector<Review> latest;
    for (int page = first; page <= last && work_.going(); ++page) {
      const auto [reviews, answered] = work_.ask_shop(Kind::review, rules_.page, page);
      all_came_ &= answered;
      unanswered = answered ? 0 : unanswered + 1;
      empty = answered && reviews.empty() ? empty + 1 : 0;
      // Where the first page is refused or gone, or the user doesn't help, the later pages won't come,
      // either. Some sites show their last page again.
      const bool hopeless = page == first || work_.kept_out();
      if (unanswered == (hopeless ? 1 : 2) || empty == rules_.empty_pages) break;
      if (!reviews.empty() && reviews == latest) break;
      save_page(page, reviews);
      latest = reviews;
      if (rules_.pause.count() > 0)
        work_.wait(rules_.pause + std::chrono::milliseconds(work_.settings().options.pause));
    }
    all_came_ &= work_.going();
    work_.files.use(OwnFiles::Names::renewed);
    if (write_texts()) renumber();
  }

 private:
  std::pair<int, int> range() {
    const int first = wishes_.评论开始页, last = wishes_.评论结束页;
    if (!rules_.pages) return {first, last};
    const int end = std::min(last, work_.ask_shop(Kind::review, rules_.pages).value);
    return {std::max(std::min(first, end), 1), end};
  }

  void save_page(int page, const std::vector<Review>& reviews) {
    std::vector<ReviewFile> files;
    for (int index = 1; Review review : reviews) {
      for (Text* text : {&review.content, &review.sku, &review.buyer, &review.later})
        *text = decode_entities(*text);
      const Text number = std::to_string(page) + "_" + std::to_string(index++);
      numbers_.insert(number);
      if (is_wanted(review)) record(review, number);
      add_files(files, review, number);
    }
    save_files(files);
  }

  // When pages are missing, text and table of an earlier run stay where they say more. True: the numbers of
  // this run hold.
  bool write_texts() {
    if (text_.empty()) return all_came_ && !has_earlier_text_;
    const Text later = rules_.later_columns ? "\t追评时间\t追评内容" : "";
    const Text head = "对应编号\t评论时间\t买家\tsku名称\t评论内容" + later + "\r\n";
    const TextFile texts[] = {{"评论表格" + work_.id + ".xls", file_bytes(head + rows_)},
                              {Text(text_name), file_bytes(text_)}};
    const auto said_more = [&](const TextFile& text) {
      const OwnFile* earlier = work_.files.find({}, text.name, true);
      std::error_code missing;
      return earlier && std::filesystem::file_size(earlier->file, missing) > text.bytes.size();
    };
    if (!all_came_ && std::ranges::any_of(texts, said_more)) return false;
    return std::ranges::all_of(texts, [&](const TextFile& text) {
      OwnFile* earlier = work_.files.find({}, text.name, true);
      const Path place = work_.place(folder_, text.name);
      return !work_.files.save(place, {.url = text.name}, {.bytes = text.bytes}, earlier).file.empty();
    });
  }

  // Pictures and videos get the numbers of the new text. Those of reviews that have left the list lose theirs
  // where another review has it now.
  void renumber() {
    for (const OwnFiles::Kind kind : {OwnFiles::Kind(Kind::review), OwnFiles::Kind()})
      for (OwnFile* file : work_.files.not_found(kind)) {
        const Text number = digits_in(file->file).number;
        if (!numbers_.contains(number)) continue;
        const Text name = without_number(to_text(file->file.filename()), number);
        work_.files.rename(*file, file->file.parent_path() / to_path(name));
      }
    for (const ReviewFile& file : listed_) {
      OwnFile* own = work_.files.find(file.kind(), file.address, true);
      const Text clock = own ? digits_in(own->file).clock : Text{};
      if (clock.empty()) continue;  // It was left out, or didn't come, or the user has changed it.
      const Path place = work_.place(folder_, name_of(file, clock, to_text(own->file.extension())));
      if (own->file != place) work_.files.rename(*own, place);
    }
  }

  bool is_wanted(const Review& review) const {
    const bool long_enough =
        !wishes_.过滤评论长度 || static_cast<int>(gbk_length(review.content)) >= wishes_.评论长度;
    return !review.content.empty() && long_enough &&
           !contains_excluded_word(review.content, work_.settings().store.exclude_words);
  }

  void record(const Review& review, const Text& number) {
    const Text time = wishes_.是否显示评论时间 && !review.time.empty() ? review.time + " " : "";
    const Text sku = wishes_.是否显示SKU ? review.sku : "";
    const Text buyer = wishes_.是否显示买家 ? review.buyer : "";
    rows_ += quoted_field(number) + "\t" + table_row({time});
    for (const Text& cell : {buyer, sku, review.content}) rows_ += "\t" + quoted_field(cell);
    if (rules_.later_columns)
      rows_ += "\t" + quoted_field(review.later_label) + "\t" + quoted_field(review.later);
    rows_ += "\r\n";

    const Text content = replace(replace(review.content, "\r\n", "\n"), "\n", "\r\n");
    const bool repeats = wishes_.过滤重复评论 && is_repeat(content);
    if (repeats && (!rules_.later_apart || review.later.empty())) return;
    const Text whose = (wishes_.对应编号 ? in_brackets(number) : "") +
                       (wishes_.是否显示SKU ? in_brackets(sku) : "") +
                       (wishes_.是否显示买家 ? in_brackets(buyer) : "");
    if (!repeats) text_ += time + whose + content + "\r\n";
    if (!review.later.empty())
      text_ += review.later_label + " " + (rules_.later_apart ? whose : "") + review.later + "\r\n";
    text_ += "\r\n";
  }

  bool is_repeat(const Text& content) {
    return !contents_.insert(content).second || contains(text_, content);
  }

  void add_files(std::vector<ReviewFile>& files, const Review& review, const Text& number) {
    const Text front = (wishes_.对应编号 ? in_brackets(number) : "") +
                       title_to_file_name(review.sku_in_names.empty() ? review.sku : review.sku_in_names) +
                       "_" + number + "_";
    const auto add = [&](const Text& url, int index, bool video) {
      ReviewFile file{media_address(work_.page_address, url), number, front + std::to_string(index), video};
      if (file.address.empty() || !addresses_.insert(http_form(file.address)).second) return;
      listed_.push_back(file);
      const bool is_there = work_.files.find(file.kind(), file.address) != nullptr;
      if (!is_there && (!video || work_.settings().options.videos)) files.push_back(std::move(file));
    };
    for (int index = 0; const Text& url : review.pictures) add(url, ++index, false);
    for (int index = 0; const Text& url : review.videos) add(url, ++index, true);
  }

  Text name_of(const ReviewFile& file, const Text& clock, const Text& extension) const {
    return file.name + clock + (file.video ? rules_.video_mark : "") + extension;
  }

  // Reviews change their numbers, so the clock's digits keep the files of several runs apart. While the text
  // of an earlier run is there, its numbers aren't those of this run.
  Text new_name(const ReviewFile& file) const {
    const Text clock = std::to_string(current_time_millis());
    const Text name = name_of(
        file, clock.substr(clock.size() - clock_digits),
        file.video ? video_extension_from_url(file.address) : picture_extension_from_url(file.address));
    return has_earlier_text_ ? without_number(name, file.number) : name;
  }

  void save_files(const std::vector<ReviewFile>& files) {
    const auto fetch = [&](std::size_t i) {
      return files[i].video ? Answer{} : work_.fetch_file(files[i].address);
    };
    work_ahead(files.size(), files_at_once, fetch, [&](std::size_t i, const Answer& answer) {
      if (!work_.going()) return false;
      keep(files[i], answer);
      work_.advance(1);
      return true;
    });
  }

  void keep(const ReviewFile& file, const Answer& answer) {
    if (file.video) {
      work_.counter("正在下载评论视频中……");
      work_.save({file.address, folder_, new_name(file)});
      return;
    }
    if (!answer.ok())
      return work_.missed(answer, Lacking::holds, kind_title(work_.settings(), Kind::review) + file.name);
    const OwnFile picture{.kind = Kind::review, .url = file.address};
    if (answer.body.size() <= least_picture) {
      work_.files.note(picture);
    } else if (work_.files.save(work_.place(folder_, new_name(file)), picture, {.bytes = answer.body})
                   .is_new) {
      work_.count_new_file();
    }
  }

  Work& work_;
  const ReviewRules& rules_;
  const CommentSettings& wishes_;
  Path folder_;
  bool has_earlier_text_ = false;
  bool all_came_ = true;
  Text text_, rows_;
  std::unordered_set<Text> numbers_, contents_, addresses_;
  std::vector<ReviewFile> listed_;
};

}  // namespace

void save_reviews(Work& work) {
  if (!work.site.reviews.page || !work.run.host.settings().options.review_pictures) return;
  work.begin_step("正在下载评论图……");
  if (work.going()) ReviewStep(work).run();
}
