#pragma once

#include <set>
#include <string>
#include <utility>
#include <vector>

#include "vexcore/playback/RecordTimeline.h"

namespace vexcore {

/// What somebody looks for among recordings.
struct RecordQuery {
    CameraChoice cameras = {};
    TimeSpan time = {};
    std::int64_t precision = 4;  // seconds of a gap that don't matter; a day or more asks for days only
    std::int64_t interval = 0;   // how long a segment may get; 0 is any
    bool onlyAlarms = false;
    bool onlyLocked = false;
    std::vector<std::pair<int, int>> alarms = {};  // major and minor types; none is any
};

struct RecordSegment {
    std::int64_t begin = 0;
    std::int64_t end = 0;
    bool isLocked = false;
    bool isAlarm = false;
    std::int64_t size = 0;
    int encoderType = 255;
};

/// What was recorded of one camera at one address.
struct RecordFindings {
    RecordSource source;
    std::vector<RecordSegment> segments;
};

// Each gives 0 or a record code. A disk that is down hides only what lies on it: Result::RecordDiskUnknown comes when
// none is left. But who finds nothing hears whether there is something that can't be read now.

int searchRecords(const Disks& disks, const RecordQuery& query, std::vector<RecordFindings>& found);
/// The days on which something of the cameras was recorded.
int searchDays(const Disks& disks, const CameraChoice& cameras, const TimeSpan& time, std::set<std::string>& days);
/// The days on which a camera was recorded, and how many files that made.
struct RecordCounts {
    std::set<std::string> days;
    int files = 0;
};
/// From one day to another, both included; an empty one is any. Result::RecordIoError when something couldn't be read;
/// the rest is counted nevertheless.
int countRecords(const Disks& disks, const CameraChoice& cameras, RecordCounts& counts,
                 const std::string& firstDay = "", const std::string& lastDay = "");

/// A camera whose recordings are kept for some days, and on how many days it was recorded that are over.
struct KeptCamera {
    std::string deviceId;
    int camera = 0;
    int keepDays = 0;
    int outdatedDays = 0;
};
/// Counts them. Days to come are over, too, as the clock was wrong. Whoever looks after shares calls it, nobody here
/// does.
int countOutdatedDays(const Disks& disks, std::int64_t now, std::vector<KeptCamera>& cameras);
/// The cameras that were recorded on a day.
int searchCameras(const Disks& disks, const std::string& day, std::vector<RecordSource>& cameras);
/// When the first and the last recording of a camera were made.
int searchLimits(const Disks& disks, const CameraChoice& camera, std::int64_t& first, std::int64_t& last);
/// Every camera that was ever recorded, with its last address and the time when its last file began.
int searchHistory(const Disks& disks, std::vector<std::pair<RecordSource, std::int64_t>>& cameras);

}  // namespace vexcore
