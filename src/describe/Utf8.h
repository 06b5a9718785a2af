#pragma once
#include <string>
#include <string_view>

namespace nimbrel::describe {

// Texts are UTF-8 everywhere; these are for looking at single characters. Bytes that are no character are
// left out.
std::u32string ToCharacters(std::string_view utf8);
// The same, into memory that is there already.
void ReadCharacters(std::string_view utf8, std::u32string& characters);
std::string ToUtf8(std::u32string_view characters);

}  // namespace nimbrel::describe
