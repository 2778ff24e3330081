#pragma once
#include "toolkit/text.h"

// Where HTML shows a picture: by a tag, as a background, or by its address alone.
struct ShownPicture {
  // Another picture is shown when `front`, its address and `back` replace the HTML from `begin` to `end`.
  std::size_t begin, end;
  Text front, back;
  Text address;  // as the page writes it; a placeholder's is replaced by the real one
};
// `placeholders` are the shop's own marks, as in is_placeholder.
std::vector<ShownPicture> shown_pictures(View html, const std::vector<Text>& placeholders = {});
// Each tag that has this attribute gets its value as src, as the shop's scripts would do it.
Text with_late_addresses(View html, View attribute, const std::vector<Text>& placeholders = {});
// Whether an address is that of a grey box or a blank, which stands where a picture will be. Its usual names
// tell it, or one of the shop's marks.
bool is_placeholder(View address, const std::vector<Text>& marks = {});

// The page as it is saved on this computer. Strangers wrote its markup, so it can't run scripts, send forms,
// such as one that asks for a password, show frames or lead to another page by itself.
Text saved_page(View html);

Text remove_description_links(View html);
Text rework_description_maps(View html);
Text remove_scripts(View html);
Text remove_attribute(View html, View name);
Text remove_parts(View html, View begin, View end);  // both marks go, too; their letters may have any case
Text inside_div(View html, View begin);              // what the <div> holds behind the mark
// As inside_div, behind each place with this mark. `tag` names the element that holds the mark.
std::vector<Text> inside_each(View html, View begin, View tag = "div");
// Closes what the HTML may leave open: an address, a tag, a comment, a script. "": it leaves nothing open.
Text open_ends(View html);
Text without_wrapper(View html, View tag);  // drops the first <tag …> and its </tag>, but not what they hold
