#include "vexcore/storage/RecordDirectory.h"

#include "platform/Clock.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/storage/IndexedDirectory.h"
#include "vexcore/storage/PlainDirectory.h"

namespace vexcore {
namespace {

constexpr std::int64_t SpeedWindow = 600'000'000;

}  // namespace

std::shared_ptr<RecordDirectory> makeRecordDirectory(const DirectorySettings& settings) {
    const auto disk = findDisk(settings.kind, settings.root);
    if (disk == nullptr || settings.fileSize <= 0) return nullptr;
    if (settings.kind == DiskKind::Ftp) return std::make_shared<PlainDirectory>(settings, disk);
    return std::make_shared<IndexedDirectory>(settings, disk);
}

void RecordDirectory::countWritten(std::int64_t bytes) {
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    if (now - countedSince_ > SpeedWindow) {
        speed_ = written_ * 1'000'000 / (now - countedSince_);
        countedSince_ = now;
        written_ = 0;
    }
    written_ += bytes;
}

DirectorySettings RecordDirectory::settings() const {
    const std::lock_guard guard(mutex_);
    return settings_;
}

void RecordDirectory::change(const DirectorySettings& settings) {
    const std::lock_guard guard(mutex_);
    settings_ = settings;
}

}  // namespace vexcore
