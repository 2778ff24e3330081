#pragma once
// The album sites, by the entry of the main window's menu that opens their window.
#include <span>

#include "app/albums/album_window.h"

struct AlbumTool {
  const char16_t* entry;
  const AlbumSite& site;
  void (*form)(QDialog*);
};
std::span<const AlbumTool> album_tools();
