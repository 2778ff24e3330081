#pragma once
// What the shop's newer pages ask its interfaces.
#include "sites/common/site.h"

struct Question {
  View name, version;
  Text values;                    // JSON
  Text mark;                      // in each answer
  std::optional<Gate> members{};  // what the user passes when only members get one
};
// `what` is told to be missing when no answer comes or nobody is let in. "": another source stands in.
const Text& ask_interface(Item&, const Question&, View what);
bool is_answered(View answer);  // and not only by a refusal

// The description for phones, which serves computers as well.
const Text& ask_description(Item&, View what);
Text description_in_parts(View answer);  // HTML
