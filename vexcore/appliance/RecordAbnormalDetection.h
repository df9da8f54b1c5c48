#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/thread/GThread.h"
#include "vexcore/recording/RecordServiceStatus.h"

namespace vexcore {

/// Notices when a recording that has work to do does nothing for five seconds, writes that to a log and keeps the
/// kernel's messages, which may say why. For the program of a recorder that has "/bin/cpDmesg.sh", which would start it
/// with what each RecordService::getStatus tells; nothing here does.
class RecordAbnormalDetection {
public:
    using Statuses = std::vector<RecordServiceStatus>;
    explicit RecordAbnormalDetection(std::function<Statuses()> getStatuses);
    ~RecordAbnormalDetection() { stop(); }

    bool start() { return thread_.start(); }
    void stop() { thread_.stop(); }

    /// Compares with the last time. False when a recording stands still.
    bool check();

private:
    const std::function<Statuses()> getStatuses_;
    Statuses last_;
    quenor::GThread thread_;
};

}  // namespace vexcore
