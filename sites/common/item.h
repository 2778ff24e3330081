#pragma once
// The running item: what a shop's hooks read, set and call.
#include "sites/common/run.h"
#include "toolkit/encoding.h"
#include "toolkit/names.h"
#include "toolkit/text.h"

using Kind = PictureKind;

struct SavedPicture {
  Kind kind;
  Text url, name;
  Path file;  // empty: it did not come, or was dropped for its size
};

class Item {
 public:
  explicit Item(const ItemRun&);

  Text link;  // with the scheme that it has
  Text page;  // GBK text; no step changes it
  Text title, record_title, id, article_number, item_code, shop_name, price;
  Text& value(View name);  // the shop's own values between hooks

  // The page as text: again while the marker is missing, `tries` times at most.
  Text get(const Text& url, View marker = {}, int tries = 1);
  Answer send(Request);
  Text host(View role = {}) const;  // of an interface or picture server: a setting, else the link's host
  Text setting(View name, View when_missing) const;  // a key or signature that a service wants
  BrowserPage browser(const PageRequest&);
  const Settings& settings() const;
  bool stop_asked() const;

  const Path& folder() const;
  Path folder(Kind) const;                       // made when it is missing
  bool save(const Text& url, const Path& file);  // no file on failure; counted as failed
  const std::vector<SavedPicture>& saved() const;
  void status(View text);  // with "（3/12）" in front
};
