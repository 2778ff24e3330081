#pragma once
#include <optional>

#include "platform/files.h"
#include "toolkit/text.h"

// The same address with http and with https is one: this form is compared, recorded and put into shortcuts.
Text http_form(View link);

// An address found in a page, as a browser completes it; "" when nothing can be fetched there.
Text complete_address(View page_address, View address);
// The same; one like "file:///C:/a.jpg" stays, so that the user is told that this file can't come.
Text media_address(View page_address, View address);
Text host_of(View address);
View last_part(View address);  // behind the last slash, without the query
// What stands behind the mark, or else behind the other one, up to "/", "?", "#", "&" or ".".
Text id_in_link(View link, View mark, View other_mark = {});
Text value_in(View address, View name);  // of its query, wherever it stands there; "" without one
// Where the address begins whose "//" stands there: before its scheme, when it has one.
std::size_t address_begin(View text, std::size_t slashes);
bool names_picture(View address);     // by the ending of its path, or the format that its query asks for
bool names_other_file(View address);  // a page, script, style sheet, font or film
// file:///… for the src of a saved page.
Text file_address(const Path&);
Text relative_address(const Path&, const Path& from_folder);  // stays right when both are moved
// A path inside a text; one with letters that GBK lacks comes as its file address.
Text path_in_text(const Path&);
Path path_from_text(View text);

// A line of a list that names a folder for the links below it: "-------->女装<--------"
Text subfolder_line(View name);
bool is_subfolder_line(View);
std::optional<Text> subfolder_name(View line);  // nullopt: the line names none
bool is_package_path(View line);                // of a data package on this computer
