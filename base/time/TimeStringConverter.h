#pragma once

#include <cstdint>
#include <string>

#include "base/time/DateTime.h"

namespace quenor {

/// Times as texts of digits: year, month, day, hour, minute, second, and milliseconds where asked for. A text that is
/// too short or holds anything but digits gives false; nothing but zeros is the time 0, "none".
class TimeStringConverter {
public:
    static bool toTime(const std::string& text, std::uint32_t& seconds);
    static bool toTimeMs(const std::string& text, std::uint64_t& milliseconds);
    static bool fromDateTime(const DateTime& time, std::uint32_t& seconds);
    static void toString(std::uint32_t seconds, std::string& text) { text = secondsToString(seconds); }
};

}  // namespace quenor
