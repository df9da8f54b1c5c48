#pragma once

#include <cstdint>
#include <string>

#include "base/log/RotatingFile.h"

namespace quenor {

/// Takes messages from its own level on: 1 DEBUG, 2 INFO, 3 WARN, 4 ERROR.
class Logger {
public:
    virtual ~Logger() = default;
    virtual void log(const std::string& message, int level) = 0;
    int getLevel() const { return level_; }

private:
    int level_ = 1;
};

/// A log file with the level in each entry: "Wed May  1 12:00:00 2024,[WARN] message". For a program that keeps a log
/// of its own; the kit's own lines go through ModuleLog.
class SimpleFileLogger : public Logger {
public:
    explicit SimpleFileLogger(const std::string& path) : file_{path} {}

    void log(const std::string& message, int level) override;
    void setMaxSize(std::int64_t bytes) { file_.maxSize = bytes; }
    void setFileCount(int count) { file_.fileCount = count; }

private:
    RotatingFile file_;
};

}  // namespace quenor
