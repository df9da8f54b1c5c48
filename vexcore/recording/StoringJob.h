#pragma once

#include <atomic>
#include <mutex>
#include <set>

#include "base/log/ModuleLog.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/IRecordStateListener.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/archive/EndingRecording.h"
#include "vexcore/recording/RecordNotices.h"
#include "vexcore/recording/RecordServiceStatus.h"
#include "vexcore/recording/RecordThreads.h"
#include "vexcore/recording/TSFrameQueue.h"
#include "vexcore/storage/RecordStorage.h"

namespace vexcore {

/// The threads' job for one camera: stores what its queue has for it. A write that fails is tried again after a second,
/// as long as the recording lasts and ten seconds more.
class StoringJob : public RecordJob, private HeldFrames {
public:
    StoringJob(const RecordInfo& source, RecordDirectories& directories, RecordNotices& notices, std::size_t memory,
               TSFrameQueue::Frames frames)
        : StoringJob(source, directories, notices, std::make_shared<TSFrameQueue>(memory, frames), 0) {}

    TSFrameQueue& queue() const { return *queue_; }

    /// When the disk hangs and there is another one: a job that goes on there with the same queue, which the threads
    /// have by then. This one then only ends what it was writing. Otherwise null.
    std::shared_ptr<StoringJob> goOnElsewhere(RecordThreads& threads);

    /// The device has another address: recordings are filed under it from the next group on.
    void setAddress(const std::string& ip);
    /// The device calls itself by that id. Any thread may say so.
    void tellOtherDevice(const std::string& id) const;
    /// Pictures are lost, as the queue is full. Any thread may say so.
    void tellLoss() const { postAlarm(RecorderAlarm::PicturesLost); }
    /// Whether the camera sends pictures that should be recorded and that no recording can hold; told when it begins
    /// to. Any thread may say so.
    void setUnfit(bool isUnfit, int encoderType);
    /// A line for the camera's log, which is written later: whoever has it waits for no disk.
    void note(std::string line);
    /// Whether the camera is lost: what still waits is stored then, but nobody is told that it is being recorded. Nor
    /// when it is there again, before it has sent something.
    void setLost(bool isLost);
    /// The next group begins another file, or goes on in the last one.
    void reopen();
    /// Stores on the backup disks of the camera's group from the next group on, or on the others again.
    void recordToBackup(bool on);
    /// Nothing more will come. The threads let go of it when all is stored.
    void close();

    /// How the last write went.
    int state() const { return waitsTooLong() ? CameraRecording::NotWritten : state_.load(); }
    void begin() {
        state_ = CameraRecording::NothingYet;
        isUnfit_ = false;
    }
    /// What has come so far ends the recording.
    void end();
    RecordServiceStatus status() const;

private:
    StoringJob(const RecordInfo& source, RecordDirectories& directories, RecordNotices& notices,
               std::shared_ptr<TSFrameQueue> queue, int number);

    bool waitsTooLong() const;
    bool continueAt(std::int64_t time) override { return queue_->continueAt(time, number_); }
    bool areLost() const override { return queue_->isOver(number_); }
    std::int64_t work(bool isLast) override;
    std::int64_t waitForFrames(const TSFrameQueue::Next& next);
    int store(FrameGroup& group);
    void succeed();
    void fail(int result);
    void changeRecording(int next);
    void closeFile();
    std::shared_ptr<EndingRecording> ending() const;
    void forget(std::shared_ptr<EndingRecording> ending);

    RecordInfo source() const;
    void tellState(int state) const;
    void postAlarm(int type, const std::string& description = {}) const;
    void logOnce(int result, const std::string& text);
    void logQueue();
    void writeNotes();

    const std::shared_ptr<TSFrameQueue> queue_;
    const int number_;  // of those that have stored this queue
    RecordDirectories& directories_;
    std::atomic<std::int64_t> waitsSince_{0};  // for the disk, on the steady clock; 0 when it doesn't
    std::unique_ptr<FrameGroup> left_;         // what it was writing when another one went on

    /// How many times as long it may wait. Otherwise cameras would go to and fro between slow disks, each time with
    /// another file.
    std::atomic<int> patience_{1};

    mutable std::mutex tellMutex_;  // so that nothing else is told of a camera that was just lost
    mutable std::mutex mutex_;
    RecordInfo source_;
    std::vector<std::string> notes_;
    std::shared_ptr<EndingRecording> ending_;  // until its file is closed
    std::atomic<int> state_{CameraRecording::NothingYet}, writes_{0};
    std::atomic<bool> mustReopen_{false}, isClosed_{false}, isBackup_{false}, isLost_{false}, isUnfit_{false};

    // Only the thread that does the job uses these.
    const std::unique_ptr<IRecordStorage> storage_;
    RecordNotices& notices_;
    const quenor::ModuleLog log_, queueLog_, frameLog_;
    int recording_ = 0;
    bool isOpen_ = false;
    bool lacksRoom_ = false;
    bool lacksPictures_ = false;                                  // what the next ones build on wasn't stored
    std::int64_t lastData_ = 0, nextTry_ = 0, failingSince_ = 0;  // on the steady clock
    static constexpr int Nothing = 0xFFFFFF;
    int lastLogged_ = Nothing;
    bool hasToldEnd_ = false;     // since something was written last
    std::set<int> toldFailures_;  // the codes since something was written last
    struct {
        int writes = 0;
        std::int64_t lastWrite = 0, duration = 0;  // microseconds
    } turn_;
    bool wasFull_ = false;
};

}  // namespace vexcore
