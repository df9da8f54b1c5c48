#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "base/thread/GThread.h"
#include "platform/TimeUnits.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/recording/BackupServiceManager.h"

namespace vexcore {

/// Has cameras recorded onto their group's backup disk while its other disks fail, are too slow or have no room for
/// them, and brings that home afterwards. Each second it asks the disks how they are; it hears which cameras' pictures
/// are refused. It is started when an application names a disk for backups.
class BackupServiceListener : public IAlarmListenerEx {
public:
    /// What it asks and tells the recordings. It tells each one again and again, as cameras are closed and opened anew.
    struct Recordings {
        std::function<bool(const RecordSource&)> isRecorded;
        std::function<void(const RecordSource&, bool on)> recordToBackup;
    };
    BackupServiceListener(RecordDirectories& directories, BackupServiceManager& services, Recordings recordings);
    ~BackupServiceListener() override { stop(); }

    bool start() { return thread_.start(); }
    void stop() {
        thread_.stop();
        cameras_.clear();
    }

    /// Hears that a camera's queue was full: its disk is too slow, or gone.
    int onAlarm(const AlarmInfoEx& alarm) override;
    /// The disks that a camera is recorded onto have no room for it.
    void onNoRoom(const RecordSource& source);

    /// What its thread does each second. The time is in microseconds of a clock that never jumps.
    void turn(std::int64_t now);

private:
    /// The disks of a group that are for backups, or those that aren't.
    struct Place {
        RecordDirectory::Condition best = RecordDirectory::Condition::Failed;
        bool isBeginning = false;  // one of them hasn't said yet how it is
        bool hasRoom = false;      // that costs no recording
        void add(const RecordDirectory& directory);
        /// Whether a camera finds some there. One that is recorded in a cycle makes it.
        bool hasRoomFor(const SourcePolicy& policy) const { return hasRoom || policy.isCycle; }
    };
    struct Group {
        Place ordinary, backup;
        bool hasNews = false;  // a backup disk works again, and may hold more
    };
    static constexpr std::int64_t ShortestBackup = 120 * quenor::Second, LongestVain = quenor::MicrosecondsPerHour;
    struct Camera {
        bool isAway = false;                  // recorded onto the backup disk
        bool isHome = false;                  // what was recorded there is home, or on its way
        std::int64_t since = 0;               // it last went from one disk to another
        std::int64_t stay = 0;                // on the backup disk, until the others may make room for it
        std::int64_t refused = -LongestVain;  // by the backup disk, which had no room for it
    };
    using CameraName = std::pair<std::string, int>;
    struct Refusals {
        std::set<CameraName> late, withoutRoom;
    };
    /// What counts for one camera in a turn.
    struct Moment {
        const SourcePolicy& policy;
        const Group& group;
        bool isLate = false, lacksRoom = false;
        std::int64_t now = 0;
    };

    std::map<int, Group> look();
    static bool leaves(const Camera& camera, const Moment& moment);
    static bool isRefused(const Camera& camera, const Moment& moment);
    static bool returns(const Camera& camera, const Moment& moment);
    static std::int64_t stayOf(const Camera& camera, const Moment& moment);
    void follow(Camera& camera, const Moment& moment);

    RecordDirectories& directories_;
    BackupServiceManager& services_;
    const Recordings recordings_;

    std::mutex mutex_;   // for moments
    Refusals refusals_;  // since the last turn

    // The thread's alone.
    std::set<std::string> backups_;  // the roots of those that worked at the last turn
    std::map<CameraName, Camera> cameras_;

    quenor::GThread thread_;  // last, so that it ends before what it uses
};

}  // namespace vexcore
