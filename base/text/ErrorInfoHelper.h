#pragma once

#include <string>

#include "platform/Export.h"

namespace quenor {

/// Tells what the negative result of a call means.
class VEXCORE_API ErrorInfoHelper {
public:
    ErrorInfoHelper() = default;
    ErrorInfoHelper(const ErrorInfoHelper&) = delete;
    ErrorInfoHelper& operator=(const ErrorInfoHelper&) = delete;

    /// The English text of a result, "Unknown Error." when there is none.
    std::string formatErrorInfo(int code) const;
};

}  // namespace quenor
