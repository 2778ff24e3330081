// What buyers wrote and showed: 评论内容.txt, a table for spreadsheets, pictures and videos.
#include <unordered_set>

#include "sites/common/work.h"
#include "toolkit/digest.h"
#include "toolkit/records.h"
#include "visit/ahead.h"

namespace {

Text in_brackets(const Text& text) {
  return "（" + text + "）";
}

constexpr std::size_t least_picture = 2000;  // bytes; smaller ones are no pictures of buyers

struct ReviewFile {
  Text address, name;  // name: without the digits of the clock that name_of() puts behind it
  bool video = false;
};

class ReviewStep {
 public:
  explicit ReviewStep(Work& work)
      : work_(work), rules_(work_.site.reviews), wishes_(work_.settings().store.comments) {}

  void run() {
    int unanswered = 0, empty = 0;
    const auto [first, last] = range();
    if (first <= last) folder_ = work_.folder(Kind::review);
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
    all_came_ &= !work_.stop_asked();
    const Text later = rules_.later_columns ? "\t追评时间\t追评内容" : "";
    const Text head = "对应编号\t评论时间\t买家\tsku名称\t评论内容" + later + "\r\n";
    if (!text_.empty()) write("评论内容.txt", text_);
    if (!rows_.empty()) write("评论表格" + work_.id + ".xls", head + rows_);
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
      if (is_wanted(review)) record(review, number);
      add_files(files, review, number);
    }
    save_files(files);
  }

  // When pages are missing, the text of an earlier run stays where it says more.
  void write(const Text& name, const Text& text) {
    const Bytes bytes = file_bytes(text);
    OwnFile* earlier = work_.files.find({}, name);
    std::error_code missing;
    if (!all_came_ && earlier && std::filesystem::file_size(earlier->file, missing) >= bytes.size()) return;
    work_.files.save(work_.place(folder_, name), {.url = name}, {.bytes = bytes}, earlier);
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
      const Text address = media_address(work_.page_address, url);
      const OwnFiles::Kind kind = video ? std::nullopt : OwnFiles::Kind(Kind::review);
      const bool is_there =
          !addresses_.insert(http_form(address)).second || work_.files.find(kind, address) != nullptr;
      if (!address.empty() && !is_there) files.push_back({address, front + std::to_string(index), video});
    };
    for (int index = 0; const Text& url : review.pictures) add(url, ++index, false);
    if (!work_.settings().options.videos) return;
    for (int index = 0; const Text& url : review.videos) add(url, ++index, true);
  }

  // Reviews change their numbers, so the clock's digits keep the files of several runs apart.
  Text name_of(const ReviewFile& file) const {
    const Text clock = std::to_string(current_time_millis());
    const Text ending = file.video ? rules_.video_mark + video_extension_from_url(file.address)
                                   : picture_extension_from_url(file.address);
    return file.name + clock.substr(clock.size() - 5) + ending;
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
      work_.save({file.address, folder_, name_of(file)});
      return;
    }
    if (!answer.ok())
      return work_.missed(answer, Lacking::holds, kind_title(work_.settings(), Kind::review) + file.name);
    const OwnFile picture{.kind = Kind::review, .url = file.address};
    if (answer.body.size() <= least_picture) {
      work_.files.note(picture);
    } else if (work_.files.save(work_.place(folder_, name_of(file)), picture, {.bytes = answer.body})
                   .is_new) {
      work_.count_new_file();
    }
  }

  Work& work_;
  const ReviewRules& rules_;
  const CommentSettings& wishes_;
  Path folder_;
  bool all_came_ = true;
  Text text_, rows_;
  std::unordered_set<Text> contents_, addresses_;
};

}  // namespace

void save_reviews(Work& work) {
  if (!work.site.reviews.page || !work.run.host.settings().options.review_pictures) return;
  work.begin_step("正在下载评论图……");
  if (work.going()) ReviewStep(work).run();
}
