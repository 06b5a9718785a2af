/*
 * Sorts characters by their Unicode category, and edits typed UTF-8 by whole characters, so that
 * an edit doesn't leave half of one behind.
 */
#include "platform/text/Utf8.h"

#include <hb.h>

#include <algorithm>

namespace nimbrel::platform {

// The bytes after the first of a character.
static bool GoesOn(char byte) {
  // Such bytes begin with the bits 10: in C3 A9 that is the second.
  return (byte & 0xC0) == 0x80;
}

static hb_unicode_general_category_t CategoryOf(char32_t character) {
  return hb_unicode_general_category(hb_unicode_funcs_get_default(), character);
}

bool IsLetter(char32_t character) {
  switch (CategoryOf(character)) {
    case HB_UNICODE_GENERAL_CATEGORY_LOWERCASE_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_MODIFIER_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_OTHER_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_TITLECASE_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_UPPERCASE_LETTER:
      return true;
    default:
      return false;
  }
}

bool IsDigit(char32_t character) {
  return CategoryOf(character) == HB_UNICODE_GENERAL_CATEGORY_DECIMAL_NUMBER;
}

void AddTyped(std::string& text, std::string_view typed, int limit) {
  auto length = text.size() - std::count_if(text.begin(), text.end(), GoesOn);
  for (const char byte : typed) {
    // Checked at first bytes alone, so a character goes in whole or not at all. With é and a limit
    // of 2, typing ab adds just the a.
    if (!GoesOn(byte) && limit > 0 && length++ >= static_cast<std::size_t>(limit)) return;
    text += byte;
  }
}

void EraseLast(std::string& text) {
  while (!text.empty() && GoesOn(text.back())) text.pop_back();
  // The first byte goes last.
  if (!text.empty()) text.pop_back();
}

}  // namespace nimbrel::platform
