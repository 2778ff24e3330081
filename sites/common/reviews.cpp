// What buyers wrote and showed: 评论内容.txt, a table for spreadsheets, pictures and videos.
#include <unordered_set>

#include "sites/common/ahead.h"
#include "sites/common/work.h"
#include "toolkit/links.h"
#include "toolkit/records.h"

namespace {

constexpr std::size_t at_once = 4;

Text in_brackets(const Text& text) {
  return "（" + text + "）";
}

struct ReviewFile {
  Text address, name;  // name: without the ending that keeps it apart from those of other runs
  bool video = false;
};

class ReviewStep {
 public:
  explicit ReviewStep(Item& item)
      : item_(item),
        work_(item.work()),
        rules_(work_.site.reviews),
        wishes_(work_.settings.store.comments),
        folder_(item.folder(Kind::review)) {}

  void run() {
    int empty = 0, unanswered = 0;
    for (int page = wishes_.评论开始页; page <= wishes_.评论结束页 && work_.going(); ++page) {
      const std::optional<std::vector<Review>> reviews = rules_.page(item_, page);
      if (!reviews) work_.outcome.try_again = true;
      unanswered = reviews ? 0 : unanswered + 1;
      empty = reviews && reviews->empty() ? empty + 1 : 0;
      if (unanswered == 2 || empty == rules_.empty_pages_to_end) break;
      if (reviews && !reviews->empty()) save_page(page, *reviews);
      work_.wait(rules_.pause);
    }
    if (rows_.empty()) return;
    const Text later = rules_.later_columns ? "\t追评时间\t追评内容" : "";
    const Text head = "对应编号\t评论时间\t买家\tsku名称\t评论内容" + later + "\r\n";
    work_.write(item_.place(folder_, "评论表格" + item_.id + ".xls"), head + rows_);
  }

 private:
  void save_page(int page, const std::vector<Review>& reviews) {
    std::vector<ReviewFile> files;
    for (int index = 1; const Review& review : reviews) {
      const Text number = std::to_string(page) + "_" + std::to_string(index++);
      if (is_wanted(review)) record(review, number);
      add_files(files, review, number);
    }
    if (!text_.empty()) {
      if (text_file_.empty()) text_file_ = item_.place(folder_, "评论内容.txt");
      work_.write(text_file_, text_);
    }
    save_files(files);
  }

  bool is_wanted(const Review& review) const {
    const bool long_enough = !wishes_.过滤评论长度 || std::ssize(review.content) >= wishes_.评论长度;
    return !review.content.empty() && long_enough &&
           !contains_excluded_word(review.content, work_.settings.store.exclude_words);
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

    if (!texts_.insert(review.content).second && wishes_.过滤重复评论) return;
    text_ += time + (wishes_.对应编号 ? in_brackets(number) : "");
    if (wishes_.是否显示SKU) text_ += in_brackets(sku);
    if (wishes_.是否显示买家) text_ += in_brackets(buyer);
    text_ += replace(replace(review.content, "\r\n", "\n"), "\n", "\r\n") + "\r\n";
    if (!review.later.empty()) text_ += review.later_label + " " + review.later + "\r\n";
    text_ += "\r\n";
  }

  void add_files(std::vector<ReviewFile>& files, const Review& review, const Text& number) {
    const Text front =
        (wishes_.对应编号 ? in_brackets(number) : "") + title_to_file_name(review.sku) + "_" + number + "_";
    int index = 1;
    const auto add = [&](const Text& url, bool video) {
      const Text address = complete_address(work_.page_address, url);
      if (!address.empty() && addresses_.insert(http_form(address)).second)
        files.push_back({address, front + std::to_string(index), video});
      ++index;
    };
    for (const Text& url : review.pictures) add(url, false);
    if (!work_.settings.options.videos) return;
    for (const Text& url : review.videos) add(url, true);
  }

  // The clock's digits keep the files of several runs apart.
  Path place(const ReviewFile& file) {
    const Text clock = std::to_string(current_time_millis());
    const Text ending = file.video ? ".mp4" : picture_extension_from_url(file.address);
    return item_.place(folder_, file.name + clock.substr(clock.size() - 5) + ending);
  }

  void save_files(const std::vector<ReviewFile>& files) {
    const auto fetch = [&](std::size_t i) {
      return files[i].video ? Answer{} : fetch_file(work_.run, files[i].address);
    };
    work_ahead(files.size(), at_once, fetch, [&](std::size_t i, const Answer& answer) {
      if (!work_.going()) return false;
      if (files[i].video) {
        item_.counter("正在下载评论视频中……");
        item_.save(files[i].address, place(files[i]));
      } else if (!answer.ok()) {
        work_.missed(answer);
      } else if (answer.body.size() > rules_.least_picture && work_.write(place(files[i]), answer.body)) {
        work_.count_new_file();
      }
      work_.advance(1);
      return true;
    });
  }

  Item& item_;
  Work& work_;
  const ReviewRules& rules_;
  const CommentSettings& wishes_;
  const Path folder_;
  Path text_file_;
  Text text_, rows_;
  std::unordered_set<Text> texts_, addresses_;
};

}  // namespace

void save_reviews(Item& item) {
  Work& work = item.work();
  if (!work.site.reviews.page) return;
  work.begin_step("正在下载评论图……");
  if (work.settings.options.review_pictures && work.going()) ReviewStep(item).run();
}
