#pragma once
// The album engine. An album site is a constant, an AlbumSite, whose hooks see and call what stands here.
#include <atomic>

#include "toolkit/clock.h"
#include "visit/alibaba.h"
#include "visit/batch_tables.h"
#include "visit/disk_check.h"
#include "visit/own_files.h"
#include "visit/visit.h"

// A row of the window's list.
struct Album {
  // `url` is the address of the album's page, or its id where the site has no such page.
  Text title{}, count{}, url{};
  Text cover{};  // The address of the picture that the album's row shows.
  Text owner{};
  // Columns that few windows have, and what else the site's list tells.
  std::map<Text, Text, std::less<>> more{};
  int row = -1;  // The album's row in the window; -1: it has none yet.
};

Text name_of(const Album&);  // The album's title as a file may be called, else its id.

// A picture or video of an album. A picture without an address isn't saved, but takes a number all the same.
struct Shot {
  Text url{};  // Later runs know the file by this address.
  // Where the option `originals` lets the user choose the size: later runs know the original by this address.
  // `url` is then that of the copy, whose place the original takes.
  Text original{};
  std::vector<Text> from{};  // Addresses that are tried in turn until the file comes; {}: only `url` is.
  Text name{};               // The file's name without its ending; "": its number.
  bool numbered = false;     // The number stands in front of the name: "3_name".
  Text ending{};             // The ending of the file's name; "": as in the address.
  std::vector<Text> headers{};
  bool video = false;          // A video takes no number and no watermark.
  bool replaces = false;       // The file replaces an earlier one of the same name.
  std::optional<Album> row{};  // The picture's own row, in windows that list pictures in place of albums.
};

// What became of a picture or video.
struct SavedShot {
  const Shot& shot;
  int number;
  Path file;
  enum class End { saved, missing, kept } end;  // `kept`: the file was there already.
};

// What stood in the window when the user pressed the button. Each option has the name that the form gives it.
struct AlbumOrder {
  std::map<Text, Text, std::less<>> options{};  // A ticked box has the value "1".
  std::vector<Album> albums{};                  // The ticked rows, from the top.
  int rows = 0;
};

// The window as a worker sees it. Every call may come from any thread.
class AlbumHost : public VisitHost {
 public:
  virtual void overall(int position) = 0;  // The bar for all albums, from 0 to 100.
  virtual void pages(int) {}               // The bar for one album's pages, in windows that have it.
  virtual void add_row(const Album&, const Bytes& cover) = 0;
  virtual void change_row(int row, const Text& column, const Text&) = 0;
  virtual void clear_rows() = 0;
  virtual void change_option(const Text& option, const Text&) = 0;
  virtual void log(const Text& line) = 0;
  virtual void message(const Text&) = 0;               // A box with OK. The worker doesn't wait for it.
  virtual void show_browser(const Text& address) = 0;  // In the built-in browser.
  virtual void open_page(const Text& address) = 0;     // In the user's own browser.
};

struct AlbumJob {
  const AlbumOrder& order;
  AlbumHost& host;
  Http& http;
  Pages& pages;
  FolderBook& folders;
  std::stop_token stop;
};

struct AlbumSite;

class AlbumRun : public Visit {
 public:
  AlbumRun(const AlbumSite&, const AlbumJob&);

  const Text& text(View option) const;
  int number(View option) const;
  bool ticked(View option) const { return text(option) == "1"; }
  void change(View option, View text);          // The window shows the new text, too.
  Text typed_address(View scheme = "http://");  // The address in the box, without blanks and with a scheme.
  // The lines of the address box that hold one of the marks. The box loses its repeated lines, and shows each
  // of these addresses with a scheme.
  std::vector<Album> typed_albums(std::initializer_list<View> marks);
  struct PageRange {
    int first, last;
  };
  PageRange page_range();     // The options `first_page` and `last_page`, the smaller number first.
  void refuse(View message);  // Tells the user what is missing, and ends the run.
  Text& value(View name);     // A text that the site's hooks keep under this name during the run.
  bool is_new(View address);  // Whether this run meets the address for the first time.

