#include "dictionary/engine/Value.h"

#include <algorithm>
#include <limits>
#include <set>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/text/Numbers.h"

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

bool isWord(std::string_view text, std::string_view word) {
    return std::equal(text.begin(), text.end(), word.begin(), word.end(),
                      [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a - 'A' + 'a' : a) == b; });
}

/// Narrow fields keep the low bits of the number, as devices do: port 70000 is 4464.
template <class Value>
Value fromText(const std::string& text) {
    if constexpr (std::is_same_v<Value, std::string>) {
        return text;
    } else if constexpr (std::is_same_v<Value, bool>) {
        return isWord(text, "true");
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
    withType(field.kind == Kind::csv ? field.item : field.kind, [&]<class Value>(Value) {
        if (field.kind != Kind::csv) {
            Value& member = *static_cast<Value*>(value);
            if (field.width == 0 || text.size() < field.width) {
                member = fromText<Value>(text);
            } else if (field.cut) {
                member = fromText<Value>(text.substr(0, field.width - 1u));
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

void appendValue(const std::string& text, const Field& field, void* list) {
    if (field.kind == Kind::valueSet) {
        static_cast<std::set<std::string>*>(list)->insert(text);
        return;
    }
    if (field.item != Kind::text && field.item != Kind::boolean && !beginsWithNumber(text)) return;
    withType(field.item,
             [&]<class Value>(Value) { static_cast<std::vector<Value>*>(list)->push_back(fromText<Value>(text)); });
}

void clearValues(void* list, const Field& field) {
    if (field.kind == Kind::valueSet) return static_cast<std::set<std::string>*>(list)->clear();
    withType(field.item, [&]<class Value>(Value) { static_cast<std::vector<Value>*>(list)->clear(); });
}

}  // namespace quenor
