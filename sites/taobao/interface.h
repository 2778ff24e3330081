#pragma once
// Asks the interfaces from which the shop's newer pages take their contents.
#include "sites/common/site.h"

struct Question {
  View name, version;
  Text values;                    // the question's values as JSON
  Text mark;                      // a text that each answer has
  std::optional<Gate> members{};  // the login that the user passes, where only members get an answer
};
// `what` names the thing for the user, who is told when it doesn't come. "": another source stands in for it.
const Text& ask_interface(Item&, const Question&, View what);
bool is_answered(View answer);  // false: there is no answer, or only a refusal

// Asks for the description for phones, which serves computers as well.
const Text& ask_description(Item&, View what);
Text description_in_parts(View answer);  // the answer's parts as HTML
