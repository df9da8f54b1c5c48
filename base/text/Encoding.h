#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace quenor {

// Character sets. Wide texts and the forms with a buffer are for programs that are built in this house; the kit needs
// none.

/// 2 for plain ASCII, 1 for well-formed UTF-8 with longer characters, 0 for anything else.
int checkUtf8(std::string_view text);
inline bool isValidUtf8(std::string_view text) { return checkUtf8(text) != 0; }

/// Between code page 936 and UTF-8, without a look at what the text is. "?" stands for what code page 936 lacks.
std::string dbcsToUtf8(std::string_view text);
std::string utf8ToDbcs(std::string_view text);

/// Converts a text of unknown origin: one that is already in the wanted form stays as it is.
std::string gb2312ToUtf8(std::string_view text);
std::string utf8ToGb2312(std::string_view text);

/// The beginning of an application's text, at most that many bytes long. It ends at a whole letter.
std::string cutText(std::string_view text, std::size_t length);

/// Character sets by number: 0 "gb2312", 1 "utf-8", 3 "utf-16", any other "gbk".
const char* charSetName(int set);
std::string convertCharSet(std::string_view text, int from, int to);
/// The length of a text after a conversion to another character set and back.
int reconvertedLength(std::string_view text, int set);

/// Wide text holds one Unicode character an element.
std::wstring stringToWideString(std::string_view utf8);
std::string wideToUtf8String(std::wstring_view wide);
std::string wideToDbcsString(std::wstring_view wide);

/// Converts between "gb2312" and "utf-8"; for any other pair of names it copies. The source ends at its length or its
/// first zero byte. 0, with the rest of the destination zeroed; Result::NoRoom, with the destination untouched, when
/// the result and a closing zero don't fit (a copy needs no closing zero); Result::InvalidParameter for a negative
/// length or a missing buffer.
std::int32_t convertCharset(const char* from, const char* source, std::int32_t sourceLength, const char* to,
                            char* destination, std::uint32_t destinationSize);

}  // namespace quenor
