#include "vexcore/storage/RecordWriter.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/storage/IRecordStorage.h"

namespace vexcore {
namespace {

constexpr std::int64_t FlushInterval = 60 * quenor::Second;
constexpr std::int64_t Jitter = 3;  // seconds that a camera's time may go back within a file

/// Cameras that begin together take turns: a disk takes longer for a minute's pictures of all than they can wait.
std::int64_t firstFlush(const std::string& file) {
    return quenor::Clock::steady() + static_cast<std::int64_t>(std::hash<std::string>{}(file) % FlushInterval);
}

}  // namespace

/// What the index lacks when memory runs out, a repair finds in the file.
RecordWriter::~RecordWriter() {
    quenor::withinMemory("the end of a recording", [this] { close(); });
}

int RecordWriter::open() {
    const std::lock_guard guard(mutex_);
    if (!place_.disk->makeFolder(place_.day.folder())) return Result::RecordOpenFailed;
    file_ = place_.disk->open(place_.path(), place_.hasIndex ? FileUse::Record : FileUse::Append);
    if (file_ == nullptr) return Result::RecordOpenFailed;
    place_.claim = nullptr;  // it would outlast the file
    // A full server takes some bytes before it says so: the first ones have to be there at once.
    nextFlush_ = place_.hasIndex ? firstFlush(place_.head.fileName) : 0;
    earliest_ = place_.head.beginTime;
    length_ = place_.hasIndex ? 0 : file_->length();
    const int result = place_.hasIndex ? openIndex() : 0;
    begun_ = length_;
    if (result != 0) file_ = nullptr;
    return result;
}

int RecordWriter::openIndex() {
    index_.emplace(DayIndex::of(place_.disk, place_.day, place_.index));
    if (!place_.entry) {
        // A copy that no index tells of after a power cut would be taken for a recording of its own.
        const bool hasBegun = index_->begin(place_.head) && (!isCopy() || index_->closeBlock());
        return hasBegun ? 0 : Result::RecordIndexOpenFailed;
    }
    index_->resume(*place_.entry);
    length_ = place_.entry->dataSize();
    earliest_ = place_.entry->endTime() - 1;  // lengths are rounded
    return 0;
}

int RecordWriter::write(Bytes packets, const RecordStretch& stretch) {
    const std::lock_guard guard(mutex_);
    if (file_ == nullptr) return Result::RecordWriteFailed;
    const auto size = static_cast<std::int64_t>(packets.size());
    // Without an index, playback begins at the file's begin: it ends where a picture can be decoded alone.
    if (length_ + size >= place_.sizeLimit && (place_.hasIndex || stretch.isKey)) return Result::RecordFileFull;
    // Nor would anything tell of a gap that takes no time in the stream.
    const bool isBehindGap = length_ > 0 && stretch.isKey && stretch.time - Jitter > earliest_ + LongestStreamGap;
    if (!place_.hasIndex && isBehindGap) return Result::RecordFileFull;
    if (stretch.isVideo && stretch.time < earliest_) return Result::RecordTimeWentBack;
    // The mark first: what is locked without it, another recorder may take for unlocked. But where a disk has no room
    // for it, or it is somebody else's, the index alone has to tell.
    if (stretch.isLocked) markDay();
    holdsEvidence_ |= stretch.isLocked;
    if (!file_->write(packets.data(), packets.size(), length_)) return Result::RecordWriteFailed;
    if (!tell(stretch)) return canOpenFiles() ? Result::RecordIndexWriteFailed : Result::RecordIndexOpenFailed;
    length_ += size;
    beginFlush();
    if (stretch.isVideo) earliest_ = std::max(earliest_, stretch.time - Jitter);
    const bool isSafeAtOnce = isSafeAtOnce_;
    if (!isSafeAtOnce && quenor::Clock::steady() < nextFlush_) return 0;
    nextFlush_ = quenor::Clock::steady() + FlushInterval;
    const bool isIndexed = !isSafeAtOnce || !index_ || index_->finishItem();
    return (isIndexed && flush()) || !canOpenFiles() ? 0 : Result::RecordWriteFailed;
}

bool RecordWriter::tell(const RecordStretch& stretch) {
    if (!isCopy()) return !index_ || index_->add(stretch);
    copied_.push_back(stretch);
    return true;
}

bool RecordWriter::flush() {
    if (holdsEvidence_) markDay();  // there may be room for it now
    // First the pictures, then what says that they are there.
    const bool isSafe = file_->sync();
    if (!isSafe) copied_.clear();  // asked again, a disk would say that all is well
    return isSafe && (!index_ || (tellOfCopied() && index_->closeBlock()));
}

/// Linux would leave most of a minute for its end, and a stick needs longer for that than cameras can wait. Of larger
/// pieces, those of the other cameras would hold a sync up for seconds.
void RecordWriter::beginFlush() {
    if (length_ - begun_ < place_.piece() / 8) return;
    file_->beginSync(begun_, length_ - begun_);
    begun_ = length_;
}

/// An index of copies tells only of what is safe.
bool RecordWriter::tellOfCopied() {
    if (copied_.empty()) return true;
    const std::vector<RecordStretch> copied = std::exchange(copied_, {});
    return std::all_of(copied.begin(), copied.end(), [this](const auto& stretch) { return index_->add(stretch); }) &&
           index_->finishItem();
}

bool RecordWriter::makeSafe() {
    const std::lock_guard guard(mutex_);
    return file_ != nullptr && flush();
}

/// Not when the process has no descriptors left. Then the file is there and can't be opened.
bool RecordWriter::canOpenFiles() const {
    return place_.disk->open(place_.path(), FileUse::Read) != nullptr ||
           place_.disk->presenceOf(place_.path()) == Disk::Presence::No || place_.disk->state() == Disk::Failed;
}

/// As long as it's open nobody removes it: the index tells of what is locked some seconds later. Where there is none,
/// the mark has to tell which recordings are meant.
void RecordWriter::markDay() {
    if (dayMark_ != nullptr) return;
    for (int i = 0; i < 2 && dayMark_ == nullptr; ++i)  // somebody may just be removing it
        dayMark_ = place_.disk->open(place_.day.lockMark(), FileUse::Append);
    if (dayMark_ == nullptr || place_.hasIndex) return;
    const std::string name = place_.head.fileName + "\n";
    if (!dayMark_->write(name.data(), name.size(), dayMark_->length()) || !dayMark_->sync()) dayMark_ = nullptr;
}

bool RecordWriter::finish() {
    const std::lock_guard guard(mutex_);
    return file_ != nullptr && index_ && !isCopy() && index_->finishItem();
}

bool RecordWriter::close() {
    const std::lock_guard guard(mutex_);
    if (file_ == nullptr) return true;
    const bool isIndexed = !index_ || index_->finishItem();
    const bool isSafe = flush() && isIndexed;
    file_ = nullptr;
    dayMark_ = nullptr;
    return isSafe;
}

}  // namespace vexcore
