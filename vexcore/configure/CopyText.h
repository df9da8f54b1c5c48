#pragma once

#include <cstddef>
#include <string_view>

#include "vexcore/Results.h"

namespace vexcore {

/// Hands a text out into an application's memory, with a zero byte behind it. Result::WrongLength when it doesn't fit,
/// with nothing changed.
inline int copyText(std::string_view text, char* to, int size, int& length) {
    if (size <= 0 || text.size() >= static_cast<std::size_t>(size)) return Result::WrongLength;
    length = static_cast<int>(text.copy(to, text.size()));
    to[length] = '\0';
    return 0;
}

}  // namespace vexcore
