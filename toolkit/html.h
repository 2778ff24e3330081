#pragma once
#include "toolkit/text.h"

// Where HTML shows a picture: by a tag, as a background, or by its address alone.
struct ShownPicture {
  std::size_t begin, end;  // what another address takes the place of …
  Text front, back;        // … between these
  Text address;            // as it is written; of a picture that loads late the real one
};
// In one pass. Placeholders as in is_placeholder.
std::vector<ShownPicture> shown_pictures(View html, const std::vector<Text>& placeholders = {});
// The html with that attribute as src where a tag has it, as the shop's scripts would have it.
Text with_late_addresses(View html, View attribute, const std::vector<Text>& placeholders = {});
// A grey box or a blank that stands where a picture will be: by its usual name, or by one of the shop's
// marks.
bool is_placeholder(View address, const std::vector<Text>& marks = {});

// A page to be saved: whoever wrote its markup may neither run scripts on this computer, nor ask for a
// password there or in a frame, nor lead to another page that does.
Text saved_page(View html);

Text remove_description_links(View html);
Text rework_description_maps(View html);
Text remove_scripts(View html);
Text remove_attribute(View html, View name);
Text remove_parts(View html, View begin, View end);  // marks included, letters in any case
Text inside_div(View html, View begin);              // behind the mark, up to the </div> that belongs to it
std::vector<Text> inside_each(View html, View begin, View tag = "div");  // the same behind each such mark
Text without_wrapper(View html, View tag);  // without the first <tag …> and its </tag>
