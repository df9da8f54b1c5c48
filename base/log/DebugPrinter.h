#pragma once

#include <atomic>

#include "platform/Export.h"

namespace quenor {

/// Decides which diagnostic lines are printed: silent by default. A program sets the level, or the environment
/// variable VEXCORE_DEBUG does (1 failures, 2 notices, 3 traces).
class VEXCORE_API DebugPrintSettings {
public:
    static DebugPrintSettings& instance();

    void setEnabled(bool enabled) { enabled_ = enabled; }
    bool isEnabled() const { return enabled_; }
    void setLevel(int level) { level_ = level; }
    int getLevel() const { return level_; }

    /// Where the lines go; null is standard error. Tests catch them with it.
    using Sink = void (*)(const char* text);
    void setSink(Sink sink) { sink_ = sink; }
    Sink getSink() const { return sink_; }

private:
    DebugPrintSettings();

    std::atomic<bool> enabled_{true};
    std::atomic<int> level_{0};
    std::atomic<Sink> sink_{nullptr};
};

/// The one way out for diagnostic lines.
class VEXCORE_API DebugPrinter {
public:
    /// Whether lines of that level are printed, for those that cost something to make.
    static bool isOn(int level);
    /// Prints at most 2047 characters. The result is the number of characters, 0 when the level is off, -1 when cut.
    __attribute__((format(printf, 2, 3))) static int print(int level, const char* format, ...);
};

}  // namespace quenor
