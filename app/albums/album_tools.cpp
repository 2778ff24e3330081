/*
 * Lists the album sites, giving for each the menu entry, the site's description and the function
 * that builds its form, so that one window class can serve them all.
 */
#include "app/albums/album_tools.h"

#include "albums/albums.h"
#include "ui_company_albums.h"
#include "ui_duitang_pictures.h"
#include "ui_huaban_pictures.h"
#include "ui_ivsky_pictures.h"
#include "ui_picture_search.h"
#include "ui_poco_albums.h"
#include "ui_qq_albums.h"
#include "ui_shop_templates.h"
#include "ui_sina_albums.h"
#include "ui_through_train_pictures.h"
#include "ui_tieba_pictures.h"
#include "ui_tuchong_albums.h"
#include "ui_uootu_albums.h"
#include "ui_weibo_albums.h"
#include "ui_weishang_albums.h"
#include "ui_yupoo_albums.h"

// setupUi() makes the controls children of the window, so the form object with its pointers can be
// dropped at once; AlbumWindow finds the controls through the window's children and their
// properties. The template gives the many form classes one function type that fits into the table.
template <class Form>
static void form(QDialog* window) {
  Form().setupUi(window);
}

std::span<const AlbumTool> album_tools() {
  // Static because the returned span only points at the array. Entries refer to their sites and
  // don't copy them, so a site must live as long as the table.
  static const AlbumTool tools[] = {
      {u"company_albums", download_company_albums, form<Ui::CompanyAlbumsForm>},
      {u"duitang_pictures", download_duitang_pictures, form<Ui::DuitangPicturesForm>},
      {u"huaban_pictures", download_huaban_pictures, form<Ui::HuabanPicturesForm>},
      {u"ivsky_pictures", download_ivsky_pictures, form<Ui::IvskyPicturesForm>},
      {u"picture_search", search_pictures, form<Ui::PictureSearchForm>},
      {u"poco_albums", download_poco_albums, form<Ui::PocoAlbumsForm>},
      {u"qq_albums", download_qq_albums, form<Ui::QqAlbumsForm>},
      {u"shop_templates", download_shop_templates, form<Ui::ShopTemplatesForm>},
      {u"sina_albums", download_sina_albums, form<Ui::SinaAlbumsForm>},
      {u"through_train_pictures", download_through_train_pictures, form<Ui::ThroughTrainPicturesForm>},
      {u"tieba_pictures", download_tieba_pictures, form<Ui::TiebaPicturesForm>},
      {u"tuchong_albums", download_tuchong_albums, form<Ui::TuchongAlbumsForm>},
      {u"uootu_albums", download_uootu_albums, form<Ui::UootuAlbumsForm>},
      {u"weibo_albums", download_weibo_albums, form<Ui::WeiboAlbumsForm>},
      {u"weishang_albums", download_weishang_albums, form<Ui::WeishangAlbumsForm>},
      {u"yupoo_albums", download_yupoo_albums, form<Ui::YupooAlbumsForm>},
  };
  return tools;
}
