#include "base/text/Conversion.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/text/Numbers.h"
#include "base/text/Strings.h"

namespace quenor {
namespace {

std::uint64_t joinBytes(const unsigned char* bytes, int count, int width) {
    std::uint64_t value = 0;
    for (int i = 0; i < count; ++i) value |= std::uint64_t{bytes[i]} << (8 * (i % width));
    return value;
}

}  // namespace

bool stringToInt(const std::string& text, std::int32_t& value) {
    value = leadingInt(text);
    return true;
}

bool stringToUInt(const std::string& text, std::uint32_t& value) {
    constexpr std::int64_t least = std::numeric_limits<std::int32_t>::min();
    constexpr std::int64_t most = std::numeric_limits<std::uint32_t>::max();
    value = static_cast<std::uint32_t>(std::clamp(leadingInteger(text), least, most));
    return true;
}

bool stringToDouble(const std::string& text, double& value) {
    value = leadingDecimal(text);
    return true;
}

bool stringToBool(const std::string& text, bool& value) {
    const bool isTrue = equalsIgnoreCase(text, "true");
    if (!isTrue && !equalsIgnoreCase(text, "false")) return false;
    value = isTrue;
    return true;
}

bool stringToChar(const std::string& text, char& value) {
    if (text.size() != 1) return false;
    value = text[0];
    return true;
}

bool intToString(std::int32_t value, std::string& text) {
    text = std::to_string(value);
    return true;
}

bool uintToString(std::uint32_t value, std::string& text) {
    text = std::to_string(value);
    return true;
}

bool doubleToString(double value, std::string& text) {
    text = decimalText(value);
    return true;
}

bool boolToString(bool value, std::string& text) {
    text = value ? "true" : "false";
    return true;
}

bool charToString(char value, std::string& text) {
    if (value == '\0') return false;
    text = value;
    return true;
}

bool stringToULong(const std::string& text, std::uint32_t& value) {
    const double number = leadingDecimal(text);
    value = std::abs(number) < 0x1p63 ? static_cast<std::uint32_t>(static_cast<std::int64_t>(number)) : 0;
    return true;
}

std::int32_t bytesToInt(const unsigned char* bytes, int count) {
    return static_cast<std::int32_t>(joinBytes(bytes, count, 4));
}

std::int64_t bytesToInt64(const unsigned char* bytes, int count) {
    return static_cast<std::int64_t>(joinBytes(bytes, count, 8));
}

void int64ToBytes(unsigned char* bytes, std::int64_t value, int count) {
    for (int i = 0; i < std::min(count, 8); ++i) {
        bytes[i] = static_cast<unsigned char>(static_cast<std::uint64_t>(value) >> (8 * i));
    }
}

}  // namespace quenor
