#include "sites/common/naming.h"

#include <array>

#include "toolkit/names.h"

namespace {

constexpr View any_number = "№";

// One pass, so that a word like 货号 inside a title stays.
Text filled_in(View pattern, const NameValues& values, const Text& id) {
  const std::array<std::pair<View, Text>, 5> words{{{"商品标题", values.title},
                                                    {"商品ID或日期", id},
                                                    {"货号", title_to_file_name(values.article_number)},
                                                    {"商品编码", title_to_file_name(values.item_code)},
                                                    {"行号", values.position}}};
  Text name;
  while (!pattern.empty()) {
    View taken = pattern.substr(0, 1);
    View written = taken == "/" ? "-" : taken;
    for (const auto& [word, value] : words) {
      if (pattern.starts_with(word)) taken = word, written = value;
    }
    name += written;
    pattern.remove_prefix(taken.size());
  }
  return name;
}

// Whether a name has digits where the pattern has its marks.
bool fits(View pattern, View name) {
  const std::size_t mark = find(pattern, any_number);
  if (mark == View::npos || !name.starts_with(pattern.substr(0, mark))) return name == pattern;
  name.remove_prefix(mark);
  pattern.remove_prefix(mark + any_number.size());
  while (!name.empty() && View("0123456789").find(name[0]) != View::npos) {
    name.remove_prefix(1);
    if (fits(pattern, name)) return true;
  }
  return false;
}

}  // namespace

NameValues of_any_run(NameValues values) {
  values.position = values.front_number = values.date = any_number;
  return values;
}

bool is_name_of_any_run(View pattern, View name) {
  return fits(pattern, name) || fits(Text(pattern) + "_" + Text(any_number), name);
}

Text name_without_title(const NameValues& values) {
  const Text id = title_to_file_name(values.id);
  return (id.empty() ? values.date : id) + "_Kolvane";
}

Text name_by_template(const FolderNamingSettings& settings, const NameValues& values, const Text& usual) {
  const Text id = title_to_file_name(values.id);
  const Text front = settings.位置编号 ? values.front_number + "_" : Text{};
  Text name = filled_in(settings.文件夹标题, values, id.empty() ? values.date : id);
  if (name.find_first_not_of('_') == Text::npos) name = usual.empty() ? name_without_title(values) : usual;
  return front + settings.文件夹标题前 + name + settings.文件夹标题后;
}

Text build_item_folder_name(const FolderNamingSettings& settings, bool use_template,
                            const NameValues& values) {
  const bool by_title = title_to_file_name(values.id).empty() && !values.title.empty();
  if (!use_template) return by_title ? values.title + "_Kolvane" : name_without_title(values);
  const Text title = values.title.empty() ? Text{} : "_" + values.title;
  return name_by_template(settings, values, name_without_title(values) + title);
}
