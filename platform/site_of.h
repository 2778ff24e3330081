#pragma once
#include "platform/text_codec.h"

// The part of a host's name that belongs to one owner: "taobao.com" in "login.taobao.com" and ".taobao.com".
// The public suffix list tells which endings, such as "com.cn", many owners share.
Text site_of(View host);
