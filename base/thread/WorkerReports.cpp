#include "base/thread/WorkerReports.h"

#include "base/ProgramDirectory.h"
#include "base/log/LogFileWriter.h"

namespace quenor {

void writeThreadException(const std::string& text) {
    writeFileLog(getProgramDirectory() + "ThreadException.log", "ThreadException", text, 10'240, 1);
}

void writeHeartbeatError(const std::string& text) {
    writeFileLog(getProgramDirectory() + "ThreadHeartBeatError.log", "heartbeatError", text, 10'240, 1);
}

void writeThreadCostTime(const std::string& text) {
    writeFileLog(getProgramDirectory() + "ThreadCostTime.log", "ThreadCostTime", text, 102'400, 1);
}

}  // namespace quenor
