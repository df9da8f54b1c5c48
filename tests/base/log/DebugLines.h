#pragma once

#include <mutex>
#include <string>

#include "base/log/DebugPrinter.h"

/// Catches what the debug printer says, up to a level, for as long as it lives.
class DebugLines {
public:
    explicit DebugLines(int level = 3) {
        text().clear();
        quenor::DebugPrintSettings::instance().setLevel(level);
        quenor::DebugPrintSettings::instance().setSink(keep);
    }
    ~DebugLines() {
        quenor::DebugPrintSettings::instance().setSink(nullptr);
        quenor::DebugPrintSettings::instance().setLevel(0);
    }
    DebugLines(const DebugLines&) = delete;
    DebugLines& operator=(const DebugLines&) = delete;

    std::string get() const {
        const std::lock_guard guard(mutex());
        return text();
    }

private:
    static void keep(const char* line) {
        const std::lock_guard guard(mutex());
        text() += line;
    }
    static std::string& text() {
        static std::string lines;
        return lines;
    }
    static std::mutex& mutex() {
        static std::mutex one;
        return one;
    }
};
