#pragma once
// What the data packages of all shops have in common: where they lie, and how an item gets into one.
#include "sites/common/csv_package.h"
#include "sites/common/item.h"

bool begin_package(Item&);      // false: the user wants none
Path package_file(Item&);       // of this item alone or of the whole batch
PackageRow package_row(Item&);  // with what every shop's item has: title, times, descriptions, id

struct PackagePicture {
  Text url{}, name{};  // name: as the package calls it
  Text colour{};       // "1627207:28341"; "": a main picture
};
// Into the folder that has the package's name, marked like main pictures. What is there already stays. The
// row lists those that are there now.
void add_package_pictures(Item&, const Path& package, PackageRow&, std::vector<PackagePicture>);

void write_package_row(Item&, const Path& package, const PackageRow&);
