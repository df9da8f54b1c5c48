#include "vexcore/pictures/SnapshotWriter.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr std::int64_t FlushInterval = 20 * quenor::Second;

}  // namespace

int SnapshotWriter::open() {
    std::vector<SnapshotFileEntry> files;
    if (!index_.read(files) || files.empty() || !files.back().canGrow ||
        files.back().fileName != place_.head.fileName) {
        return Result::RecordIndexOpenFailed;
    }
    file_ = place_.disk->open(place_.path(), FileUse::Record);
    if (file_ == nullptr) return Result::RecordIndexOpenFailed;
    entry_ = files.back();
    written_ = entry_.dataSize();
    nextFlush_ = quenor::Clock::steady() + FlushInterval;
    return 0;
}

int SnapshotWriter::write(Bytes picture, std::int64_t time, int policyType) {
    const auto size = static_cast<std::int64_t>(picture.size());
    const std::int64_t offset = time - entry_.beginTime * 1000;
    if (file_ == nullptr || size == 0 || size > SnapshotIndexEntry::MostBytes) return Result::RecordWriteFailed;
    if (written_ + size > place_.sizeLimit || offset > INT32_MAX) return Result::RecordFileFull;
    if (offset < INT32_MIN || (!entry_.pictures.empty() && time < entry_.lastTime())) return Result::RecordTimeWentBack;
    // What failed is overwritten by the next picture, since only both together count.
    if (!file_->write(picture.data(), picture.size(), written_)) return Result::RecordWriteFailed;
    const SnapshotIndexEntry entry{static_cast<std::int32_t>(offset), policyType, static_cast<std::int32_t>(size),
                                   false};
    if (!index_.addPicture(entry_, entry)) return Result::RecordIndexWriteFailed;
    written_ += size;
    if (quenor::Clock::steady() < nextFlush_) return 0;
    nextFlush_ = quenor::Clock::steady() + FlushInterval;
    return flush() ? 0 : Result::RecordWriteFailed;
}

bool SnapshotWriter::flush() { return file_->sync() && index_.sync(); }

void SnapshotWriter::close() {
    if (file_ != nullptr) flush();
    file_ = nullptr;
}

}  // namespace vexcore
