#include "vexcore/pictures/SnapshotStorage.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

int policyTypeOf(const std::vector<RecordReason>& reasons) {
    constexpr int ByPlan = 1, ForAlarm = 2, ByHand = 4;
    int bits = 0;
    for (const RecordReason& reason : reasons) {
        if (reason.majorType > 0) bits |= ForAlarm;
        if (reason == RecordReason{0, 0}) bits |= ByPlan;
        if (reason == RecordReason{0, 1}) bits |= ByHand;
    }
    return bits == 0 ? ByPlan : bits;
}

}  // namespace

int SnapshotStorage::open(const RecordSource& source, bool) {
    const std::lock_guard guard(mutex_);
    if (source.deviceId.empty() || sourceFolderName(source).empty()) return Result::InvalidDevice;
    source_ = source;
    std::replace(source_.deviceIp.begin(), source_.deviceIp.end(), ':', '-');
    writer_ = nullptr;
    isOpen_ = mayContinue_ = true;
    return 0;
}

int SnapshotStorage::write(const RecordBlock& block) {
    const Bytes picture = block.packets;
    const std::int64_t time = block.time;
    const int policyType = policyTypeOf(block.reasons);
    const std::lock_guard guard(mutex_);
    if (!isOpen_ || picture.empty() || picture.size() > LargestPicture) return Result::RecordWriteFailed;
    if (writer_ != nullptr && store(picture, time, policyType) == 0) return 0;
    // Once more in another file, which may lie on another disk.
    for (int tries = 0;; ++tries) {
        int result = startFile(time);
        if (result == 0) result = store(picture, time, policyType);
        if (result == 0 || writer_ == nullptr || tries == 1) return result;
    }
}

int SnapshotStorage::startFile(std::int64_t time) {
    writer_ = nullptr;
    RecordRequest request;
    request.source = source_;
    request.time = time / quenor::Second;
    request.mayContinue = std::exchange(mayContinue_, false);
    RecordPlace place;
    const int result = directories_.createFile(request, false, place, directory_);
    if (result != 0) return result;
    auto writer = std::make_unique<SnapshotWriter>(place);
    const int opened = writer->open();
    if (opened == 0) writer_ = std::move(writer);
    return opened;
}

int SnapshotStorage::store(Bytes picture, std::int64_t time, int policyType) {
    const std::int64_t begin = quenor::Clock::steady();
    const int result = writer_->write(picture, time / 1000, policyType);
    if (result == 0) {
        directory_->countWritten(static_cast<std::int64_t>(picture.size()), quenor::Clock::steady() - begin);
    } else if (result != Result::RecordFileFull) {
        const std::string camera = source_.deviceId + ", " + source_.deviceIp + ", " + std::to_string(source_.camera);
        WriteErrorLog.write(directory_->disk().root(), "device(" + camera +
                                                           ") need changeFile, nRet = " + std::to_string(result) +
                                                           ", nTimeStamp = " + std::to_string(time / 1000));
    }
    return result;
}

void SnapshotStorage::close() {
    const std::lock_guard guard(mutex_);
    writer_ = nullptr;
    isOpen_ = false;
}

}  // namespace vexcore
