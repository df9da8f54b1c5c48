#pragma once

#include <cstdint>
#include <string>

namespace quenor {

// Values and their texts, the same in every locale (Numbers.h tells how numbers are read). The result is false where a
// text or value has no other form; the output then stays. The kit calls a few of them, the rest is for programs that
// are built in this house.

bool stringToInt(const std::string& text, std::int32_t& value);
bool stringToUInt(const std::string& text, std::uint32_t& value);
bool stringToDouble(const std::string& text, double& value);
/// Reads "true" and "false" in any letter case.
bool stringToBool(const std::string& text, bool& value);
/// Reads a text of exactly one character.
bool stringToChar(const std::string& text, char& value);

bool intToString(std::int32_t value, std::string& text);
bool uintToString(std::uint32_t value, std::string& text);
/// With six decimals.
bool doubleToString(double value, std::string& text);
bool boolToString(bool value, std::string& text);
/// False for the character 0.
bool charToString(char value, std::string& text);

// A "long" of the protocol has 32 bits.
inline bool stringToLong(const std::string& text, std::int32_t& value) { return stringToInt(text, value); }
inline bool longToString(std::int32_t value, std::string& text) { return intToString(value, text); }
inline bool ulongToString(std::uint32_t value, std::string& text) { return uintToString(value, text); }
/// Reads a number with a fraction, drops the fraction and keeps the low 32 bits.
bool stringToULong(const std::string& text, std::uint32_t& value);

// Integers as bytes, the lowest first.
std::int32_t bytesToInt(const unsigned char* bytes, int count);
std::int64_t bytesToInt64(const unsigned char* bytes, int count);
void int64ToBytes(unsigned char* bytes, std::int64_t value, int count);

}  // namespace quenor
