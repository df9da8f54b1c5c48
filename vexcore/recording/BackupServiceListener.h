#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "base/thread/GThread.h"
#include "vexcore/recording/BackupServiceManager.h"
#include "vexcore/storage/TSFrameQueueAlarm.h"

namespace vexcore {

/// Decides when a camera is to be recorded onto its group's backup disk, and when that comes home: it hears how the
/// disks are, and which cameras' pictures are refused for want of room. Nothing in the library starts it.
class BackupServiceListener : public IAlarmListenerEx {
public:
    /// What it asks and tells the recordings; RecordService has the second one.
    struct Recordings {
        std::function<bool(const RecordSource&)> isRecorded;
        std::function<void(const RecordSource&, bool on)> recordToBackup;
    };
    BackupServiceListener(RecordDirectories& directories, BackupServiceManager& services, Recordings recordings);
    ~BackupServiceListener() override { stop(); }

    bool start() { return thread_.start(); }
    void stop() { thread_.stop(); }

    /// Alarms of disks (major type 4) and of full queues (major type 5); others are ignored.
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
    enum class State { Ready, Recording, Stopped };  // the recording onto the backup disk
    struct Camera {
        RecordSource source;
        int group = 0;
        State state = State::Ready;
        std::int64_t since = 0;
    };

    void onDiskAlarm(const AlarmInfoEx& alarm);
    void onQueueAlarm(const AlarmInfoEx& alarm);
    bool note(const Place& fresh);
    bool hasUsable(int group, bool isBackup) const;
    bool advance(Camera& camera, std::int64_t now);

    RecordDirectories& directories_;
    BackupServiceManager& services_;
    const Recordings recordings_;

    mutable std::mutex mutex_;
    std::vector<Place> places_;
    std::vector<Camera> arrived_;  // since the last turn
    std::vector<int> groupsToCopy_;
    std::vector<Camera> cameras_;  // the thread's alone

    quenor::GThread thread_;  // last, so that it ends before what it uses
};

}  // namespace vexcore
