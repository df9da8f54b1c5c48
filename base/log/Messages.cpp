#include "base/log/Messages.h"

#include <cstdarg>
#include <cstdio>

#include "base/log/DebugPrinter.h"
#include "base/time/DateTime.h"
#include "platform/Thread.h"

namespace quenor {
namespace {

void print(const char* kind, const std::string& text, const char* file, int line) {
    if (!DebugPrinter::isOn(3)) return;
    DebugPrinter::print(3, "%s message(%s),%s in:%s line:%d,threadId=%d\n", kind, currentTimeText().c_str(),
                        text.c_str(), file, line, Thread::currentId());
}

}  // namespace

void debugMessage(const std::string& text, const char* file, int line) { print("Debug", text, file, line); }
void errorMessage(const std::string& text, const char* file, int line) { print("Error", text, file, line); }

void SourceLocation::format(const char* format, ...) const {
    char buffer[1025];
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(buffer, sizeof buffer, format, arguments);
    va_end(arguments);
    std::string text = length < static_cast<int>(sizeof buffer) ? buffer : "too many message, cannot print";
    if (text.size() > 1 && text.back() == '\n') text.pop_back();
    debugMessage(text, file_, line_);
}

}  // namespace quenor
