#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/thread/ListenerSlot.h"
#include "base/thread/SleeperThread.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/IDataResourceManager.h"
#include "vexcore/IRecordStateListener.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {

/// Asks an application for the frames of its cameras while they are wanted. As connecting may take long, nobody who
/// records waits for that.
class AVConsumerManager : private IAlarmListenerEx, private IRecordStateListener {
public:
    using Cameras = std::vector<std::shared_ptr<RecordedCamera>>;
    AVConsumerManager(std::function<Cameras()> getCameras, RecordNotices& notices)
        : getCameras_(std::move(getCameras)), notices_(notices) {}

    /// Borrowed; null is none. After this call the old one isn't called any more.
    void setDataResourceManager(IDataResourceManager* manager);
    /// Something else may be wanted now.
    void wake() { thread_.wake(); }
    /// The service has ended, and with it all recordings.
    void release();
    void stop() { thread_.stop(); }

    /// Why the camera isn't connected; 0 when it is, or nobody knows.
    int getSourceState(const RecordedCamera& camera);
    /// By device and camera.
    using SourceStates = std::map<std::pair<std::string, int>, int>;
    /// Why each camera that the application has isn't connected, or 0; nothing when it has no such list.
    std::optional<SourceStates> getSourceStateList();

private:
    /// A camera with what it was asked for.
    struct Source {
        std::shared_ptr<RecordedCamera> camera;
        std::shared_ptr<CMSRecorder> recorder;
        int demand = 0;
        std::string address;
        bool isAwaited = false, isRecorded = false, hasVideo = false, hasAudio = false;
    };
    std::int64_t work();
    void removeGone(const Cameras& present);
    void addNew(const Cameras& present);
    bool follow(Source& source);
    template <class Call>
    void call(Call call);

    int onAlarm(const AlarmInfoEx& alarm) override;
    int onRecordState(const char* deviceId, int cameraId, int state) override;

    const std::function<Cameras()> getCameras_;
    RecordNotices& notices_;
    quenor::ListenerSlot<IDataResourceManager> manager_;
    std::atomic<int> managers_{0};  // that there have been
    std::atomic<bool> isReleased_{false};

    // The thread's alone.
    int known_ = 0;  // the manager that was asked for them
    std::vector<Source> sources_;

    // Last, so that it ends before what it uses.
    quenor::SleeperThread thread_{"CaptureDataThread", [this] { return work(); }};
};

}  // namespace vexcore
