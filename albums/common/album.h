#pragma once
// The album engine: what one site does differently is a constant, and this is what its hooks see and call.
#include <atomic>

#include "toolkit/clock.h"
#include "visit/alibaba.h"
#include "visit/batch_tables.h"
#include "visit/disk_check.h"
#include "visit/visit.h"

// A row of the window's list.
struct Album {
  Text title{}, count{}, url{};  // url: its page, or its id where the site has no page for it
  Text cover{};                  // an address; the row shows the picture
  Text owner{};
  std::map<Text, Text, std::less<>> more{};  // columns that few windows have, and what else the listing found
  int row = -1;                              // in the window; -1: it has none yet
};

Text name_of(const Album&);  // its title as files may have it, else its id

// A picture or video of an album. One without an address is passed over, but takes its number all the same.
struct Shot {
  Text url{};                // later runs know it by this address
  std::vector<Text> from{};  // where it is asked for in turn, until it comes; {}: at its address
  Text name{};               // without ending; "": the running number
  bool numbered = false;     // "3_name"
  Text ending{};             // "": as its address has it
  std::vector<Text> headers{};
  bool video = false;          // takes no number and no watermark
  bool replaces = false;       // takes the place of an earlier one with its name
  std::optional<Album> row{};  // for windows that list the pictures themselves
};

// What became of one.
struct SavedShot {
  const Shot& shot;
  int number;
  Path file;
  enum class End { saved, missing, kept } end;  // kept: it was there already
};

// The window as it stood when the button was pressed, by the names that its form gives to the options.
struct AlbumOrder {
  std::map<Text, Text, std::less<>> options{};  // "1" for a box that is ticked
  std::vector<Album> albums{};                  // the ticked rows, from the top
  int rows = 0;
};

// The window as a worker sees it. Every call may come from any thread.
class AlbumHost : public VisitHost {
 public:
  virtual void overall(int position) = 0;  // of all albums, 0 to 100
  virtual void pages(int) {}               // the same of an album's pages, in windows that show them
  virtual void add_row(const Album&, const Bytes& cover) = 0;
  virtual void change_row(int row, const Text& column, const Text&) = 0;
  virtual void clear_rows() = 0;
  virtual void change_option(const Text& option, const Text&) = 0;
  virtual void log(const Text& line) = 0;
  virtual void message(const Text&) = 0;               // a box with OK; nobody waits for it
  virtual void show_browser(const Text& address) = 0;  // the built-in one
  virtual void open_page(const Text& address) = 0;     // in the user's own browser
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
  void change(View option, View text);          // in the window, too
  Text typed_address(View scheme = "http://");  // of the box, without blanks; the scheme if it lacks one
  // Those lines of the box that hold one of the marks. The box shows each once, and with a scheme.
  std::vector<Album> typed_albums(std::initializer_list<View> marks);
  struct PageRange {
    int first, last;
  };
  PageRange page_range();     // first_page and last_page, in whichever order they were typed
  void refuse(View message);  // tells what the input lacks; nothing more is done
  Text& value(View name);     // the site's own, for the whole run
  bool is_new(View address);  // the first time in this run

  // The one way to a page: its text holds one of the marks, or it is "", and the album or list is told as
  // incomplete. Only a page that is gone, and that nothing demands, leaves them whole.
  Text ask(const Request&, const Marks&, Lacking = Lacking::holds);
  Text ask(const Request&, const AnswerTest&, Lacking = Lacking::holds);
  template <std::convertible_to<Address> Url>
  Text ask(const Url& url, const Marks& marks, Lacking lacking = Lacking::holds) {
    return ask(Request{.url = url}, marks, lacking);
  }
  std::vector<Text> ask_each(const std::vector<Text>& urls, const Marks&);  // up to four at a time
  Text ask_browser(const Text& address, const Marks&);                      // for pages that scripts build
  // Whether to ask for this page, from 1: until as many pictures came as the album counts, or a page brings
  // nothing new. Three failures in a row end both.
  bool has_page(int number);
  bool has_page_of(int number, int last);  // where the site tells how many there are

  void clear_rows();
  void add_rows(std::vector<Album>);              // with their covers; each address once
  void add_row(Album&, const Bytes& cover = {});  // of one that is being downloaded, when it has none yet
  void change_row(const Album&, View column, View text);
  void log(View line);
  void log_time(View what);            // "----------- 2024-3-5 7:4:9 开始下图-----------"
  void pages_done(int done, int all);  // of the album at hand: moves the bar of all albums
  void open_page(View address);        // in the user's own browser
  void show_browser(View address);     // in the built-in one, whose logins hold for the requests
  int rows() const { return rows_; }

