#pragma once

#include <cstdint>
#include <string>

#include "base/log/LogFileWriter.h"

namespace quenor {

/// The log of one part of a program, "<name>.log" in the log folder. A tag of text and number in each entry tells which
/// object wrote it. Results: 0, or -1 when nothing was written.
class ModuleLog {
public:
    void init(const std::string& name, const std::string& idText, int id, std::int64_t maxSize, int fileCount);

    int log(const std::string& message) const;
    int logResult(int result, const std::string& message) const;
    /// Leaves out an entry with the id and result of the last one, and time-outs (Result::NothingReceived). For one
    /// thread.
    int logResultOnce(int id, int result, const std::string& message);

    const std::string& getName() const { return name_; }

private:
    int write(const std::string& text) const;

    std::string name_ = "NULL";
    std::string tag_;
    bool ready_ = false;
    LogFileWriter writer_;
    int lastId_ = -1;
    int lastResult_ = -1;
};

}  // namespace quenor
