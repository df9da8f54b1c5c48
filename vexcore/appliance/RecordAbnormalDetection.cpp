#include "vexcore/appliance/RecordAbnormalDetection.h"

#include <algorithm>

#include "base/log/DebugPrinter.h"
#include "base/log/LogFileWriter.h"
#include "base/log/LogFolder.h"
#include "base/log/SystemCommand.h"

namespace vexcore {
namespace {

constexpr int Period = 5;  // seconds
constexpr int NothingYet = 0xFFFFFF;

}  // namespace

RecordAbnormalDetection::RecordAbnormalDetection(std::function<Statuses()> getStatuses)
    : getStatuses_(std::move(getStatuses)),
      thread_(
          [this] {
              if (!check()) quenor::runSystemCommand("/bin/cpDmesg.sh", {});
              return 0;
          },
          "detectRecordAbnormal") {
    thread_.setIdleTurns(Period);
}

bool RecordAbnormalDetection::check() {
    Statuses now = getStatuses_();
    if (now.empty()) return true;
    for (const RecordServiceStatus& status : now) {
        const bool hasWork = status.state != RecordServiceStatus::NoData && status.state != NothingYet;
        const bool stands = std::any_of(last_.begin(), last_.end(), [&](const RecordServiceStatus& before) {
            return before.deviceId == status.deviceId && before.cameraId == status.cameraId &&
                   before.steps == status.steps;
        });
        if (!hasWork || !stands) continue;
        const std::string text = "RecordDevice(" + status.deviceId + ", " + std::to_string(status.cameraId) +
                                 "), TimeOut " + std::to_string(Period) + "(s)";
        quenor::DebugPrinter::print(1, "%s\n", text.c_str());
        quenor::writeFileLog(quenor::logPath("RecordAbnormalDetection.log"), "RecordAbnormal", text, 1 << 20, 2);
        last_.clear();
        return false;
    }
    last_ = std::move(now);
    return true;
}

}  // namespace vexcore
