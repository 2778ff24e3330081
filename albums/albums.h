#pragma once
// The album sites.
#include "albums/common/album.h"

extern const AlbumSite download_huaban_pictures, download_ivsky_pictures, download_poco_albums,
    download_qq_albums, download_shop_templates, download_sina_albums, download_tuchong_albums,
    download_uootu_albums, download_weishang_albums, download_yupoo_albums;
