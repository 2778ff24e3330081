#pragma once
// Each album site by the folder of its test pages.
#include <map>

#include "albums/albums.h"

inline const std::map<std::string, const AlbumSite*> album_sites = {
    {"huaban", &download_huaban_pictures},     {"ivsky", &download_ivsky_pictures},
    {"poco", &download_poco_albums},           {"sina", &download_sina_albums},
    {"tuchong", &download_tuchong_albums},     {"templates", &download_shop_templates},
    {"uootu", &download_uootu_albums},         {"qq", &download_qq_albums},
    {"weishang", &download_weishang_albums},   {"yupoo", &download_yupoo_albums},
    {"ads", &download_through_train_pictures}, {"search", &search_pictures},
    {"company", &download_company_albums},     {"duitang", &download_duitang_pictures},
    {"tieba", &download_tieba_pictures},       {"weibo", &download_weibo_albums},
};
