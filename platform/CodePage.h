#pragma once

#include <string>
#include <string_view>

namespace quenor {

// Both throw std::system_error when the system doesn't know the character set.

/// Text in a character set ("UTF-8", "CP936") as Unicode characters. U+FFFD stands for each byte that fits nowhere.
std::u32string decodeText(const char* charSet, std::string_view text);

/// Unicode characters in a character set. "?" stands for what it lacks.
std::string encodeText(const char* charSet, std::u32string_view characters);

}  // namespace quenor
