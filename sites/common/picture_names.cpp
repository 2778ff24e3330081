// Names of pictures: plain numbers and colours, or by the settings tt1a to tt6.
#include <algorithm>

#include "sites/common/work.h"

namespace {

// The name that the shop's server has for a picture.
Text own_name(const RemotePicture& picture) {
  return before(last_part(picture.url), picture_extension_from_url(picture.url));
}

// A … Z, AA, AB …
Text letters(int rank) {
  const Text last(1, static_cast<char>('A' + rank % 26));
  return rank < 26 ? last : letters(rank / 26 - 1) + last;
}

Text colour_name(const Work& work, const RemotePicture& picture, int its_number) {
  using Number = SkuRules::Number;
  const FolderNamingSettings& naming = work.settings().store.naming;
  const Text name = title_to_file_name(picture.name), number = std::to_string(its_number);
  if (name.find_first_not_of(". ") == Text::npos) return number;
  if (work.site.sku.number == Number::none || naming.colours_without_number) return name;
  const bool behind = work.site.sku.number == Number::by_side && naming.number_side != "a";
  return behind ? name + "_" + number : number + "_" + name;
}

Text simple_name(const Work& work, const RemotePicture& picture, Kind kind, int number) {
  switch (kind) {
    case Kind::main:
      // Beside other items the numbers would all be the same.
      if (work.beside_others) return replace(own_name(picture), "_800x800", "");
      return std::to_string(number) + work.name_suffix;
    case Kind::sku:
      return colour_name(work, picture, number);
    case Kind::description:
      return padded(number, work.site.description_rules.digits) + work.name_suffix;
    default:
      return picture.name + std::to_string(number) +
             (work.site.plain_other_pictures ? Text{} : work.name_suffix);
  }
}

// What the user wants in the names: the id, the title, the folder's name or the kind.
Text chosen_word(const Work& work, Kind kind) {
  const FolderNamingSettings& naming = work.settings().store.naming;
  if (naming.named_by_id) return work.names.id.empty() ? work.names.date : work.names.id;
  if (naming.named_by_title) return work.names.title;
  if (naming.named_by_folder) return work.name_suffix;
  if (naming.named_by_kind) return kind_title(work.settings(), kind);
  const View id = work.names.id;
  const bool for_package = kind == Kind::mobile && work.settings().options.csv_package;
  return for_package ? Text(id.substr(id.size() - std::min<std::size_t>(6, id.size()))) : Text{};
}

Text joined(const Text& left, const Text& right) {
  return left + (left.empty() || right.empty() ? "" : "_") + right;
}

Text with_number(const Work& work, const Text& name, const Text& number) {
  return work.settings().store.naming.number_side == "a" ? joined(number, name) : joined(name, number);
}

Text numbered_name(const Work& work, const RemotePicture& picture, Kind kind, int number) {
  const FolderNamingSettings& naming = work.settings().store.naming;
  const Text serial = std::to_string(work.serial), word = chosen_word(work, kind);
  if (kind == Kind::sku && work.site.sku.number == SkuRules::Number::front)
    return with_number(work, word, colour_name(work, picture, static_cast<int>(work.serial)));
  if (kind == Kind::sku) {
    const Text name = joined(word, colour_name(work, picture, number));
    return naming.colours_without_number ? name : with_number(work, name, serial);
  }
  if (kind != Kind::description) return with_number(work, word, serial);
  if (work.site.names != Names::taobao)
    return with_number(work, word, padded(work.serial, work.site.description_rules.digits));
  // A0 … A9, B0 …
  const Text code = letters((number - 1) / 10) + std::to_string((number - 1) % 10);
  if (word.empty()) return code;
  return with_number(work, word + "_" + code, serial);
}

// The user sorts nothing into folders: pictures keep the names that the shop gave them.
Text shop_name(const Work& work, const RemotePicture& picture, Kind kind, int number) {
  if (kind == Kind::mobile)
    return padded(number, std::max(3, static_cast<int>(std::to_string(work.listed).size()) + 1)) + "_" +
           work.names.id;
  return own_name(picture);
}

// Where pictures of all kinds lie in one folder, their names tell the kind.
Text with_kind(const Work& work, const Text& name, Kind kind) {
  const Text title = kind_title(work.settings(), kind);
  return work.settings().store.naming.kinds_together && !contains(name, title) ? title + "_" + name : name;
}

// The name of a description's picture where the user wants nothing but numbers.
Text plain_name(const Work& work, int number) {
  const FolderNamingSettings& naming = work.settings().store.naming;
  const Text name = std::to_string(number) + work.name_suffix;
  return naming.kinds_together || naming.named_by_kind
             ? kind_title(work.settings(), Kind::description) + "_" + name
             : name;
}

}  // namespace

Text picture_name(const Work& work, const RemotePicture& picture, Kind kind, int number) {
  const bool sorted = work.settings().options.folder_for_each_kind;
  if (work.site.names == Names::simple || (kind == Kind::other && sorted))
    return simple_name(work, picture, kind, number);
  if (kind == Kind::other) return picture.name + shop_name(work, picture, kind, number);
  if (work.site.names == Names::taobao && kind == Kind::description &&
      work.settings().store.naming.plain_description_numbers)
    return plain_name(work, number);
  return with_kind(
      work, sorted ? numbered_name(work, picture, kind, number) : shop_name(work, picture, kind, number),
      kind);
}

Text gallery_name(const Work& work, const RemotePicture& picture, const Text& colour, int number) {
  const bool sorted = work.settings().options.folder_for_each_kind;
  const Text own_name = shop_name(work, picture, Kind::sku, number);
  if (work.site.sku.galleries_beside_pictures)
    return sorted ? padded(number, 3) + colour + work.name_suffix : own_name;
  const Text word = chosen_word(work, Kind::sku);
  const Text name = sorted ? with_number(work, word, std::to_string(number)) : own_name;
  return with_kind(work, joined(colour, name), Kind::sku);
}
