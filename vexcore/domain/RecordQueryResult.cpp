#include "vexcore/RecordQueryResult.h"

#include <algorithm>

#include "vexcore/domain/TimeForms.h"

namespace vexcore {
namespace {

constexpr std::int64_t gap = 3;  // seconds: spans that are nearer to each other are one

/// Puts a span in its place in an ascending list. It takes in the spans that it overlaps, and those with the same flags
/// that it nearly touches. The flags and the encoder stay its own.
void merge(RecordTimeSegment span, std::vector<RecordTimeSegment>& spans) {
    const auto isBefore = [&](const RecordTimeSegment& other) {
        return std::int64_t(span.getRecordBeginTime()) - other.getRecordEndTime() >= gap;
    };
    auto place = std::find_if(spans.rbegin(), spans.rend(), [&](const RecordTimeSegment& other) {
                     return std::int64_t(span.getRecordBeginTime()) - other.getRecordEndTime() > gap;
                 }).base();
    while (place != spans.end()) {
        const std::int64_t behind = std::int64_t(place->getRecordBeginTime()) - span.getRecordEndTime();
        const bool hasSameFlags = place->getRecordLockFlag() == span.getRecordLockFlag() &&
                                  place->getRecordAlarmFlag() == span.getRecordAlarmFlag();
        if (behind >= gap || (behind >= 0 && !hasSameFlags)) break;
        const bool overlaps = place->getRecordEndTime() > span.getRecordBeginTime();
        if (isBefore(*place) || (!overlaps && !hasSameFlags)) {
            ++place;
            continue;
        }
        span.setRecordBeginTime(std::min(span.getRecordBeginTime(), place->getRecordBeginTime()));
        span.setRecordEndTime(std::max(span.getRecordEndTime(), place->getRecordEndTime()));
        span.setRecordDataLength(span.getRecordDataLength() + place->getRecordDataLength());
        place = spans.erase(place);
    }
    std::uint32_t begin = span.getRecordBeginTime(), end = span.getRecordEndTime();
    TimeStruct beginTime, endTime;
    syncTimeWithTimeStruct(begin, beginTime);
    syncTimeWithTimeStruct(end, endTime);
    span.setStructRecordBeginTime(beginTime);
    span.setStructRecordEndTime(endTime);
    spans.insert(place, span);
}

}  // namespace

RecordTimeSegment::RecordTimeSegment(std::uint32_t begin, std::uint32_t end, bool locked, std::uint64_t length,
                                     bool alarm)
    : RecordBeginTime_(begin),
      RecordEndTime_(end),
      RecordLockFlag_(locked),
      RecordAlarmFlag_(alarm),
      RecordDataLength_(length) {}

RecordQueryResult::RecordQueryResult(const char* deviceId, const char* deviceIp, int cameraId) : CameraID_(cameraId) {
    setDeviceID(deviceId);
    setDeviceIP(deviceIp);
}

void RecordQueryResult::addRecordTimeSegment(const vexcore::RecordTimeSegment& segment) {
    RecordTimeSegment_.push_back(segment);
}

void RecordQueryResult::addNextDateSegmentList(const std::vector<vexcore::RecordTimeSegment>& next) {
    if (next.empty()) return;
    merge(next.front(), RecordTimeSegment_);
    RecordTimeSegment_.insert(RecordTimeSegment_.end(), next.begin() + 1, next.end());
}

}  // namespace vexcore
