#pragma once
#include <optional>

#include "platform/files.h"
#include "platform/site_of.h"
#include "toolkit/text.h"

// The link with http in place of https. Links are compared, recorded and put into shortcuts in this form,
// because both lead to the same page.
Text http_form(View link);

// A typed address as others have it: scheme and host without capitals, and no port where it is the usual one.
Text with_usual_host(View address);

// An address found in a page, as a browser completes it; "" when nothing can be fetched there.
Text complete_address(View page_address, View address);
// As complete_address, but an address like "file:///C:/a.jpg" stays, so that the user is told that this file
// can't be fetched.
Text media_address(View page_address, View address);
View last_part(View address);  // behind the last slash, without the query
// What stands behind `mark` in the link, up to "/", "?", "#", "&" or ".". A link without `mark` is searched
// for `other_mark`. "id=" doesn't stand for the value of "sku_id=".
Text id_in_link(View link, View mark, View other_mark = {});
Text value_in(View address, View name);  // out of its query; "": there is none
// The address with all characters that GBK lacks written as a browser sends them, and those in `coded`, too.
Text gbk_address(View address, View coded = {});
// Where an address in a text begins: at its scheme, or without one at its "//", whose place is `slashes`.
std::size_t address_begin(View text, std::size_t slashes);
// Whether an address leads to a picture, as its ending tells, or the format that its query asks for.
bool names_picture(View address);
bool names_other_file(View address);  // whether it ends as a page, script, style sheet, font or film does
// The address of a file on this computer, for the src of pictures in a saved page.
Text file_address(const Path&);
// An address that still leads to the file when the file and the folder are moved together.
Text relative_address(const Path&, const Path& from_folder);
// A path as a part of a text. If the text can't hold it, it is written as a file address.
Text path_in_text(const Path&);
Path path_from_text(View text);
// The same for data packages, and for settings and lists, which earlier versions read, too: a path that GBK
// can't hold is a file address as well.
Text path_in_gbk(const Path&);

// A line of a list that names a folder for the links below it: "-------->女装<--------"
Text subfolder_line(View name);
bool is_subfolder_line(View);
std::optional<Text> subfolder_name(View line);  // nullopt: it names no folder
bool is_package_path(View line);                // whether it is the path of a data package on this computer
