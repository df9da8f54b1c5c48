#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

/// A stretch of one recorded file in which nothing changes.
struct RecordRun {
    std::uint32_t begin = 0, end = 0;
    std::int64_t size = 0;
    AlarmMarks alarms;
    std::uint8_t encoderType = 255;
    bool isLocked = false;
};
using RecordRuns = std::vector<RecordRun>;

/// What was recorded on a day, in the order of its begin. Once read it stays in memory, and no index is read again
/// before it has changed. The timeline has to be that of one camera at one address.
std::shared_ptr<const RecordRuns> findRuns(const RecordTimeline& timeline, const std::string& day);

/// Reads what will most likely be searched before anybody asks for it: the last 15 days.
class RecentRuns {
public:
    /// May take long: reads those of one more camera, if it is time for it, until `goesOn` gives false.
    void readNext(const Disks& disks, const std::function<bool()>& goesOn);

private:
    std::vector<RecordSource> waiting_;
    std::size_t cameras_ = 0, segments_ = 0, logged_ = 0;  // of this round, and the segments of the last one
    std::int64_t nextRound_ = 0;                           // on the steady clock
};

}  // namespace vexcore
