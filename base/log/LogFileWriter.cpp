#include "base/log/LogFileWriter.h"

#include "base/log/DebugPrinter.h"
#include "base/log/LogFolder.h"
#include "base/time/DateTime.h"

namespace quenor {

LogFileWriter& LogFileWriter::configure(const std::string& path, std::int64_t maxSize, int fileCount) {
    file_ = RotatingFile{path, maxSize, fileCount};
    return *this;
}

void LogFileWriter::write(const std::string& module, const std::string& message) const {
    writeWithTime(module, message, currentTimeText());
}

void LogFileWriter::writeWithTime(const std::string& module, const std::string& message,
                                  const std::string& timeText) const {
    append(timeText + ",[" + module + "] " + message + "\n");
}

void LogFileWriter::logWithSource(const std::string& sourceFile, int line, const std::string& module,
                                  const std::string& message) const {
    append("[" + currentTimeText() + "] [" + fileNameOf(sourceFile) + "(" + std::to_string(line) + ")] [" + module +
           "] " + message + "\n");
}

void LogFileWriter::append(const std::string& entry) const {
    if (file_) {
        file_->append(entry);
    } else {
        DebugPrinter::print(3, "Logger is not inition,%s", entry.c_str());
    }
}

void writeFileLog(const std::string& path, const std::string& module, const std::string& message, std::int64_t maxSize,
                  int fileCount) {
    LogFileWriter().configure(path, maxSize, fileCount).write(module, message);
}

void writeFileLogWithTime(const std::string& path, const std::string& module, const std::string& message,
                          std::int64_t maxSize, int fileCount, const std::string& timeText) {
    LogFileWriter().configure(path, maxSize, fileCount).writeWithTime(module, message, timeText);
}

void writeSourceFileLog(const std::string& path, const std::string& sourceFile, int line, const std::string& module,
                        const std::string& message, std::int64_t maxSize, int fileCount) {
    LogFileWriter().configure(path, maxSize, fileCount).logWithSource(sourceFile, line, module, message);
}

void writeBugLog(const std::string& message, const char* sourceFile, int line) {
    const std::string text = message + " (" + sourceFile + ":" + std::to_string(line) + ")";
    writeFileLog(logPath("RecordBug.log"), "Bug", text.substr(0, 255), 102'400, 2);
}

std::string fileNameOf(const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); }

}  // namespace quenor
