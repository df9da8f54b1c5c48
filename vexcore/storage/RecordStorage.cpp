#include "vexcore/storage/RecordStorage.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/storage/RecordUpdateManager.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t LongWrite = 3 * Second;
constexpr std::int64_t LongestPart = 5;  // of a file, in seconds

/// How long a recorded stream is by its own clock, in which long gaps take no time.
std::int64_t streamSeconds(const IndexEntry& entry) {
    std::int64_t seconds = 0, last = 0;
    for (const IndexItem& item : entry.items) {
        seconds += item.time - last > LongestStreamGap ? 1 : item.time - last;
        last = item.time;
    }
    return entry.items.empty() ? 0 : seconds + entry.items.back().duration;
}

void logSlowWrite(const RecordPlace& place, int result, std::int64_t size, std::int64_t duration) {
    const std::string length = std::to_string(size), written = result == 0 ? length : "0";
    WriteErrorLog.write(place.path(), "Detect TimeOut[" + std::to_string(duration / Second) + "], TototalDataLen[" +
                                          length + "], WritedLen[" + written + "]");
}

void logFailure(const RecordPlace& place, int result) {
    const std::string failure = "write failed nRet:" + std::to_string(result);
    if (result == Result::RecordWriteFailed) WriteErrorLog.write(place.path(), failure);
    if (result == Result::RecordIndexWriteFailed) IndexWritingLog.write(place.day.index(place.index), failure);
}

}  // namespace

int RecordStorage::open(const RecordSource& source, bool isBackup) {
    const std::lock_guard guard(mutex_);
    if (source.deviceId.empty() || sourceFolderName(source).empty()) return Result::InvalidDevice;
    const RecordSource last = std::exchange(source_, source);
    std::replace(source_.deviceIp.begin(), source_.deviceIp.end(), ':', '-');
    if (std::exchange(isBackup_, isBackup) != isBackup) ended_ = std::nullopt;  // it gives no room to this one
    isOpen_ = needsFile_ = true;
    // Its newest file lies under another address otherwise.
    mayContinue_ = !isRepeating_ && (last.deviceId.empty() || last == source_);
    return 0;
}

int RecordStorage::write(const RecordBlock& block) {
    const std::lock_guard guard(mutex_);
    if (!isOpen_) return Result::RecordWriteFailed;
    if (block.isVideo) lastVideoSecond_ = block.time / Second;
    const bool isOtherDay = writer_ != nullptr && block.isKey && dayName(lastVideoSecond_) != writer_->place().day.day;
    // Its disk may be gone from the list, or for others now.
    const bool isElsewhere = writer_ != nullptr && !directories_.isFor(source_, isBackup_, directory_);
    if (block.startsFile || isOtherDay || isElsewhere || needsFile_) {
        const int result = startFile(block);
        if (result != 0) return result;
    }
    int result = store(block);
    if (result == 0 || result == Result::RecordIndexOpenFailed) return result;
    // Once more in another file, which may lie on another disk. It begins with whatever picture is next, as none is
    // lost in between.
    mayContinue_ = false;
    result = startFile(block);
    return result != 0 ? result : store(block);
}

/// Ends the present file, if there is one. Who plays what is being recorded waits for more as long as its writer lives.
std::shared_ptr<RecordWriter> RecordStorage::endFile() {
    std::shared_ptr<RecordWriter> last = takeWriter();
    if (last == nullptr) return last;
    const RecordDirectory::Waiting waiting(*directory_);
    const bool isElsewhere = !directories_.isFor(source_, isBackup_, directory_);
    // Unless the camera may go on in it, that has time.
    const bool isOver = !mayContinue_ || isElsewhere || dayName(lastVideoSecond_) != last->place().day.day;
    if (isOver) {
        directory_->close(last);
    } else {
        last->close();
    }
    wasted_.add(directory_, last->place(), last->length());
    ended_ = isElsewhere ? std::nullopt : std::optional(last->place().record());
    return last;
}

/// Only the camera's newest file may go on. In an older one, this would be played before what came in between.
void RecordStorage::findNewest(RecordRequest& request) const {
    const auto newest = directories_.lastOf(request, request.lastTime);
    // Otherwise another program has recorded it meanwhile, or a disk has just gone.
    const bool isSure = newest == nullptr || directory_ == nullptr || newest == directory_;
    if (isSure) request.last = newest != nullptr ? newest : directory_;
    // What it recorded there last may have made room since, and a disk that hangs may have newer files than the rest.
    if (newest == nullptr) request.lastTime = lastStored_ - LongestPart;
    request.mayContinue = request.last != nullptr;
}

