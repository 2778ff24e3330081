#pragma once
// Names of item folders and pictures, by the user's settings.
#include "toolkit/clock.h"
#include "toolkit/settings.h"

// What an item gives to its names, as it stands in the page.
struct NameValues {
  Text id{}, title{}, article_number{}, item_code{};
  Text position{};            // 行号
  Text front_number{};        // 位置编号
  Text date = date_digits();  // stands in for a missing id
};
// The same with "№" for all that is another number in each run.
NameValues of_any_run(NameValues);
bool is_name_of_any_run(View pattern, View name);  // a pattern that was made of those values

Text name_without_title(const NameValues&);
// `usual` stands where the template is empty, or names only what the item lacks.
Text name_by_template(const FolderNamingSettings&, const NameValues&, const Text& usual);
// By the template, or without it by the id, else the title.
Text build_item_folder_name(const FolderNamingSettings&, bool use_template, const NameValues&);
