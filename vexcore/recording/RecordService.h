#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "vexcore/AVData.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/archive/RecordReason.h"
#include "vexcore/recording/FilingClock.h"
#include "vexcore/recording/RecordNotices.h"
#include "vexcore/recording/RecordServiceStatus.h"
#include "vexcore/recording/RecordThreads.h"
#include "vexcore/recording/TSFrameQueue.h"
#include "vexcore/recording/TSFrameQueueAlarm.h"

namespace vexcore {

class StoringJob;

/// Records one camera: keeps its last seconds and stores them while there is a reason. No call waits for a disk.
class RecordService {
public:
    /// What it borrows has to outlive the threads. So many bytes of frames may wait in any case. A program that wants
    /// the pictures of an MJPEG stream one by one says so, and gives directories for pictures; the library only
    /// records.
    RecordService(const RecordInfo& source, RecordDirectories& directories, RecordThreads& threads,
                  RecordNotices& notices, std::size_t memory = frameQueueMemorySize(32),
                  TSFrameQueue::Frames frames = TSFrameQueue::Frames::Packed);
    /// Ends the recording; the threads store the rest of it.
    ~RecordService();
    RecordService(const RecordService&) = delete;
    RecordService& operator=(const RecordService&) = delete;

    /// From one thread at a time. 0, or what the queue says of a frame that it refuses.
    int push(const AVData& frame) { return take(frame); }
    int push(const AVDataEX& frame) { return take(frame); }

    /// From one thread at a time. The camera is recorded while there are any; then the recording ends with what has
    /// come so far. What is recorded while it is locked makes no room for other recordings.
    void setReasons(const std::vector<RecordReason>& reasons, bool isLocked);
    /// How long before its first reason a recording begins.
    void setSecondsBefore(int seconds);
    /// The device has another address, which is part of its recordings' names.
    void setAddress(const std::string& ip);
    /// The device calls itself by another id than the camera's. It's recorded all the same.
    void tellOtherDevice(const std::string& id) const;
    /// The camera has gone, or is there again.
    void setLost(bool isLost);
    /// Chooses a file anew, on whatever disks there are now.
    void reopen();
    /// While its group's other disks fail or are too slow, as BackupServiceListener sees it.
    void recordToBackup(bool on);

    /// How the camera fares, as CameraRecording names it.
    int getState() const;
    RecordServiceStatus getStatus() const;

private:
    template <class Frame>
    int take(const Frame& frame);
    template <class Frame>
    int file(const Frame& frame);
    std::shared_ptr<StoringJob> job() const;

    FilingClock clock_;
    int daylightSaving_ = 0;  // of the last key picture
    TSFrameQueueAlarm overflow_;
    RecordThreads& threads_;
    mutable std::mutex mutex_;  // for a moment
    std::shared_ptr<StoringJob> job_;
    std::atomic<bool> hasReason_{false};
    std::vector<RecordReason> reasons_;  // for whoever sets them
};

}  // namespace vexcore
