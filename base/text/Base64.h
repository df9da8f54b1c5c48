#pragma once

#include <string>
#include <string_view>

namespace quenor {

/// Base64 after RFC 4648, without line breaks.
std::string base64Encode(std::string_view bytes);

/// 0, or -18 when the text is no Base64; bytes then stays. Line breaks are skipped, a missing "=" at the end is no
/// fault.
int base64Decode(std::string_view text, std::string& bytes);

/// Encodes from one buffer into another. size is the capacity of the destination and becomes the length of the result,
/// behind which the encoder puts a zero byte. 0; -4 for a missing buffer; -16, with size set to the capacity needed,
/// when it is too small; -18 as above.
int base64Encode(const char* source, int length, char* destination, int& size);
int base64Decode(const char* source, int length, char* destination, int& size);

}  // namespace quenor
