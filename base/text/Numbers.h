#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace quenor {

// Numbers in texts that travel: never by the user's locale, never undefined. Reading takes the number that a text
// begins with, behind blanks, whatever follows; a text without one gives 0 and one that is too large the nearest limit.

std::int64_t leadingInteger(std::string_view text);
std::uint64_t leadingUnsigned(std::string_view text);
double leadingDecimal(std::string_view text);

/// leadingInteger within 32 bits.
std::int32_t leadingInt(std::string_view text);

bool beginsWithNumber(std::string_view text);

/// With six decimals, a point between.
std::string decimalText(double value);

}  // namespace quenor
