#pragma once
#include "describe/Utf8.h"

namespace nimbrel::platform {

using describe::ReadCharacters;
using describe::ToCharacters;
using describe::ToUtf8;

// Of any script.
bool IsLetter(char32_t character);
bool IsDigit(char32_t character);

}  // namespace nimbrel::platform
