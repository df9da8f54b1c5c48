#include "base/log/ModuleLog.h"

#include "base/Results.h"
#include "base/log/LogFolder.h"

namespace quenor {

void ModuleLog::init(const std::string& name, const std::string& idText, int id, std::int64_t maxSize, int fileCount) {
    name_ = name;
    tag_ = (idText + "_" + std::to_string(id)).substr(0, 127);
    writer_.configure(logPath(name + ".log"), maxSize, fileCount);
    ready_ = true;
}

int ModuleLog::log(const std::string& message) const { return write(message); }

int ModuleLog::logResult(int result, const std::string& message) const {
    return write("nRet:" + std::to_string(result) + " " + message);
}

int ModuleLog::logResultOnce(int id, int result, const std::string& message) {
    if ((id == lastId_ && result == lastResult_) || result == Result::NothingReceived) return -1;
    if (write(message + " nRet:" + std::to_string(result) + " ") != 0) return -1;
    lastId_ = id;
    lastResult_ = result;
    return 0;
}

int ModuleLog::write(const std::string& text) const {
    if (!ready_) return -1;
    writer_.write(name_, ("[" + tag_ + "] " + text).substr(0, 511));
    return 0;
}

}  // namespace quenor
