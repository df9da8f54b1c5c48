#include "vexcore/recording/StoringJob.h"

#include <algorithm>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/pictures/SnapshotStorage.h"
#include "vexcore/recording/RecordErrorText.h"
#include "vexcore/storage/AnswerWatch.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t RetryInterval = Second, LastTries = 10 * Second;
constexpr std::int64_t LongestTurn = 10 * Second;  // then the other cameras of the thread are next
constexpr std::int64_t LongestPause = 60 * Second;
constexpr int MostPatience = 8;
constexpr std::int64_t LongestFarewell = 3 * Second;  // to disks that the backup disk stands in for

std::unique_ptr<IRecordStorage> makeStorage(TSFrameQueue::Frames frames, RecordDirectories& directories,
                                            HeldFrames& held, bool takesOver) {
    if (frames == TSFrameQueue::Frames::Pictures) return std::make_unique<SnapshotStorage>(directories);
    return std::make_unique<RecordStorage>(directories, held, takesOver);
}

quenor::ModuleLog openLog(const char* name, const RecordInfo& source) {
    quenor::ModuleLog log;
    log.init(name, source.getDeviceId(), source.getCameraId(), 307'200, 3);
    return log;
}

}  // namespace

StoringJob::StoringJob(const RecordInfo& source, RecordDirectories& directories, RecordNotices& notices,
                       std::shared_ptr<TSFrameQueue> queue, int number)
    : queue_(std::move(queue)),
      number_(number),
      directories_(directories),
      source_(source),
      storage_(makeStorage(queue_->frames(), directories, *this, number > 0)),
      notices_(notices),
      log_(openLog("RecordService", source)),
      queueLog_(openLog("FrameQueueCache", source)),
      frameLog_(openLog("FrameQueueError", source)) {}

bool StoringJob::waitsTooLong() const {
    const std::int64_t since = waitsSince_;
    // When the backup disk is next, all others hang, have failed or are too slow.
    const bool isCalledAway = isBackup_ && mustReopen_;
    const std::int64_t longest = isCalledAway ? LongestFarewell : patience_ * AnswerWatch::LongestWait;
    return since != 0 && quenor::Clock::steady() - since > longest;
}

std::shared_ptr<StoringJob> StoringJob::goOnElsewhere(RecordThreads& threads) {
    if (!waitsTooLong()) return nullptr;
    directories_.tellHanging();
    tellState(CameraRecording::NotWritten);
    const RecordInfo source = this->source();
    if (!directories_.hasDiskFor(sourceOf(source), isBackup_)) return nullptr;
    const std::shared_ptr<StoringJob> next(new StoringJob(source, directories_, notices_, queue_, number_ + 1));
    next->isBackup_ = isBackup_.load();
    next->patience_ = std::min(2 * patience_, MostPatience);
    next->state_ = CameraRecording::NotWritten;
    next->isLost_ = isLost_.load();
    const auto begins = [&] {
        return queue_->handOver(
            next->number_, [this] { return waitsTooLong(); }, left_);
    };
    return threads.add(next, begins) ? next : nullptr;
}

void StoringJob::setLost(bool isLost) {
    int written = CameraRecording::Written;
    if (!isLost) state_.compare_exchange_strong(written, CameraRecording::NothingYet);
    const std::lock_guard guard(tellMutex_);
    isLost_ = isLost;
}

void StoringJob::setAddress(const std::string& ip) {
    const std::lock_guard guard(mutex_);
    if (ip == source_.getDeviceIP() || !source_.setDeviceIP(ip.c_str())) return;
    reopen();
}

void StoringJob::tellOtherDevice(const std::string& id) const {
    log_.log("the device answers as " + id);
    postAlarm(RecorderAlarm::OtherDevice, id);
}

void StoringJob::setUnfit(bool isUnfit, int encoderType) {
    if (isUnfit_.exchange(isUnfit) || !isUnfit) return;
    const std::string reason = std::to_string(Result::WrongEnvironment) + " can't record pictures of encoder type " +
                               std::to_string(encoderType);
    note(reason);
    wake();
    state_ = CameraRecording::NotWritten;
    postAlarm(RecorderAlarm::WritingFails, reason);
    tellState(CameraRecording::NotWritten);
}

void StoringJob::note(std::string line) {
    const std::lock_guard guard(mutex_);
    notes_.push_back(std::move(line));
}

