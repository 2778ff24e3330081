#pragma once
// Data packages that listing tools import: a row of 59 columns for each item, the pictures beside the file.
#include "sites/common/csv_file.h"
#include "toolkit/text.h"

inline constexpr View package_header =
    "version 1.00\r\n"
    "title,cid,seller_cids,stuff_status,location_state,location_city,item_type,price,auction_increment,num,"
    "valid_thru,freight_payer,post_fee,ems_fee,express_fee,has_invoice,has_warranty,approve_status,"
    "has_showcase,list_time,description,cateProps,postage_id,has_discount,modified,upload_fail_msg,"
    "picture_status,auction_point,picture,video,skuProps,inputPids,inputValues,outer_id,propAlias,auto_fill,"
    "num_id,local_cid,navigation_type,user_name,syncStatus,is_lighting_consigment,is_xinpin,foodparame,"
    "features,buyareatype,global_stock_type,global_stock_country,sub_stock_type,item_size,item_weight,"
    "sell_promise,custom_design_flag,wireless_desc,barcode,sku_barcode,newprepay,subtitle,qualification\r\n"
    "宝贝名称,宝贝类目,店铺类目,新旧程度,省,城市,出售方式,宝贝价格,加价幅度,宝贝数量,有效期,运费承担,"
    "平邮,EMS,快递,发票,保修,放入仓库,橱窗推荐,开始时间,宝贝描述,宝贝属性,邮费模版ID,会员打折,修改时间,"
    "上传状态,图片状态,返点比例,新图片,视频,销售属性组合,用户输入ID串,用户输入名-值对,商家编码,"
    "销售属性别名,代充类型,数字ID,本地ID,宝贝分类,用户名称,宝贝状态,闪电发货,新品,食品专项,尺码库,采购地,"
    "库存类型,国家地区,库存计数,物流体积,物流重量,退换货承诺,定制工具,无线详情,商品条形码,sku 条形码,"
    "7天退货,宝贝卖点,商品资质";

// A column by its name in the header's second line; a misspelt name does not compile.
struct PackageColumn {
  consteval PackageColumn(const char* name) {
    View names = package_header.substr(package_header.find("\r\n") + 2);
    names = names.substr(0, names.find("\r\n"));
    for (; names.substr(0, names.find(',')) != name; ++index) {
      if (names.find(',') == View::npos) throw "no column has this name";
      names = names.substr(names.find(',') + 1);
    }
  }
  std::size_t index = 0;
};

// One item's row. It begins with the values that are the same for every item.
class PackageRow {
 public:
  PackageRow();
  CsvValue& operator[](PackageColumn column) { return values_[column.index]; }
  const CsvValue& operator[](PackageColumn column) const { return values_[column.index]; }
  Text line() const;  // without its line end; no value can break it

 private:
  std::vector<CsvValue> values_;
};

// Listing tools read GBK alone. `instead` gives what stands for a character that GBK lacks.
Text in_gbk(View text, Text (*instead)(View character));

// "加", "减", "乘" or "除", to two decimals; the price stays as it is where the rule changes nothing, or
// would leave nothing of it.
Text apply_price_arithmetic(double price, View operation, double operand);

// A picture's name in a package, where it ends in ".tbi".
Text package_picture_name(View url);

Bytes package_of(const PackageRow&);  // a file with a single row, in GBK, as listing tools read it
// The rows that a file has besides the one of this item, for a newer one to go in front of them.
std::vector<View> other_rows(View file, View item_id);
bool has_row(View file, View item_id);
