#pragma once

#include <string>

#include "platform/Export.h"

namespace quenor {

/// Prints a misuse of safe pointers to this type, and throws the text as a QNRuntimeError.
[[noreturn]] VEXCORE_API void reportSafePointer(const std::string& type, const char* message);

}  // namespace quenor
