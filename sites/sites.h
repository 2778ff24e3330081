#pragma once
// Every shop that is built. The dispatch table in routes.cpp says which links it takes.
#include "sites/common/site.h"

extern const Site download_13qh_goods;
extern const Site download_17huo_item;
extern const Site download_360haoyao_item;
extern const Site download_365autogo_product;
extern const Site download_3e3e_product;
extern const Site download_7dingdong_item;
extern const Site download_9ji_item;
extern const Site download_aliexpress_item;
extern const Site download_anta_product;
extern const Site download_baidu_mall_item;
extern const Site download_bicijian_item;
extern const Site download_biyao_product;
extern const Site download_comix_b2b_item;
extern const Site download_comix_item;
extern const Site download_daling_item;
extern const Site download_dangdang_item;
extern const Site download_ecduo_product;
extern const Site download_epet_item;
extern const Site download_fenqile_item;
extern const Site download_gome_item;
extern const Site download_gree_mall_item;
extern const Site download_haier_mall_item;
extern const Site download_jd_auction_item;
extern const Site download_juanpi_deal;
extern const Site download_milanzhan_item;
extern const Site download_mogujie_item;
extern const Site download_mt_item;
extern const Site download_nahuo_product;
extern const Site download_newjg_item;
extern const Site download_okbuy_item;
extern const Site download_pfhoo_item;
extern const Site download_pinzhi365_item;
extern const Site download_secoo_item;
extern const Site download_sfbest_item;
extern const Site download_suning_item;
extern const Site download_tianhong_item;
extern const Site download_ule_item;
extern const Site download_vip_item;
extern const Site download_vmall_product;
extern const Site download_vvic_item;
extern const Site download_xiaomi_youpin_item;
extern const Site download_yanxuan_item;
extern const Site download_yffsc_item;
extern const Site download_yhd_item;
extern const Site download_yipihuo_item;
extern const Site download_yohobuy_product;

Text aliexpress_id(View link);
Outcome download_direct_file_link(const ItemRun&);
Outcome download_taobao_family_item(const ItemRun&);
Outcome localize_csv_package(const ItemRun&);
