#pragma once
// Names of item folders and pictures, by the user's settings.
#include "toolkit/clock.h"
#include "toolkit/settings.h"

// What an item gives to its names, as it stands in the page.
struct NameValues {
  Text id{}, title{}, article_number{}, item_code{};
  int position = 0, position_width = 1;  // 行号
  int front_number = 0;                  // 位置编号
  Text date = date_digits();             // stands in for a missing id
};

Text name_without_title(const NameValues&);
// `usual` stands where the template is empty, or names only what the item lacks.
Text name_by_template(const FolderNamingSettings&, const NameValues&, const Text& usual);
// By the template, or without it by the id, else the title.
Text build_item_folder_name(const FolderNamingSettings&, bool use_template, const NameValues&);
