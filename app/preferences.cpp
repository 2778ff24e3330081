/*
 * Loads the settings when constructed and writes them back in save(). The other members are read
 * from file, so it must be declared before them.
 */
#include "app/preferences.h"

Preferences::Preferences(const Path& config_folder, const Path& data_folder)
    : file(config_folder / "qvmo_set.ini"),
      exclude_words_file(data_folder / "Exclude.txt"),
      options(load_options(file)),
      store(load_settings(file, exclude_words_file)),
      services(load_services(file)) {}

Text Preferences::service(View name) const {
  const auto found = services.find(Text(name));
  return found == services.end() ? Text() : found->second;
}

bool Preferences::save() {
  Options kept = options;
  // While absent_folder is set, it is stored in place of the folder in use, so the user's choice
  // is not lost.
  if (!absent_folder.empty()) kept.save_folder = absent_folder;
  store_options(kept, file);
  store_settings(store, file);
  // Written only when the words differ; a file that can't be read counts as empty.
  const bool words_kept = read_file(exclude_words_file).value_or(Bytes{}) == store.exclude_words ||
                          write_file(exclude_words_file, store.exclude_words);
  return file.save() && words_kept;
}
