#pragma once
// The running item: what a shop's hooks read, set and call.
#include "sites/common/run.h"

struct Site;
struct Work;
using Kind = PictureKind;

// An address may come as "//x", "http:", "https:" or relative: the engine completes it.
struct RemotePicture {
  // `name` is the colour's. Of other pictures it stands in front of the number in the file's name, and of
  // mobile ones it is the text above the picture.
  Text url, name{};
  Text record_url{};  // the address that records show, where that is another one
  Text otherwise{};   // is fetched when `url` is gone
  Text page{};        // of a colour: where its own pictures stand, for Site::colour_gallery
};

struct RemoteFile {
  Text url{};
  Path folder{};
  Text name{};
};

struct Video {
  Text url, name{};  // name: without ".mp4"; "": the title and a letter
};

struct SavedPicture {
  Kind kind = Kind::main;
  int number = 0;                    // in its file's name; of a colour: in the page's list, from 1
  Text url{}, record_url{}, name{};  // record_url: the address that records show
  Path file{};                       // empty: it did not come, or was dropped for its size
  int width = 0, height = 0;         // of the file; 0: not measured
  bool repeated = false;             // `file` is the equal picture that was kept before
  Text page{};                       // as in RemotePicture
  bool in_gallery = false;           // from the colour's own page
};

class Item : public Visit {
 public:
  Text page;  // the engine never changes it
  // The shop cuts these texts out of the page as they stand there. After read_page the engine makes `title`
  // one that files may have, and keeps what was cut as `record_title`, unless the shop has set that.
  Text title, record_title, id, article_number, item_code, shop_name, price;
  std::vector<Text> more_columns;  // of the item's row in 下图记录.xls, behind the seven that all shops have
  Text mobile_end;                 // what the mobile description says below its last picture
  Text record_note;                // below the link in 下图记录.txt
  Text& value(View name);          // the shop's own values between hooks

  // Asks another address than the page's for a text. "" unless it holds one of the marks: then the item lacks
  // something, and `Lacking` tells whether its link stays. An answer is kept, so that several hooks may ask
  // for it. Relative addresses in a description are completed against the first address that its hook asks.
  // An address that stands in a page could lead anywhere. So the user's login goes along, and a gate is
  // shown, only where the address begins with host(), and for the servers in Site::login_hosts.
  const Text& ask(const Request&, const Marks&, Lacking = Lacking::holds, const Gate& = {});
  template <std::convertible_to<Address> Url>
  const Text& ask(const Url& url, const Marks& marks, Lacking lacking = Lacking::holds) {
    return ask(Request{.url = url}, marks, lacking);
  }
  bool may_answer_later(const Text& url) const;  // of an address that gave ask() nothing
  void remark(View);                             // the item's last status, when it lacks something
  void lacks_for_now(View remark = {});          // the site shows something only later: the link stays

  const Path& folder() const;
  Path folder(Kind) const;          // of one kind, made when it is missing
  const Text& name_suffix() const;  // the folder's name where the user wants it behind picture numbers
  // A file gets the wanted name, or "_2" behind it where the user, another item or another file of this item
  // has that name. What an earlier run brought is not fetched again.
  Path write(const Path& folder, View name, View text);  // where it lies; "": it could not be written
  bool save(const RemoteFile&);                          // as it comes; the user is told when it fails
  std::size_t save(std::vector<RemoteFile>);             // up to four at a time; how many are there now
  // Saves pictures with everything that the shop's rules and the user's settings ask for, up to four at a
  // time. Tells what became of each, in the order of the list. Addresses that were passed over are left out.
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
