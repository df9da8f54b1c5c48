#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/log/RotatingFile.h"

namespace quenor {

/// Writes entries of the form "time,[module] message" to a log file, one a line.
class LogFileWriter {
public:
    /// Entries before this call are only reported to the debug printer.
    LogFileWriter& configure(const std::string& path, std::int64_t maxSize, int fileCount);

    void write(const std::string& module, const std::string& message) const;
    void writeWithTime(const std::string& module, const std::string& message, const std::string& timeText) const;
    /// The form "[time] [file(line)] [module] message"; of the source file its name without folders.
    void logWithSource(const std::string& sourceFile, int line, const std::string& module,
                       const std::string& message) const;

private:
    void append(const std::string& entry) const;

    std::optional<RotatingFile> file_;
};

// One entry without a writer of one's own, in each of the three forms. The kit calls the first one; the others, and the
// log of bugs, are for programs that are built in this house.

void writeFileLog(const std::string& path, const std::string& module, const std::string& message, std::int64_t maxSize,
                  int fileCount);
void writeFileLogWithTime(const std::string& path, const std::string& module, const std::string& message,
                          std::int64_t maxSize, int fileCount, const std::string& timeText);
void writeSourceFileLog(const std::string& path, const std::string& sourceFile, int line, const std::string& module,
                        const std::string& message, std::int64_t maxSize, int fileCount);

/// Something that must not happen: an entry in "RecordBug.log" with the caller's place.
void writeBugLog(const std::string& message, const char* sourceFile = __builtin_FILE(), int line = __builtin_LINE());

/// The part of a path behind its last slash or backslash.
std::string fileNameOf(const std::string& path);

}  // namespace quenor
