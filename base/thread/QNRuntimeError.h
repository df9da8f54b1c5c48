#pragma once

#include <exception>
#include <string>
#include <utility>

#include "platform/Export.h"

namespace quenor {

/// Thrown when the base library is misused.
class VEXCORE_API QNRuntimeError : public std::exception {
public:
    explicit QNRuntimeError(const char* message) : message_(message ? message : "") {}
    explicit QNRuntimeError(std::string message) : message_(std::move(message)) {}

    const char* what() const noexcept override { return message_.c_str(); }

private:
    std::string message_;
};

}  // namespace quenor
