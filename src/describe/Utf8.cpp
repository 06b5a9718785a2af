/*
 * Converts between UTF-8 bytes and whole code points. ToCharacters runs ReadCharacters on a fresh
 * string, so both drop the same bad bytes; ToUtf8 goes the other way and writes one to four bytes
 * for each character.
 */
#include "describe/Utf8.h"

namespace nimbrel::describe {

std::u32string ToCharacters(std::string_view utf8) {
  std::u32string characters;
  ReadCharacters(utf8, characters);
  return characters;
}

void ReadCharacters(std::string_view utf8, std::u32string& characters) {
  characters.clear();
  characters.reserve(utf8.size());
  for (std::size_t i = 0; i < utf8.size();) {
    const auto first = static_cast<unsigned char>(utf8[i]);
    // Bytes that can't begin a character get 0: continuation bytes, 0xC0, 0xC1 and 0xF5 upwards.
    const int length = first < 0x80                    ? 1
                       : first >= 0xC2 && first < 0xE0 ? 2
                       : first >= 0xE0 && first < 0xF0 ? 3
                       : first >= 0xF0 && first < 0xF5 ? 4
                                                       : 0;
    char32_t character = length == 1 ? first : first & (0x7F >> length);
    int read = 1;
    while (read < length && i + read < utf8.size() && (utf8[i + read] & 0xC0) == 0x80) {
      character = character << 6 | (utf8[i + read] & 0x3F);
      ++read;
    }
    // Skips only what was read, so a broken sequence doesn't swallow what follows: of E2 82 41 the
    // first two bytes go and the A stays.
    i += read;
    // The smallest value for each length. E0 80 80 gives 0, below 0x800, and is dropped as
    // overlong.
    constexpr char32_t shortest[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool isSurrogate = character >= 0xD800 && character < 0xE000;
    if (length == 0 || read < length || character < shortest[length] || isSurrogate || character > 0x10FFFF)
      continue;
    characters += character;
  }
}

std::string ToUtf8(std::u32string_view characters) {
  std::string utf8;
  utf8.reserve(characters.size());
  const auto add = [&](char32_t bits) { utf8 += static_cast<char>(bits); };
  for (const char32_t character : characters) {
    if (character < 0x80) {
      add(character);
      continue;
    }
    if (character < 0x800) {
      add(0xC0 | character >> 6);
    } else {
      if (character < 0x10000) {
        add(0xE0 | character >> 12);
      } else {
        add(0xF0 | character >> 18);
        add(0x80 | (character >> 12 & 0x3F));
      }
      add(0x80 | (character >> 6 & 0x3F));
    }
    // The lowest six bits come last: 0x20AC becomes E2 82 AC.
    add(0x80 | (character & 0x3F));
  }
  return utf8;
}

}  // namespace nimbrel::describe
