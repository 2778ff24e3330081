#include "sites/common/page_profiles.h"

#include "toolkit/text.h"

const PageProfile yhd_item_page{
    .ready = [](View page) { return contains(page, "hideBox"); },
    .hint = "请按页面提示点击进入要下图的商品页后，系统会自动继续下图！",
    .visible = true,
};
