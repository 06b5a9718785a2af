#include "platform/text/Utf8.h"

#include <hb.h>

namespace nimbrel::platform {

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

}  // namespace nimbrel::platform
