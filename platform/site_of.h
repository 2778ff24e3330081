#pragma once
#include "platform/text_codec.h"

// What one owner has: "taobao.com" of "login.taobao.com" and ".taobao.com". The public suffix list tells
// which endings of names, such as "com.cn", many owners share.
Text site_of(View host);
