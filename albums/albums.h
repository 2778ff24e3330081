#pragma once
// The album sites, each in a file of its own.
#include "albums/common/album.h"

extern const AlbumSite download_company_albums, download_duitang_pictures, download_huaban_pictures,
    download_ivsky_pictures, download_poco_albums, download_qq_albums, download_shop_templates,
    download_sina_albums, download_through_train_pictures, download_tieba_pictures, download_tuchong_albums,
    download_uootu_albums, download_weibo_albums, download_weishang_albums, download_yupoo_albums,
    search_pictures;
