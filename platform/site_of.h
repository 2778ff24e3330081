#pragma once
#include "platform/text_codec.h"

// The host that an address leads to, as the client reads it: without a user, a port or capitals. A typed
// address may lack its scheme. "": it names none.
Text host_of(View address);
Text port_of(View address);  // also the usual one of its scheme
// The part of a host's name that belongs to one owner: "taobao.com" in "login.taobao.com" and ".taobao.com".
// The public suffix list tells which endings, such as "com.cn", many owners share.
Text site_of(View host);
