#include "sites/common/page_profiles.h"

#include <algorithm>

#include "toolkit/text.h"

namespace {

bool holds_any(View page, std::initializer_list<View> marks) {
  return std::any_of(marks.begin(), marks.end(), [&](View mark) { return contains(page, mark); });
}

bool is_login(View page) {
  return holds_any(page, {"登录</div>", "登录</span>", "login-form", "checkcodeImg"});
}

// A page with a video is an item, whatever its head offers to those who aren't signed in.
bool keeps_item_back(View page) {
  return !contains(page, "video") && holds_any(page, {"登录</", "滑动", "拖动到最右边"});
}

}  // namespace

const PageProfile mogujie_item_page{
    .ready = [](View page) { return contains(piece(page, "J_SmallImgs", "</ul>"), "//"); },
    .reloads = 4,
};

const PageProfile yhd_item_page{
    .ready = [](View page) { return contains(page, "hideBox"); },
    .hint = "请按页面提示点击进入要下图的商品页后，系统会自动继续下图！",
    .visible = true,
};

const PageProfile taobao_item_page{
    .ready = [](View page) { return !contains(page, "<body></body>") && !keeps_item_back(page); },
    .needs_user = keeps_item_back,
    .hint = "请登录阿里巴巴/淘宝会员 后全部产品显示完整后关闭本窗口继续",
    .reloads = 3,
};

const PageProfile tmall_item_page{
    .ready = [](View page) { return contains(page, "J_UlThumb"); },
    .needs_user = is_login,
    .hint = "请等待宝贝显示完整了再关闭本窗口！",
    .visible = true,
    .reloads = 5,
};

const PageProfile taobao_check_page{
    .ready = [](View page) { return contains(page, "\"total\":") || contains(page, "smToken"); },
    .hint = "请按提示登录后再操作",
    .visible = true,
};

PageProfile aliexpress_item_page(View login_host) {
  const auto is_item = [](View page) { return contains(page, "ogTitle"); };
  return {
      .ready = is_item,
      .needs_user = std::not_fn(is_item),
      .hint = "请登录验证",
      .login = {.shop = "速卖通", .origin = "https://" + Text(login_host), .field = "fm-login-id"},
  };
}
