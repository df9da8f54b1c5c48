#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/thread/SleeperThread.h"
#include "vexcore/recording/AVConsumerManager.h"
#include "vexcore/recording/BackupServiceListener.h"
#include "vexcore/recording/RecordListeners.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {

/// All cameras that are recorded, and what they share: the disks, the threads that write, a clock that follows the
/// schedules, and whoever hears how it goes.
struct RecordedCameras {
    using Cameras = std::vector<std::shared_ptr<RecordedCamera>>;
    using Change = std::function<void(RecordReasons&)>;

    RecordedCameras();

    Cameras all() const;
    std::shared_ptr<RecordedCamera> find(const RecordInfo& info) const;
    std::shared_ptr<RecordedCamera> findOrAdd(const RecordInfo& info);
    void remove(const std::shared_ptr<RecordedCamera>& camera);
    /// Ends all recordings and waits until what came is stored, as far as the disks allow.
    void finish();

    void update(RecordedCamera& camera, const Change& change);
    /// All cameras of a device.
    void updateDevice(const char* deviceId, const Change& change);
    /// As IRecordStateListener tells it.
    int stateOf(const RecordedCamera& camera);

    std::atomic<int> mostCameras{32};
    std::size_t queueMemory = 0;         // for a camera's frames; 0: what so many cameras have
    std::atomic<int> speedThreshold{0};  // bytes a second, of all together; 0 is none

    RecordDirectories directories;
    BackupServiceManager backupServices{directories};
    BackupServiceListener backup;

    /// The backup hears all at once: an application's listeners may take long.
    struct Listeners : RecordListeners {
        explicit Listeners(BackupServiceListener& listener) : backup(listener) {}
        void onNoRoom(const RecordSource& source) override { backup.onNoRoom(source); }
        void postAlarm(const AlarmInfoEx& alarm) override;
        BackupServiceListener& backup;
    } listeners{backup};

private:
    std::int64_t followClock();
    std::int64_t measure(const Cameras& present);

    mutable std::mutex mutex_;  // for moments
    RecordThreads threads_;
    Cameras cameras_;
    std::int64_t lastMeasure_ = 0;  // for the clock's thread alone

public:
    // These stand last, since their threads use all of the above.
    AVConsumerManager consumers{[this] { return all(); }, listeners};
    quenor::SleeperThread clock{"RecordPolicyThread", [this] { return followClock(); }};
};

}  // namespace vexcore