  // The one way to ask for a page. Returns its text when that holds one of the marks, else "". The user then
  // reads that the album or the list is incomplete, unless the page is gone and nothing says that it must be
  // there.
  Text ask(const Request&, const Marks&, Lacking = Lacking::holds);
  Text ask(const Request&, const AnswerTest&, Lacking = Lacking::holds);
  template <std::convertible_to<Address> Url>
  Text ask(const Url& url, const Marks& marks, Lacking lacking = Lacking::holds) {
    return ask(Request{.url = url}, marks, lacking);
  }
  // For pages as browsers show them: what the site refuses to the client comes through the built-in browser.
  Text ask_page(const Address& address, const Marks& marks, Lacking lacking = Lacking::holds) {
    return ask(Request{.url = address, .is_page = true}, marks, lacking);
  }
  std::vector<Text> ask_each(const std::vector<Address>& urls, const Marks&);  // Up to four pages at a time.
  Text ask_browser(const Text& address, const Marks&);  // For pages that scripts build.
  // Whether to ask for the page with this number, from 1. An album ends when its pages have listed as many
  // pictures as it counts, or when a page brings nothing new. Three failures in a row end it, too.
  bool has_page(int number);
  bool has_page_of(int number, int last);  // For sites that tell the number of the last page.

  void clear_rows();
  void add_rows(std::vector<Album>);              // Also fetches the covers. Each address gets one row.
  void add_row(Album&, const Bytes& cover = {});  // An album that has a row gets no second one.
  void change_row(const Album&, View column, View text);
  void log(View line);
  void log_time(View what);            // "----------- 2024-3-5 7:4:9 开始下图-----------"
  void pages_done(int done, int all);  // Moves the bar for all albums while one is being downloaded.
  void open_page(View address);        // In the user's own browser.
  void show_browser(View address);     // In the built-in browser, whose logins hold for the requests, too.
  int rows() const { return rows_; }

  void page_done(int number, int all);  // Moves the bar for the pages of the album.

  // Opens the album's folder, below the save folder. The last of `levels` is its name, those in front are the
  // folders around it, and empty ones of them are left out. No other album gets the same folder, and later
  // runs use it again, whatever name it would get then.
  void open(const Album&, const std::vector<Text>& levels);
  void open_in(const Path& parent, const Album&, View name);
  const Path& folder() const { return folder_; }
  const Text& dated_name(View name);  // "20240305_070409_name", with the time of the first call.
  Text dated_folder(View name) { return settings().store.batch.no_dated_folder ? Text{} : dated_name(name); }
  // Saves up to four files at a time, and numbers them in their order. Returns how many did not come. Where
  // addresses have a signature that may run out, `renewed` lists the same files once more, with new ones.
  int save(const std::vector<Shot>&, const std::function<std::vector<Shot>()>& renewed = {});
  Path file_of(View address) const;  // Where the file from this address lies; "": the album has none.
  // Saves the album's one text in its folder, in place of what earlier runs wrote there for the same album,
  // also under the name that the album had then.
  void write_text(const Album&, View name, View text);
  bool read_to_its_end() const { return flaw_.empty() && all_gone_ == false && !stop_asked(); }
  void lacks_something(View why);             // The album or list is incomplete, though no file has failed.
  void remark(View text) { remark_ = text; }  // A text for the end of the last status line.
  int album_number() const { return album_number_; }  // The album's number in this run, from 1.
  // Adds a row to a table below the save folder. The rows of earlier runs stay in it.
  void add_to_table(const Path& file, View head, View row);

  Outcome list();
  Outcome download();

 private:
  static constexpr View incomplete = "不完整";
  struct File;
  struct Fetched;
  Text text_of(Reading, Lacking);
  Text link_of(const Album&) const;
  void begin(const Album&);
  void look_for_lost_files();
  void leave_folder();
  void end(const Album&);
  void remove_line(const Album&);
  File file_for(const Shot&);
  void read_numbers();
  Path free_name(const File&) const;
  Fetched fetch_first(const File&);
  Fetched fetch(const File&);
  void take(File&, const Fetched&);
  bool store(File&, const Fetched&);
  void show_pictures();
  Text remarks() const;

