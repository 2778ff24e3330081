// A seller runs the same link again and again, and works on its files in between: nothing may ever be lost.
#include <algorithm>

#include "tests/support/whole_item.h"
#include "toolkit/links.h"
#include "visit/folder_book.h"

namespace {

namespace fs = std::filesystem;
using Files = std::map<std::string, Bytes>;  // by path

struct Played {
  const char* shop;
  bool folder_for_each_kind;
};
void PrintTo(const Played& played, std::ostream* out) {
  *out << played.shop;
}

bool is_picture(const std::string& file) {
  return names_picture(to_text(Path(file))) && !file.ends_with(".tbi");
}

// A text without its times, as if no file of the seller's had been in the way.
Bytes told(const Bytes& bytes, const Files& sellers) {
  if (bytes.find('\0') != Bytes::npos) return bytes;  // a picture
  Text text = text_from_file(bytes);
  for (const auto& [file, bytes] : sellers) {
    const Text name = to_text(Path(file).stem());
    text = replace(text, name + "_2", name);
  }
  return std::regex_replace(text, std::regex(R"(\d+-\d+-\d+ \d+:\d+:\d+)"), "TIME");
}

// Where a file lies that found the seller's in its place; a colour's own gallery has the name of its picture.
std::string beside(std::string file, const Files& sellers) {
  for (const auto& [his, bytes] : sellers) {
    const std::string name = Path(his).replace_extension().native();
    if (file == his || file.starts_with(name + "/")) return file.insert(name.size(), "_2");
  }
  return file;
}

class LaterRuns : public testing::TestWithParam<Played>, public ItemWorld {
 protected:
  LaterRuns() {
    wishes.options.folder_for_each_kind = GetParam().folder_for_each_kind;
    wishes.watermark.text_left = "Kolvane";
    wishes.watermark.text_middle = WatermarkSettings::Middle::line_number;
    begin_ = std::time(nullptr);
  }

  const Path& save_folder() const { return wishes.options.save_folder; }

  void put_marks(bool on) { wishes.watermark.text = {.on = on, .main = on, .sku = on, .description = on}; }

  // What the shop was asked comes back in `asked`.
  Outcome run(const std::vector<Text>& busy = {}) {
    TestShop shop(GetParam().shop);
    http = make_http();
    for (const Text& address : busy) shop.answer(address, {.status = 503});
    asked.clear();
    const Path list = shops() / GetParam().shop / "expected.txt";
    const Job job = job_for(lines(read_file(list).value())[0], false);
    const Outcome outcome = ItemWorld::run(job.worker, job.link);
    tables.emplace();  // the batch ends
    for (const SeenRequest& request : shop.requests())
      asked.push_back(request.host + before(request.path, "?"));
    return outcome;
  }

  Files saved() const {
    std::set<std::string> times;
    for (std::time_t time = begin_; time <= std::time(nullptr); ++time) times.insert(date_digits(time));
    Files found;
    for (const std::string& file : files())
      found[without_times(file, times)] = read_file(save_folder() / file).value();
    return found;
  }

  void start_anew() {
    fs::remove_all(save_folder());
    fs::remove_all(folder / "items");
    fs::remove(folder / "folders.txt");
    book.emplace(folder / "folders.txt");
  }

  std::vector<Text> asked;

 private:
  std::time_t begin_;
};

TEST_P(LaterRuns, TakeNothingAwayAndEndLikeAFirstOne) {
  put_marks(true);
  EXPECT_TRUE(run().finished());
  const Files fresh = saved();
  std::vector<Text> all = asked;
  const auto without_page = [&] { return std::vector(all.begin() + 1, all.end()); };
  run(without_page());
  all.insert(all.end(), asked.begin(), asked.end());  // with what stands in for others
  start_anew();

  // One picture is busy, and the program is killed after some more.
  put_marks(false);
  on_counter = [](const Text& text) {
    if (text == "新下载：3个文件") throw "killed";
  };
  EXPECT_ANY_THROW(run({*std::ranges::find_if(all, names_picture)}));
  on_counter = [](const Text&) {};
  tables.emplace();

  // The seller renames one picture, works on the next one, and adds his own where another will belong.
  std::vector<std::string> pictures;
  for (const auto& [file, bytes] : saved())
    if (is_picture(file)) pictures.push_back(file);
  ASSERT_GE(pictures.size(), 3u);
  const Files before = saved();
  const auto own = std::find_if(fresh.rbegin(), fresh.rend(), [&](const auto& file) {
    return is_picture(file.first) && file.first.find("TIME") == Bytes::npos && !before.contains(file.first);
  });
  ASSERT_NE(own, fresh.rend());
  const std::string renamed = (Path(pictures[0]).parent_path() / "mine.jpg").native();
  fs::rename(save_folder() / pictures[0], save_folder() / renamed);
  write_file(save_folder() / pictures[1], before.at(pictures[1]) + "edited");
  write_file(save_folder() / own->first, "his own photo");
  Files sellers{{renamed, before.at(pictures[0])},
                {pictures[1], before.at(pictures[1]) + "edited"},
                {own->first, Bytes("his own photo")}};

  // Now he wants marks, and the shop shows nothing but the page.
  put_marks(true);
  const Files had = saved();
  EXPECT_FALSE(run(without_page()).finished());
  std::multiset<Bytes> still_there;
  for (const auto& [file, bytes] : saved()) still_there.insert(bytes);
  for (const auto& [file, bytes] : had) EXPECT_TRUE(!is_picture(file) || still_there.contains(bytes)) << file;

  EXPECT_TRUE(run().finished());
  Files found = saved();

  // Once all is there, neither a busy shop nor a good run changes anything.
  for (const bool busy : {true, false}) {
    ++batch.items_done;  // a mark may show it
    EXPECT_EQ(run(busy ? without_page() : std::vector<Text>{}).new_files, 0);
    EXPECT_EQ(std::ranges::count_if(asked, names_picture), 0);
    for (const auto& [file, bytes] : saved()) EXPECT_TRUE(told(bytes, {}) == told(found[file], {})) << file;
    EXPECT_EQ(saved().size(), found.size());
  }

  for (const auto& [file, bytes] : sellers) {
    EXPECT_EQ(found[file], bytes) << file;
    found.erase(file);
  }
  for (const auto& [file, bytes] : fresh) {
    const std::string place = beside(file, sellers);
    ASSERT_TRUE(found.contains(place)) << file;
    EXPECT_TRUE(told(found[place], sellers) == told(bytes, sellers)) << file;
    found.erase(place);
  }
  for (const auto& [file, bytes] : found) ADD_FAILURE() << "left over: " << file;
}

INSTANTIATE_TEST_SUITE_P(Unlike, LaterRuns,
                         testing::Values(Played{"taobao", true}, Played{"tmall", true}, Played{"1688", true},
                                         Played{"aliexpress", true}, Played{"daling", true},
                                         Played{"jd", true}, Played{"youpin", false}),
                         [](const auto& info) { return info.param.shop; });

}  // namespace