  void page_done(int number, int all);  // of the album at hand

  // The album's folder, below the save folder; "" leaves a level out. No other album gets the last one, and
  // the same album keeps its first one, whatever name it would get now.
  void open(const Album&, const std::vector<Text>& levels);
  void open_in(const Path& parent, const Album&, View name);
  const Path& folder() const { return folder_; }
  const Text& dated_name(View name);  // 20240305_070409_name, as the run began
  Text dated_folder(View name) { return settings().store.batch.no_dated_folder ? Text{} : dated_name(name); }
  int save(const std::vector<Shot>&);  // up to four at a time, numbered in their order; how many did not come
  Path file_of(View address) const;    // of a picture or video of this album; "": it has none
  // A text beside them, in place of what an earlier run of the same album wrote there.
  void write_text(const Album&, View name, View text);
  bool read_to_its_end() const { return flaw_.empty() && all_gone_ == false && !stop_asked(); }
  void lacks_something(View why);  // the album stays unfinished, for another reason than a missing file
  void remark(View text) { remark_ = text; }  // for the last status line
  int place() const { return place_; }        // of the album in this run, from 1
  // A table that holds a row for each album of the run, below the save folder.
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
  Answer fetch_first(const File&);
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
  int rows_, place_ = 0, albums_ = 0;
  std::map<Text, std::vector<Text>> unfinished_;  // names, by what is wrong with them
  bool found_any_ = false;
  std::atomic<int> left_undone_ = 0;  // pictures without the marks that were asked: too large, or damaged
  Text remark_;                       // the latest one

  // Of the album at hand:
  Path folder_;
  OwnFiles own_{outcome, OwnFiles::Names::kept};
  std::set<Bytes> numbers_;  // that are names of files there
  std::size_t digits_ = 0;   // of them
  int count_ = 0;            // as its site tells it; 0: unknown
  int number_ = 0;           // of the latest picture
  int listed_ = 0;           // pictures
  int pictures_ = 0, videos_ = 0, missing_ = 0;
  int done_before_ = 0;  // pictures, when its latest folder was opened
  Text flaw_;            // what keeps it from being whole
  bool undone_before_ = false;
  std::optional<bool> all_gone_;  // its pages, as far as the site was asked
  bool demanded_ = false;         // the pages that are asked for must be there
  int largest_page_ = 0;          // in pictures
  int failures_ = 0;              // of the latest pages, in a row
  std::set<Text> addresses_;
  std::map<Text, Path> files_;  // that lie there now, by their addresses
  std::optional<DiskCheck> disk_;
  bool brought_new_ = true;  // the latest page
};

// What the user reads on the way.
struct AlbumWords {
  Text nothing_to_do = "还未选择要下载的图册呢？";
  Text running = "正在下载", done = "下载完成", stopped = "已停止";  // the state of a row
  Text all_done = "已下载完成！", all_stopped = "已停止下载！";
  Text list_lacks = "有网页打不开，相册列表不完整！";
  Text gone = "已不存在";  // "": albums are tried by their numbers, and not each number has one
};

// The hooks run on a thread of their own.
struct AlbumSite {
  const char* key = "";                               // names the site in the section 网址设置
  void (*list)(AlbumRun&) = nullptr;                  // fills the list
  void (*visit)(AlbumRun&) = nullptr;                 // shows the site in the browser
  std::vector<Album> (*albums)(AlbumRun&) = nullptr;  // what to download; null: the ticked rows
  bool bottom_row_first = false;
  void (*fetch)(AlbumRun&, Album&) = nullptr;                // one of them
  void (*end)(AlbumRun&) = nullptr;                          // after the last one
  void (*before_picture)(AlbumRun&, const Shot&) = nullptr;  // called by several threads at once
  Text (*log_line)(const SavedShot&) = nullptr;              // for windows that keep a log; "": none
  bool keeps_files = false;                                  // a file that is there is not fetched again
  bool new_folder_each_day = false;                          // for what a search finds
  bool numbers_run_on = false;                               // from album to album
  Gate gate = alibaba_gate();                                // the user passes it in front of a page
  // What stands in front of an album's number, as "/albums/": all addresses with it lead to the same one.
  std::vector<Text> album_marks{};
  AlbumWords words{};
};

enum class AlbumWork { list, visit, download };
Outcome run_album_work(const AlbumSite&, AlbumWork, const AlbumJob&);

// The filled ones of these values, in this order.
std::vector<Text> addresses_in(View entry, std::initializer_list<View> keys);
// For picture servers that serve only their own site's visitors.
std::vector<Text> picture_headers(View referer);