int RecordStorage::startFile(const RecordBlock& block) {
    const std::shared_ptr<RecordWriter> last = endFile();  // until the next one has begun
    const bool isUseless = !block.isVideo || (needsFile_ && !block.isKey && !block.continues);
    needsFile_ = true;
    if (isUseless) return Result::RecordFrameDropped;
    RecordRequest request{source_, lastVideoSecond_, block.timeZone, block.daylightSaving, block.stream};
    request.endedIn = directory_;
    if (mayContinue_) findNewest(request);
    request.ended = ended_;
    request.isOver = [this] { return held_.areLost(); };
    wasted_.makeRoom();
    RecordPlace place;
    const int result = directories_.createFile(request, isBackup_, place, directory_);
    if (result != 0) return result;
    ended_ = std::nullopt;
    wasted_.remove(place);
    // Asked before the file begins: while disks hung, somebody else may have taken over.
    if (!held_.continueAt(place.entry ? streamSeconds(*place.entry) * Second : 0)) {
        directory_->takeBack(place);
        return Result::RecordFrameDropped;
    }
    return openFile(std::move(place));
}

int RecordStorage::openFile(RecordPlace place) {
    writer_ = std::make_shared<RecordWriter>(std::move(place));
    const RecordDirectory::Waiting waiting(*directory_);
    bool isRefused = false;
    const int result = use([&] { return writer_->open(); }, isRefused);
    if (result != 0) {
        const RecordPlace unused = writer_->place();
        writer_ = nullptr;
        directory_->takeBack(unused, isRefused);
        mayContinue_ = false;
        return result;
    }
    RecordUpdateManager::getInstance().addWriter(writer_, directory_->settings().diskName);
    needsFile_ = false;
    return 0;
}

/// Writes to the present file, and finds out whether the disk had no room for that.
int RecordStorage::use(const std::function<int()>& write, bool& isRefused) {
    using Takes = RoomWatch::Takes;
    const int refusals = directory_->disk().countRefusals();
    const int result = write();
    isRefused = result != 0 && directory_->disk().countRefusals() != refusals;
    const bool isFull = result == Result::RecordFileFull;
    const bool hadRoom = isFull || writer_->length() > writer_->place().room / 2;  // others record there, too
    const Takes takes = hadRoom ? Takes::All : isRefused ? Takes::Nothing : Takes::Some;
    if (result == 0 || isRefused || isFull) directory_->judgeRoom(writer_->place().roomMade, takes);
    return result;
}

int RecordStorage::store(const RecordBlock& block) {
    if (writer_ == nullptr) return Result::RecordNotOpen;
    const auto size = static_cast<std::int64_t>(block.packets.size());
    RecordStretch stretch{lastVideoSecond_, block.seconds, size, block.isVideo, block.isKey, block.isLocked, {}};
    for (const RecordReason& reason : block.reasons) stretch.alarms.add(reason.majorType, reason.minorType);
    const RecordDirectory::Waiting waiting(*directory_);
    const std::int64_t begin = quenor::Clock::steady(), taken = writer_->length();
    bool isRefused = false;
    const int result = use([&] { return writer_->write(block.packets, stretch); }, isRefused);
    const std::int64_t duration = quenor::Clock::steady() - begin;
    isRepeating_ = result != 0 && result != Result::RecordFileFull && result != Result::RecordTimeWentBack;
    if (result == 0) directory_->countWritten(size, duration);
    if (result == 0) lastStored_ = lastVideoSecond_;
    if (duration > LongWrite) logSlowWrite(writer_->place(), result, size, duration);
    if (std::exchange(lastResult_, result) != result) logFailure(writer_->place(), result);
    if (result == Result::RecordWriteFailed && isRefused && !writer_->place().hasIndex) return leaveRefused(taken);
    // Where only the index failed, closing it at once tries that again before anything else is written there.
    const bool isStuck = result == Result::RecordIndexWriteFailed && directory_->disk().state() != Disk::Usable;
    if (result == Result::RecordWriteFailed || isStuck) directory_->closeLater(takeWriter());
    return result;
}

int RecordStorage::leaveRefused(std::int64_t taken) {
    const std::shared_ptr<RecordWriter> refused = takeWriter();
    refused->close();
    return directory_->isFullFor(refused->place(), taken) ? Result::RecordNoRoom : Result::RecordWriteFailed;
}

void RecordStorage::close() {
    const std::lock_guard guard(mutex_);
    isOpen_ = false;
    if (writer_ == nullptr) return;
    const RecordDirectory::Waiting waiting(*directory_);
    takeWriter()->close();
}

/// Nobody else reaches it any more.
std::shared_ptr<RecordWriter> RecordStorage::takeWriter() {
    RecordUpdateManager::getInstance().removeWriter(writer_);
    return std::move(writer_);
}

}  // namespace vexcore
