#include "app/common/preferences.h"

Preferences::Preferences(const Path& config_folder, const Path& data_folder)
    : file(config_folder / "qvmo_set.ini"),
      exclude_words_file(data_folder / "Exclude.txt"),
      options(load_options(file)),
      store(load_settings(file, exclude_words_file)),
      services(load_services(file)),
      saved_words_(store.exclude_words) {
  make_private_folder(config_folder);
}

void Preferences::write_down() {
  Options kept = options;
  if (!absent_folder.empty()) kept.save_folder = absent_folder;
  store_options(kept, file);
  store_settings(store, file);
}

void Preferences::take_edits() {
  write_down();
  const bool new_lines = file.take_edits();
  const std::optional<Bytes> word_file = read_file(exclude_words_file);
  const Text words = word_file ? text_from_edited_file(*word_file) : saved_words_;
  if (!new_lines && words == saved_words_) return;
  const Text own_words = store.exclude_words;
  options = load_options(file);
  absent_folder.clear();
  store = load_settings(file, exclude_words_file);
  // They were changed in the program and not yet saved.
  if (own_words != saved_words_) store.exclude_words = own_words;
  services = load_services(file);
  saved_words_ = words;
  edited();
}

bool Preferences::save() {
  take_edits();
  write_down();
  if (store.exclude_words != saved_words_ && write_text(exclude_words_file, store.exclude_words))
    saved_words_ = store.exclude_words;
  return file.save() && store.exclude_words == saved_words_;
}
