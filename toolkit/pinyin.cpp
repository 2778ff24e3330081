/*
 * Turns Chinese text into bare Latin letters with an ICU transliterator built for each call.
 */
#include "toolkit/pinyin.h"

#include <unicode/translit.h>

#include <memory>

Text text_to_pinyin(View text) {
  // NFD must come before the rule for ü: it parts letters from their marks, so that 绿 (lǜ) becomes
  // lv.
  const icu::UnicodeString rules = uR"(:: Han-Latin; :: NFD; u\u0308 > v; :: [^a-z] Remove;)";
  UParseError place;
  UErrorCode fault = U_ZERO_ERROR;
  const std::unique_ptr<icu::Transliterator> to_latin(
      icu::Transliterator::createFromRules({}, rules, UTRANS_FORWARD, place, fault));
  if (!to_latin) return {};
  icu::UnicodeString letters = icu::UnicodeString::fromUTF8(text);
  to_latin->transliterate(letters);
  Text latin;
  return letters.toUTF8String(latin);
}
