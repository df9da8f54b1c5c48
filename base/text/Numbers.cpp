#include "base/text/Numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace quenor {
namespace {

/// Without the blanks before the number and the plus sign that std::from_chars doesn't take.
std::string_view numberPart(std::string_view text) {
    text.remove_prefix(std::min(text.size(), text.find_first_not_of(" \t\r\n\v\f")));
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

/// Of a number beyond the range of a double: whether it is too small, not too large.
bool isTiny(std::string_view text) {
    const std::size_t exponent = text.find_first_of("eE");
    if (exponent != text.npos) return text.substr(exponent + 1).starts_with('-');
    return text.find('.') < text.find_first_of("123456789");
}

template <class Number>
Number leading(std::string_view text) {
    text = numberPart(text);
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc::result_out_of_range) return value;
    return text.starts_with('-') ? std::numeric_limits<Number>::lowest() : std::numeric_limits<Number>::max();
}

}  // namespace

std::int64_t leadingInteger(std::string_view text) { return leading<std::int64_t>(text); }

std::uint64_t leadingUnsigned(std::string_view text) {
    if (numberPart(text).starts_with('-')) return static_cast<std::uint64_t>(leadingInteger(text));
    return leading<std::uint64_t>(text);
}

double leadingDecimal(std::string_view text) {
    const double value = leading<double>(text);
    if (value != value) return 0;
    return std::abs(value) == std::numeric_limits<double>::max() && isTiny(text) ? 0 : value;
}

std::int32_t leadingInt(std::string_view text) {
    using Limits = std::numeric_limits<std::int32_t>;
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(leadingInteger(text), Limits::min(), Limits::max()));
}

bool beginsWithNumber(std::string_view text) {
    text = numberPart(text);
    if (text.starts_with('-')) text.remove_prefix(1);
    if (text.starts_with('.')) text.remove_prefix(1);
    return !text.empty() && text[0] >= '0' && text[0] <= '9';
}

std::string decimalText(double value) {
    char buffer[std::numeric_limits<double>::max_exponent10 + 10];
    const auto [end, error] = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, 6);
    return std::string(buffer, end);
}

}  // namespace quenor
