#include "base/time/TimeStringConverter.h"

#include <charconv>

namespace quenor {
namespace {

constexpr std::size_t SecondsEnd = 14;
constexpr std::size_t MillisecondsEnd = 17;

bool startsWithDigits(const std::string& text, std::size_t count) {
    return text.size() >= count && text.find_first_not_of("0123456789") >= count;
}

int number(const std::string& text, std::size_t begin, std::size_t length) {
    int value = 0;
    std::from_chars(&text[begin], &text[begin] + length, value);
    return value;
}

std::uint32_t secondsOf(const std::string& text) {
    if (text.find_first_not_of('0') >= SecondsEnd) return 0;
    return makeTime(number(text, 0, 4), number(text, 4, 2), number(text, 6, 2), number(text, 8, 2), number(text, 10, 2),
                    number(text, 12, 2));
}

}  // namespace

bool TimeStringConverter::toTime(const std::string& text, std::uint32_t& seconds) {
    if (!startsWithDigits(text, SecondsEnd)) return false;
    seconds = secondsOf(text);
    return true;
}

bool TimeStringConverter::toTimeMs(const std::string& text, std::uint64_t& milliseconds) {
    if (!startsWithDigits(text, MillisecondsEnd)) return false;
    milliseconds = secondsOf(text) * std::uint64_t{1000} + number(text, SecondsEnd, 3);
    return true;
}

bool TimeStringConverter::fromDateTime(const DateTime& time, std::uint32_t& seconds) {
    seconds = dateTimeToSeconds(time);
    return true;
}

}  // namespace quenor
