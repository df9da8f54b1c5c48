#pragma once

#include <compare>
#include <initializer_list>
#include <string>
#include <type_traits>

#include "base/text/Strings.h"

namespace quenor {

// How records are put in order: by their fields, the first one first.

template <class Value>
std::weak_ordering order(const Value& one, const Value& other) {
    if constexpr (std::is_arithmetic_v<Value>) {
        return std::weak_order(one, other);  // has a place for fractions that are no number
    } else {
        return one < other   ? std::weak_ordering::less
               : other < one ? std::weak_ordering::greater
                             : std::weak_ordering::equivalent;
    }
}

inline std::weak_ordering orderIgnoringCase(std::string one, std::string other) {
    return order(toLowerString(one), toLowerString(other));
}

/// Whether the first difference says so.
inline bool isBefore(std::initializer_list<std::weak_ordering> fields) {
    for (const std::weak_ordering field : fields) {
        if (field != 0) return field < 0;
    }
    return false;
}

}  // namespace quenor
