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
  Text record_url{};  // Records show this address; "": they show `url`.
  Text otherwise{};   // This address is asked when `url` doesn't bring the picture.
  Text page{};        // Where a colour has pictures of its own, Site::colour_gallery finds them by this.
};

struct RemoteFile {
  Text url{};
  Path folder{};
  Text name{};
};

struct Video {
  // `name` is that of the file without ".mp4"; "": the file is called like the item, with a letter behind it.
  Text url, name{};
};

struct SavedPicture {
  Kind kind = Kind::main;
  int number = 0;  // The number in the file's name. Colours are counted as the page lists them, from 1.
  Text url{}, record_url{}, name{};  // Records show the address `record_url`.
  Path file{};                       // Empty: the picture did not come, or was dropped for its size.
  int width = 0, height = 0;         // The size of the file; 0: nobody has measured it.
  bool repeated = false;             // `file` is an equal picture that was kept before.
  Text page{};                       // It means the same as in RemotePicture.
  bool in_gallery = false;           // The picture comes from the colour's own page.
};

class Item : public Visit {
 public:
  Text page;  // The engine never changes the page.
  // The shop cuts these texts out of the page as they stand there. After read_page the engine makes `title`
  // one that files may have, and keeps what was cut as `record_title`, unless the shop has set that.
  Text title, record_title, id, article_number, item_code, shop_name, price;
  std::vector<Text> more_columns;  // They follow the seven that each item's row in 下图记录.xls has.
  Text mobile_end;                 // The mobile description says this below its last picture.
  Text record_note;                // It stands below the link in 下图记录.txt.
  Text& value(View name);          // A text that the shop's hooks keep under this name.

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
  // Whether an address that gave ask() nothing may answer when it is asked later.
  bool may_answer_later(const Text& url) const;
  void remark(View);                     // The item's last status says this when the item lacks something.
  void lacks_for_now(View remark = {});  // The site shows something only later, so the link stays.

  const Path& folder() const;
  Path folder(Kind) const;          // Makes the folder for one kind of pictures when it is missing.
  const Text& name_suffix() const;  // The folder's name, if the user wants it behind the pictures' numbers.
  // A file gets the wanted name, or "_2" behind it where the user, another item or another file of this item
  // has that name. What an earlier run brought is not fetched again.
  // `write` and `copy` return where the file lies, or "" when it could not be written. `save` leaves the
  // bytes as they come, fetches up to four files at a time, and returns how many are there now. The user is
  // told what fails.
  Path write(const Path& folder, View name, View text);
  Path copy(const Path& folder, View name, const Bytes& file);
  bool save(const RemoteFile&);
  std::size_t save(std::vector<RemoteFile>);
  // Saves pictures with everything that the shop's rules and the user's settings ask for, up to four at a
  // time. Tells what became of each, in the order of the list. Addresses that were passed over are left out.
  std::vector<SavedPicture> save_pictures(Kind, const std::vector<RemotePicture>&);
  // Adds rows to a table that all items of the batch share; "\r\n" parts them.
  void add_rows(View table, View head, View rows);
  const std::vector<SavedPicture>& saved() const;
  int new_files() const { return outcome.new_files; }
  const Text& local_description() const;  // It names its pictures by whole paths, as data packages need it.
  const Text& remote_description() const;

 protected:
  Item(const Site&, const ItemRun&);

 private:
  Work& work();  // Only the engine knows what this is.
  const Work& work() const;
  using Visit::read;  // Hooks call ask(), which also tells the user what didn't come.
  Reading read_as_named(Request, const Marks&, const Gate&);
};
