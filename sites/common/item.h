#pragma once
// The running item: what a shop's hooks read, set and call.
#include "sites/common/run.h"

struct Site;
struct Work;
using Kind = PictureKind;

// An address may come as "//x", "http:", "https:" or relative: the engine completes it.
struct RemotePicture {
  // Of a colour; of other pictures what stands in front of the number; of mobile ones the text above them.
  Text url, name{};
  Text record_url{};  // when the records show another address
  Text otherwise{};   // fetched when that one is gone
  Text page{};        // of a colour: where its own gallery stands, for Site::colour_gallery
};

struct RemoteFile {
  Text url{};
  Path folder{};
  Text name{};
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
  Text page{};                       // as in RemotePicture
  bool in_gallery = false;           // from the colour's own page
};

class Item : public Visit {
 public:
  Text page;  // GBK text; the engine never changes it
  // Cut by the shop as they stand in the page; the engine makes names of them. After read_page the title is
  // one that files may have, and record_title the one that was cut, unless the shop set another.
  Text title, record_title, id, article_number, item_code, shop_name, price;
  std::vector<Text> more_columns;  // behind the seven of the batch's table
  Text mobile_end;                 // what the mobile description says below its last picture
  Text record_note;                // below the link in 下图记录.txt
  Text& value(View name);          // the shop's own values between hooks

  // A text from another address than the page's. "" unless it holds one of the marks: what that means for the
  // link is decided here. It is kept, so that several hooks may ask for it. What a description names is
  // completed against the first address that its hook asks.
  // An address that stands in a page could lead anywhere. So the user's login goes along, and a gate is
  // shown, only where the address begins with host(), and for the servers in Site::login_hosts.
  const Text& ask(const Request&, const Marks&, Lacking = Lacking::holds, const Gate& = {});
  template <std::convertible_to<Address> Url>
  const Text& ask(const Url& url, const Marks& marks, Lacking lacking = Lacking::holds) {
    return ask(Request{.url = url}, marks, lacking);
  }
  bool may_answer_later(const Text& url) const;  // where ask() got nothing
  void remark(View);                             // the item's last status, when it lacks something
  void lacks_for_now(View remark = {});          // the site shows something only later: the link stays

  const Path& folder() const;
  Path folder(Kind) const;          // of one kind, made when it is missing
  const Text& name_suffix() const;  // the folder's name where the user wants it behind picture numbers
  // Files go under the name that they should have, or with "_2" behind it where that is taken: by the user,
  // by another item or by another file of this one. What an earlier run brought is not fetched again.
  Path write(const Path& folder, View name, View text);  // where it lies; "": it could not be written
  bool save(const RemoteFile&);  // as it comes, uncounted; a failure leaves no file and is reported
  std::size_t save(std::vector<RemoteFile>);  // the same, up to four at a time; how many are there
  // With everything that the shop's rules and the user's settings ask for, up to four at a time. What became
  // of each, in the order of the list; addresses that were passed over are missing.
  std::vector<SavedPicture> save_pictures(Kind, const std::vector<RemotePicture>&);
  // Rows for a table that all items of the batch share; "\r\n" parts them.
  void add_rows(View table, View head, View rows);
  const std::vector<SavedPicture>& saved() const;
  int new_files() const { return outcome.new_files; }
  const Text& local_description() const;  // with whole paths, for data packages
  const Text& remote_description() const;

 protected:
  Item(const Site&, const ItemRun&);

 private:
  Work& work();  // the engine's own
  const Work& work() const;
  using Visit::read;  // ask() also tells what didn't come
  Reading read_as_named(Request, const Marks&, const Gate&);
};
