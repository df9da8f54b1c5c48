#include "base/log/DebugPrinter.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace quenor {

DebugPrintSettings::DebugPrintSettings() {
    if (const char* level = std::getenv("VEXCORE_DEBUG")) level_ = std::atoi(level);
}

DebugPrintSettings& DebugPrintSettings::instance() {
    static DebugPrintSettings settings;
    return settings;
}

bool DebugPrinter::isOn(int level) {
    const DebugPrintSettings& settings = DebugPrintSettings::instance();
    return settings.isEnabled() && settings.getLevel() >= level;
}

int DebugPrinter::print(int level, const char* format, ...) {
    if (!isOn(level)) return 0;
    char text[2048];
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    if (length <= 0) return length;
    if (const auto sink = DebugPrintSettings::instance().getSink()) {
        sink(text);
    } else {
        std::fputs(text, stderr);
    }
    return length < static_cast<int>(sizeof text) ? length : -1;
}

}  // namespace quenor
