#pragma once
// What all of Alibaba's sites have in common: the login or check that stands in front of their pages, and the
// interfaces that these pages ask.
#include "visit/visit.h"

// A login or a check in place of a page or an answer. What a seller wrote there is none …
bool is_alibaba_wall(View answer);
// … and as the browser shows it.
bool asks_alibaba_user(View page);
// Where the user passes the check in place of an answer. "": the answer names no page of Alibaba's own sites.
Text address_of_alibaba_check(View answer);
// In the words of the wholesale sites. Their items and shops may offer a login, too.
bool offers_alibaba_login(View page);
// The user passes what stands in front of an answer. `hint` is the caption of the window.
Gate alibaba_gate(View hint = "请按提示登录或完成验证");
Gate alibaba_gate(const PageRequest& login);  // the same, where only members get an answer

// A question to an interface, with its values as JSON. It is signed whenever it is sent, as the sites' own
// pages do. Nothing else ever is, whatever it looks like.
Request alibaba_question(View host, View name, View version, View values);
// It answered, or lets nobody in by this way.
extern const Marks alibaba_answers;
// What an interface says of a question, as ["FAIL_SYS_SESSION_EXPIRED::Session过期"]. Buyers and sellers
// write only into the rest of its answer.
Text alibaba_verdict(View answer);
inline bool is_closed_way(View answer) {
  return contains(alibaba_verdict(answer), "\"FAIL_");
}
