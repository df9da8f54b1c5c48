#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/thread/GThread.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/recording/BackupServiceManager.h"

namespace vexcore {

/// Has cameras recorded onto their group's backup disk while its other disks fail or are too slow, and brings that home
/// afterwards. It hears how the disks are, and which cameras' pictures are refused for want of room. An application
/// starts it by naming a disk for backups.
class BackupServiceListener : public IAlarmListenerEx {
public:
    /// What it asks and tells the recordings. It tells each one again and again, as cameras are closed and opened anew.
    struct Recordings {
        std::function<bool(const RecordSource&)> isRecorded;
        std::function<void(const RecordSource&, bool on)> recordToBackup;
    };
    BackupServiceListener(RecordDirectories& directories, BackupServiceManager& services, Recordings recordings);
    ~BackupServiceListener() override { stop(); }

    /// Only these disks count from now on. True when one of them is for backups.
    bool follow(const std::vector<DirectorySettings>& disks);
    bool start() { return thread_.start(); }
    void stop() {
        thread_.stop();
        cameras_.clear();
    }

    /// As it was told, since an AlarmInfoEx has no room for the names of some disks.
    void onDisk(const StorageListener::DiskAlarm& alarm);
    /// Hears that a camera's queue was full: its disk is too slow, or gone.
    int onAlarm(const AlarmInfoEx& alarm) override;

    /// What its thread does each second. The time is in microseconds of a clock that never jumps.
    void turn(std::int64_t now);

private:
    struct Place {
        std::string diskName;
        int group = 0;
        bool isBackup = false;
        bool isUsable = false;
    };
    struct Group {
        bool hasOrdinary = false;
        bool hasBackup = false;
        bool hasNews = false;  // a disk of it works again
    };
    struct Camera {
        bool isAway = false;     // recorded onto the backup disk
        bool isHome = false;     // what was recorded there is home, or on its way
        std::int64_t since = 0;  // it last went from one disk to another
    };
    using CameraName = std::pair<std::string, int>;

    void follow(Camera& camera, const RecordSource& source, const Group& group, bool isLate, std::int64_t now);

    RecordDirectories& directories_;
    BackupServiceManager& services_;
    const Recordings recordings_;

    std::mutex mutex_;  // for moments
    std::vector<Place> places_;
    std::set<int> news_;                    // groups in which a disk works again, since the last turn
    std::set<CameraName> late_;             // whose pictures were refused since then
    std::map<CameraName, Camera> cameras_;  // the thread's alone

    quenor::GThread thread_;  // last, so that it ends before what it uses
};

}  // namespace vexcore
