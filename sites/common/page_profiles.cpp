#include "sites/common/page_profiles.h"

#include "toolkit/text.h"

const PageProfile mogujie_item_page{
    .ready = [](View page) { return contains(piece(page, "J_SmallImgs", "</ul>"), "//"); },
};

const PageProfile yhd_item_page{
    .ready = [](View page) { return contains(page, "hideBox"); },
    .hint = "请按页面提示点击进入要下图的商品页后，系统会自动继续下图！",
    .visible = true,
};

const PageProfile tmall_item_page{
    .ready = [](View page) { return contains(page, "J_UlThumb"); },
    .hint = "请等待宝贝显示完整了再关闭本窗口！",
    .visible = true,
    .reloads = 5,
};

const PageProfile taobao_check_page{
    .ready = [](View page) { return contains(page, "\"total\":") || contains(page, "smToken"); },
    .hint = "请按提示完成验证，系统会自动继续下图！",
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
