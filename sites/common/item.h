#pragma once
// The running item: what a shop's hooks read, set and call.
#include "sites/common/run.h"
#include "toolkit/encoding.h"
#include "toolkit/json.h"
#include "toolkit/names.h"
#include "toolkit/text.h"

struct Site;
struct Work;
using Kind = PictureKind;

// An address may come as "//x", "http:", "https:" or relative: the engine completes it.
struct RemotePicture {
  // Of a colour; of other pictures what stands in front of the number; of mobile ones the text above them.
  Text url, name{};
  Text record_url{};  // when the records show another address
};

struct RemoteFile {
  Text url{};
  Path place{};
};

struct Video {
  Text url, name{};  // name: without ".mp4"; "" = the step's own
};

struct SavedPicture {
  Kind kind = Kind::main;
  int number = 0;                    // in its file's name; of a colour: its place in the page's list
  Text url{}, record_url{}, name{};  // record_url: the address that records show
  Path file{};                       // empty: it did not come, or was dropped for its size
  int width = 0, height = 0;         // of the file; 0: not measured
  bool repeated = false;             // `file` is the equal picture that was kept before
};

class Item {
 public:
  explicit Item(Work&);

  Text link;          // with the scheme that it has
  Text page;          // GBK text; the engine never changes it
  Text page_address;  // where redirects led; relative addresses are completed against it
  // Cut by the shop as they stand in the page; the engine makes names of them. After read_page the title is
  // one that files may have, and record_title the one that was cut, unless the shop set another.
  Text title, record_title, id, article_number, item_code, shop_name, price;
  std::vector<Text> more_columns;  // behind the seven of the batch's table
  Text mobile_end;                 // what the mobile description says below its last picture
  Text& value(View name);          // the shop's own values between hooks
  void part_is_gone();             // one that the page names: reported, but the link may go
  void give_up();                  // the link leads to no item: nothing more is done, and it stays in the box

  // A page as text: again while the marker is missing, `tries` times at most. Addresses as in RemotePicture.
  // "" for an error page.
  Text get(const Request&, View marker = {}, int tries = 1, std::chrono::milliseconds pause = {});
  Text get(View url, View marker = {}, int tries = 1) { return get({.url = Text(url)}, marker, tries); }
  // The same for one that the item must have: reported when it is gone.
  Text part(View url, View marker = {}, int tries = 1);
  Answer send(Request);
  BrowserPage browser(const PageRequest&);
  // Of an interface or picture server: the link's, unless a known one is named. The user's section 网址设置
  // may hold another one, as "SHOP.ROLE".
  Text host(View role, View known = {}) const;
  // A key or signature that a service wants, from the same section.
  Text setting(View role, View known) const;

  const Settings& settings() const;  // as they stood when the step began
  bool stop_asked() const;
  void wait(std::chrono::milliseconds) const;  // a stop request ends it
  void status(View text);                      // with "（3/12）" in front
  void counter(View text);                     // the small line below

  const Path& folder() const;
  Path folder(Kind) const;          // of one kind, made when it is missing
  const Text& name_suffix() const;  // the folder's name where the user wants it behind picture numbers
  // Where a file may lie in a folder of this item: a valid name that no other picture and no other item has.
  Path place(const Path& folder, View name);
  bool save(View url, const Path& file);  // as it comes, uncounted; a failure leaves no file and is reported
  std::size_t save(std::vector<RemoteFile>);  // the same, up to four at a time; how many are there
  bool write(const Path& file, View bytes);   // made by the shop itself; a failure is reported
  // With everything that the shop's rules and the user's settings ask for, up to four at a time. What became
  // of each, in the order of the list; addresses that were passed over are missing.
  std::vector<SavedPicture> save_pictures(Kind, const std::vector<RemotePicture>&);
  // Rows for a table that all items of the batch share; "\r\n" parts them.
  void add_rows(View table, View head, View rows);
  const std::vector<SavedPicture>& saved() const;
  int new_files() const;
  const Text& local_description() const;  // as saved, for data packages
  const Text& remote_description() const;

  Work& work() { return work_; }  // the engine's own; hooks don't need it

 private:
  Work& work_;
};
