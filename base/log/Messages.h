#pragma once

#include <string>

namespace quenor {

// Lines for whoever looks for a fault, with time, place and thread. They appear at level 3 of the debug printer.

void debugMessage(const std::string& text, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void errorMessage(const std::string& text, const char* file = __builtin_FILE(), int line = __builtin_LINE());

/// `SourceLocation().format("%d bytes", n)` is a debugMessage made like printf does it, of 1024 characters at most.
class SourceLocation {
public:
    explicit SourceLocation(const char* file = __builtin_FILE(), int line = __builtin_LINE())
        : file_(file), line_(line) {}
    __attribute__((format(printf, 2, 3))) void format(const char* format, ...) const;

private:
    const char* file_;
    int line_;
};

}  // namespace quenor