void StoringJob::writeNotes() {
    std::vector<std::string> notes;
    {
        const std::lock_guard guard(mutex_);
        notes.swap(notes_);
    }
    for (const std::string& note : notes) log_.log(note);
    for (const std::string& note : queue_->takeNotes()) frameLog_.log(note);
}

void StoringJob::reopen() {
    mustReopen_ = true;
    wake();
}

void StoringJob::recordToBackup(bool on) {
    if (isBackup_.exchange(on) != on) reopen();
}

void StoringJob::end() {
    quenor::withinMemory("the end of a recording", [this] {
        const std::lock_guard guard(mutex_);
        ending_ = std::make_shared<EndingRecording>(sourceOf(source_));
    });
    queue_->stop();
    wake();
}

std::shared_ptr<EndingRecording> StoringJob::ending() const {
    const std::lock_guard guard(mutex_);
    return ending_;
}

void StoringJob::forget(std::shared_ptr<EndingRecording> ending) {
    const std::lock_guard guard(mutex_);
    if (ending_ == ending) ending_ = nullptr;
}

void StoringJob::close() {
    queue_->stop();
    isClosed_ = true;
    wake();
}

std::int64_t StoringJob::work(bool isLast) {
    turn_ = {};
    writeNotes();
    while (true) {
        // Asked first: what came before is in the queue.
        const bool isClosed = isClosed_;
        auto ending = this->ending();
        const TSFrameQueue::Next next = queue_->next(number_);
        if (next.isOver) return Done;
        const bool isOther = next.recording != recording_;
        if (isOther) changeRecording(next.recording);
        if (recording_ == 0 || (isOther && !next.hasEnded)) forget(std::move(ending));
        if (recording_ == 0) return isClosed ? Done : NotBeforeWoken;
        if (next.group == nullptr) return waitForFrames(next);
        if (quenor::Clock::steady() < nextTry_ && !isLast) return nextTry_;

        // When the others end, too, whoever found no room before would take the only file that one of them has.
        const bool isTooLate = lacksRoom_ && (isLast || next.hasEnded);
        const int result = isTooLate ? Result::RecordNoRoom : store(*next.group);
        if (queue_->isOver(number_)) return Done;
        lacksRoom_ = result == Result::RecordNoRoom;
        if (result == 0) quenor::withinMemory("a report", [this] { succeed(); });  // or it would be stored again
        if (result != 0 && result != Result::RecordFrameDropped) {
            fail(result);
            const bool isHopeless =
                isLast || isTooLate || (next.hasEnded && quenor::Clock::steady() - failingSince_ > LastTries);
            if (!isHopeless) return nextTry_;
            if (isTooLate) nextTry_ = 0;  // nobody was asked, and what has begun since has waited long enough
        }
        if (next.group->block.isVideo) lacksPictures_ = result != 0;
        queue_->pop(number_);
        logQueue();
        if (turn_.duration > LongestTurn && !isLast) return 0;
    }
}

/// All that has come is stored.
std::int64_t StoringJob::waitForFrames(const TSFrameQueue::Next& next) {
    const std::int64_t pauseEnd = lastData_ + LongestPause;
    if (isOpen_ && quenor::Clock::steady() >= pauseEnd) {
        closeFile();
        logOnce(RecordServiceStatus::NoData, "have no data for 60 seconds");
    }
    const std::int64_t due = next.due == 0 ? NotBeforeWoken : next.due;
    return isOpen_ ? std::min(due, pauseEnd) : due;
}

int StoringJob::store(FrameGroup& group) {
    ++writes_;
    if (lastLogged_ == RecordServiceStatus::NoData) {
        log_.logResult(0, "front data succeed");
        lastLogged_ = Nothing;
    }
    if (mustReopen_.exchange(false) || !isOpen_) {
        const int result = storage_->open(sourceOf(source()), isBackup_);
        if (result != 0) logOnce(result, "open storage failed");
        if (result != 0) return result;
        isOpen_ = true;
    }
    // The block builds on what was stored last, maybe by the recording before.
    group.block.continues = !group.block.isKey && !lacksPictures_;
    lastData_ = quenor::Clock::steady();
    waitsSince_ = lastData_;
    const int result = quenor::withinMemory("pictures", [&] { return storage_->write(group.block); });
    waitsSince_ = 0;
    turn_.lastWrite = quenor::Clock::steady() - lastData_;
    turn_.duration += turn_.lastWrite;
    ++turn_.writes;
    return result;
}

