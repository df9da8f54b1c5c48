#include "dictionary/engine/Value.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <optional>
#include <set>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/text/Encoding.h"
#include "base/text/Numbers.h"
#include "base/text/Strings.h"
#include "base/time/DateTime.h"
#include "platform/TimeUnits.h"

namespace quenor {
namespace {

std::string toText(const std::string& value) { return value; }
std::string toText(bool value) { return value ? "true" : "false"; }

template <class Number>
std::string toText(Number value) {
    if constexpr (std::is_floating_point_v<Number>) {
        return decimalText(value);
    } else {
        return std::to_string(value);
    }
}

/// Nothing for what is no time; all zeros are 0.
std::optional<std::uint32_t> digitsToSeconds(std::string_view text) {
    if (text.size() < 14 || text.find_first_not_of("0123456789") < 14) return {};
    const auto part = [text](std::size_t from, std::size_t length) {
        return leadingInt(std::string(text.substr(from, length)));
    };
    if (text.substr(0, 14).find_first_not_of('0') == std::string_view::npos) return 0;
    const std::chrono::year_month_day date(std::chrono::year(part(0, 4)),
                                           std::chrono::month(static_cast<unsigned>(part(4, 2))),
                                           std::chrono::day(static_cast<unsigned>(part(6, 2))));
    const int hour = part(8, 2), minute = part(10, 2), second = part(12, 2);
    if (!date.ok() || hour > 23 || minute > 59 || second > 60) return {};
    const std::int64_t seconds = std::chrono::seconds(std::chrono::sys_days(date).time_since_epoch()).count() +
                                 hour * SecondsPerHour + minute * 60 + second;
    if (seconds < 0 || seconds > std::numeric_limits<std::uint32_t>::max()) return {};
    return static_cast<std::uint32_t>(seconds);
}

/// Narrow fields keep the low bits of the number, as devices do: port 70000 is 4464.
template <class Value>
Value fromText(const std::string& text) {
    if constexpr (std::is_same_v<Value, std::string>) {
        return text;
    } else if constexpr (std::is_same_v<Value, bool>) {
        return equalsIgnoreCase(text, "true");
    } else if constexpr (std::is_same_v<Value, float>) {
        constexpr double limit = std::numeric_limits<float>::max();
        return static_cast<float>(std::clamp(leadingDecimal(text), -limit, limit));
    } else if constexpr (std::is_same_v<Value, double>) {
        return leadingDecimal(text);
    } else if constexpr (std::is_same_v<Value, std::uint64_t>) {
        return leadingUnsigned(text);
    } else if constexpr (std::is_same_v<Value, std::int64_t>) {
        return leadingInteger(text);
    } else if constexpr (std::is_same_v<Value, std::uint32_t>) {
        constexpr std::int64_t most = std::numeric_limits<std::uint32_t>::max();
        return static_cast<std::uint32_t>(std::clamp<std::int64_t>(leadingInteger(text), -most - 1, most));
    } else {
        return static_cast<Value>(leadingInt(text));
    }
}

template <class Value>
std::string joined(const std::vector<Value>& list) {
    std::string text;
    for (const Value& value : list) text += (text.empty() ? "" : ",") + toText(value);
    return text;
}

template <class Value>
std::vector<Value> split(std::string_view text) {
    std::vector<Value> list;
    if (text.empty()) return list;
    for (std::size_t comma = 0;; text.remove_prefix(comma + 1)) {
        comma = text.find(',');
        list.push_back(fromText<Value>(std::string(text.substr(0, comma))));
        if (comma == std::string_view::npos) break;
    }
    return list;
}

}  // namespace

std::string valueToText(const void* value, const Field& field) {
    if (field.kind == Kind::time) return secondsToString(*static_cast<const std::uint32_t*>(value));
    std::string text;
    withType(field.kind == Kind::csv ? field.item : field.kind, [&]<class Value>(Value) {
        if (field.kind != Kind::csv) {
            text = toText(*static_cast<const Value*>(value));
        } else if constexpr (!std::is_same_v<Value, bool>) {
            text = joined(*static_cast<const std::vector<Value>*>(value));
        }
    });
    return text;
}

void textToValue(const std::string& text, const Field& field, void* value) {
    if (field.kind == Kind::boolean) {  // another word says as little as a missing one
        *static_cast<bool*>(value) =
            equalsIgnoreCase(text, "true") || (field.absent != 0 && !equalsIgnoreCase(text, "false"));
        return;
    }
    if (field.kind == Kind::time) {
        if (const auto seconds = digitsToSeconds(text)) *static_cast<std::uint32_t*>(value) = *seconds;
        return;
    }
    withType(field.kind == Kind::csv ? field.item : field.kind, [&]<class Value>(Value) {
        if (field.kind != Kind::csv) {
            Value& member = *static_cast<Value*>(value);
            if (field.width == 0 || text.size() < field.width) {
                member = fromText<Value>(text);
            } else if (field.cut) {
                member = fromText<Value>(cutText(text, field.width - 1u));
            }
        } else if constexpr (!std::is_same_v<Value, bool>) {
            *static_cast<std::vector<Value>*>(value) = split<Value>(text);
        }
    });
}

void setAbsent(const Field& field, void* value) {
    textToValue(field.absent == 0 ? std::string() : std::to_string(field.absent), field, value);
}

void forEachValue(const void* list, const Field& field, const std::function<void(const std::string&)>& take) {
    if (field.kind == Kind::valueSet) {
        for (const std::string& value : *static_cast<const std::set<std::string>*>(list)) take(value);
        return;
    }
    withType(field.item, [&]<class Value>(Value) {
        for (const Value& value : *static_cast<const std::vector<Value>*>(list)) take(toText(value));
    });
}

bool appendValue(const std::string& text, const Field& field, void* list) {
    if (field.kind == Kind::valueSet) {
        static_cast<std::set<std::string>*>(list)->insert(text);
        return true;
    }
    if (field.item != Kind::text && field.item != Kind::boolean && !beginsWithNumber(text)) return false;
    withType(field.item,
             [&]<class Value>(Value) { static_cast<std::vector<Value>*>(list)->push_back(fromText<Value>(text)); });
    return true;
}

void clearValues(void* list, const Field& field) {
    if (field.kind == Kind::valueSet) return static_cast<std::set<std::string>*>(list)->clear();
    withType(field.item, [&]<class Value>(Value) { static_cast<std::vector<Value>*>(list)->clear(); });
}

}  // namespace quenor
