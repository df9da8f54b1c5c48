#include "base/thread/SafePointerReport.h"

#include "base/log/DebugPrinter.h"
#include "base/thread/QNRuntimeError.h"

namespace quenor {

void reportSafePointer(const std::string& type, const char* message) {
    const std::string text = "SafePointer Report:" + type + " " + message;
    DebugPrinter::print(1, "%s\n", text.c_str());
    throw QNRuntimeError(text);
}

}  // namespace quenor