void StoringJob::succeed() {
    nextTry_ = failingSince_ = 0;
    patience_ = 1;
    hasToldEnd_ = false;
    toldFailures_.clear();
    state_ = isUnfit_ ? CameraRecording::NotWritten : CameraRecording::Written;  // these came before it sent others
    logOnce(0, "write record data succeed");
    tellState(state_);
}

void StoringJob::fail(int result) {
    const std::int64_t now = quenor::Clock::steady();
    nextTry_ = now + RetryInterval;
    state_ = CameraRecording::NotWritten;
    if (result == Result::RecordIoError) closeFile();
    const bool isRepeated = failingSince_ != 0;
    if (!isRepeated) failingSince_ = now;
    if (isRepeated && !toldFailures_.contains(result)) {
        postAlarm(RecorderAlarm::WritingFails, std::to_string(result) + " " + recordErrorText(result));
        toldFailures_.insert(result);
    }
    logOnce(result, std::string("write record date failed for ") + recordErrorText(result));
    tellState(CameraRecording::NotWritten);
}

/// When memory runs out on the way, all of it is done again.
void StoringJob::changeRecording(int next) {
    if (recording_ != 0) {
        closeFile();
        nextTry_ = failingSince_ = 0;
        lacksRoom_ = false;
        toldFailures_.clear();
        log_.logResult(0, "stop record succeed");
        if (!hasToldEnd_) postAlarm(RecorderAlarm::RecordingEnded);
        hasToldEnd_ = true;
        tellState(CameraRecording::NotWanted);
    }
    lastLogged_ = Nothing;
    if (next != 0) log_.logResult(0, "startRecord succeed");
    recording_ = next;
}

/// Of a camera that is lost, only that is told.
void StoringJob::tellState(int state) const {
    const std::lock_guard guard(tellMutex_);
    if (!isLost_) notices_.postState(source(), state);
}

void StoringJob::closeFile() {
    waitsSince_ = quenor::Clock::steady();
    quenor::withinMemory("the end of a file", [this] { storage_->close(); });
    waitsSince_ = 0;
    isOpen_ = false;
}

RecordServiceStatus StoringJob::status() const {
    const RecordInfo source = this->source();
    const int state = queue_->fill() > 0 ? state_.load() : RecordServiceStatus::NoData;
    return {source.getDeviceId(), source.getCameraId(), state, writes_};
}

RecordInfo StoringJob::source() const {
    const std::lock_guard guard(mutex_);
    return source_;
}

void StoringJob::postAlarm(int type, const std::string& description) const {
    const RecordInfo source = this->source();
    AlarmInfoEx alarm;
    alarm.setMajorType(RecorderAlarm::OfCamera);
    alarm.setMinorType(type);
    alarm.setAlarmTime(static_cast<std::uint32_t>(quenor::Clock::localWall() / Second));
    alarm.setDeviceId(source.getDeviceId());
    alarm.setDeviceIP(source.getDeviceIP());
    alarm.setSourceId(std::to_string(source.getCameraId()).c_str());
    alarm.setSourceName(type == RecorderAlarm::PicturesLost ? "TSFrameQueueAlarm" : "Record");
    alarm.setDescription(description.c_str());
    notices_.postAlarm(alarm);
}

void StoringJob::logOnce(int result, const std::string& text) {
    if (std::exchange(lastLogged_, result) == result) return;
    log_.logResult(result, text);
    if (result == Result::RecordNoRoom) CleanSpaceLog.write(sourceFolderName(sourceOf(source())), "cleanspace failed.");
}

/// Tells when the disk can't keep up, and when it has caught up.
void StoringJob::logQueue() {
    const auto milliseconds = [](std::int64_t time) { return std::to_string(static_cast<double>(time) / 1000); };
    const std::string writes = "Continious Write(" + std::to_string(turn_.writes) + ")";
    if (turn_.duration > LongestTurn) {
        queueLog_.log("ReachTimeLimit(" + milliseconds(LongestTurn) + " ms), ContinusWriteWastTime(" +
                      milliseconds(turn_.duration) + " ms), " + writes);
    }
    const double fill = queue_->fill();
    const bool isFull = fill >= 0.9;
    if (std::exchange(wasFull_, isFull) == isFull) return;
    queueLog_.log("CacheUsePercent(" + std::to_string(fill) + "), WriteState(" + std::to_string(state_) + "), " +
                  writes + (isFull ? ", Current WriteWastTime(" + milliseconds(turn_.lastWrite) + ")" : ""));
}

}  // namespace vexcore
