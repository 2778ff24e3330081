#include "toolkit/pinyin.h"

#include <unicode/translit.h>

#include <memory>

Text text_to_pinyin(View text) {
  const icu::UnicodeString rules = uR"(:: Han-Latin; :: NFD; u\u0308 > v; :: [^a-z] Remove;)";
  UParseError place;
  UErrorCode fault = U_ZERO_ERROR;
  const std::unique_ptr<icu::Transliterator> to_latin(
      icu::Transliterator::createFromRules({}, rules, UTRANS_FORWARD, place, fault));
  if (!to_latin) return {};
  const std::u16string units = gbk_to_utf16(text);
  icu::UnicodeString letters(units.data(), static_cast<std::int32_t>(units.size()));
  to_latin->transliterate(letters);
  return utf16_to_gbk({letters.getBuffer(), static_cast<std::size_t>(letters.length())});
}
