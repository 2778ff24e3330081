#pragma once
// The running item: what a shop's hooks read, set and call.
#include "sites/common/run.h"
#include "toolkit/encoding.h"
#include "toolkit/json.h"
#include "toolkit/names.h"
#include "toolkit/text.h"

struct Site;
using Kind = PictureKind;

// An address may come as "//x", "http:", "https:" or relative: the engine completes it.
struct RemotePicture {
  Text url, name{};   // name: of a colour; of other pictures what stands in front of the number
  Text record_url{};  // when the records show another address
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
  Item(const Site&, const ItemRun&);
  ~Item();

  Text link;  // with the scheme that it has
  Text page;  // GBK text; the engine never changes it
  // Cut by the shop as they stand in the page. Once read_page is through, the engine makes names of title,
  // id, article_number and item_code, and the title as it was cut stays in record_title, unless that is set.
  Text title, record_title, id, article_number, item_code, shop_name, price;
  Text& value(View name);  // the shop's own values between hooks
  void give_up();          // the link leads to no item: nothing more is done, and it stays in the box

  // A page as text: again while the marker is missing, `tries` times at most. Addresses as in RemotePicture.
  Text get(View url, View marker = {}, int tries = 1);
  Answer send(Request);
  BrowserPage browser(const PageRequest&);
  // Of an interface or picture server. The section 网址设置 may name another, as "SHOP.ROLE".
  Text host(View role = {}, View when_missing = {}) const;  // known one missing: the link's host
  Text setting(View role, View when_missing) const;         // a key or signature that a service wants

  const Settings& settings() const;  // as they stood when the step began
  bool stop_asked() const;
  void status(View text);   // with "（3/12）" in front
  void counter(View text);  // the small line below

  const Path& folder() const;
  Path folder(Kind) const;          // of one kind, made when it is missing
  const Text& name_suffix() const;  // "_" + the folder's name where the user wants it behind picture numbers
  // Where a file of this item may lie: a valid name that no other picture and no other item has.
  Path place(Kind, View name);
  bool save(View url, const Path& file);  // as it comes, uncounted; a failure leaves no file and is reported
  // Everything that the shop's rules and the user's settings ask for, up to four pictures at a time.
  void save_pictures(Kind, const std::vector<RemotePicture>&);
  const std::vector<SavedPicture>& saved() const;
};