  const AlbumSite& site_;
  const AlbumJob& job_;
  std::map<Text, Text, std::less<>> options_, values_;
  std::set<Text> seen_;
  const Text day_ = time_stamp("%Y-%m-%d");
  Text dated_name_;
  BatchTables tables_;
  int rows_, album_number_ = 0, albums_ = 0;
  struct ByReading {  // GBK has the usual characters in the order of their readings.
    bool operator()(const Text& a, const Text& b) const { return gbk_bytes(a) < gbk_bytes(b); }
  };
  // The names of unfinished albums, by what is wrong with them.
  std::map<Text, std::vector<Text>, ByReading> unfinished_;
  bool found_any_ = false;
  std::atomic<int> left_undone_ = 0;  // Pictures that got no watermark: they are too large, or damaged.
  Text remark_;

  // All that follows belongs to the album that is being downloaded.
  Path folder_;
  OwnFiles own_{outcome, OwnFiles::Names::kept};
  std::set<Bytes> numbers_;  // The numbers that are names of files in the folder.
  std::size_t digits_ = 0;   // How many digits these numbers have.
  int count_ = 0;            // How many pictures the site says there are; 0: it doesn't.
  int number_ = 0;           // The latest picture's number.
  int listed_ = 0;           // How many pictures its pages have listed so far.
  int pictures_ = 0, videos_ = 0, missing_ = 0;
  int done_before_ = 0;  // How many pictures were done when the latest folder was opened.
  Text flaw_;            // What keeps the album from being whole; "": nothing.
  bool undone_before_ = false;
  std::optional<bool> all_gone_;  // Whether every page that was asked for is gone.
  bool demanded_ = false;         // The pages that are asked for must be there: the site has counted them.
  int largest_page_ = 0;          // How many pictures the largest page has listed.
  int failures_ = 0;              // How many of the latest pages have failed in a row.
  std::set<Text> addresses_;
  std::map<Text, Path> files_;  // The files that this run has found or saved, by their addresses.
  std::optional<DiskCheck> disk_;
  bool brought_new_ = true;  // Whether the latest page held anything new.
};

// The texts that the user reads during a run.
struct AlbumWords {
  Text nothing_to_do = "还未选择要下载的图册呢？";
  Text running = "正在下载", done = "下载完成", stopped = "已停止";  // What a row shows as its state.
  Text all_done = "已下载完成！", all_stopped = "已停止下载！";
  Text list_lacks = "有网页打不开，相册列表不完整！";
  Text gone = "已不存在";  // "": albums are tried by number, and a number without an album is no fault.
};

// One album site. Its hooks run on a thread of their own.
struct AlbumSite {
  const char* key = "";                               // The site's name in the user's section 网址设置.
  void (*list)(AlbumRun&) = nullptr;                  // Fills the window's list.
  void (*visit)(AlbumRun&) = nullptr;                 // Shows the site in the browser.
  std::vector<Album> (*albums)(AlbumRun&) = nullptr;  // Which albums to download; null: the ticked rows.
  bool bottom_row_first = false;
  void (*fetch)(AlbumRun&, Album&) = nullptr;                // Downloads one album.
  void (*end)(AlbumRun&) = nullptr;                          // Called after the last album.
  void (*before_picture)(AlbumRun&, const Shot&) = nullptr;  // Several threads call it at the same time.
  Text (*log_line)(const SavedShot&) = nullptr;              // A line for the window's log; "": none.
  bool keeps_files = false;                                  // A file that is there is not fetched again.
  bool new_folder_each_day = false;  // For searches, which find other pictures each day.
  bool numbers_run_on = false;       // The pictures are numbered from album to album.
  Gate gate = alibaba_gate();        // The login or check that may stand in front of a page.
  // What stands in front of an album's number in its addresses, such as "/albums/". All addresses with the
  // same number lead to the same album.
  std::vector<Text> album_marks{};
  AlbumWords words{};
};

enum class AlbumWork { list, visit, download };
Outcome run_album_work(const AlbumSite&, AlbumWork, const AlbumJob&);

// The values that a JSON object has under these keys, in the order of the keys, without empty ones.
std::vector<Text> addresses_in(View entry, std::initializer_list<View> keys);
// For picture servers that serve only their own site's visitors.
std::vector<Text> picture_headers(View referer);
