#pragma once
#include "describe/Utf8.h"

namespace nimbrel::platform {

using describe::ReadCharacters;
using describe::ToCharacters;
using describe::ToUtf8;

// Of any script.
bool IsLetter(char32_t character);
bool IsDigit(char32_t character);

// What a key does to the end of a text that holds so many characters at most; 0 is no limit.
void AddTyped(std::string& text, std::string_view typed, int limit);
void EraseLast(std::string& text);

}  // namespace nimbrel::platform
