#include "vexcore/recording/RecordBackup.h"

#include "vexcore/Results.h"

#include <algorithm>

#include "vexcore/storage/RecordKeeping.h"

namespace vexcore {
namespace {

constexpr int BackupAttribute = 4;

/// Whether somebody still records into it.
bool isGrowing(const TimelineFile& file) {
    if (!file.index->isGrowing()) return false;
    const auto entries = file.index->read();
    return entries == nullptr || entries->empty() || entries->back().head.fileName == file.entry->head.fileName;
}

}  // namespace

int RecordBackup::copyNext(const std::function<bool()>& goesOn) {
    const Disks backups = disks(true);
    if (backups.empty()) return Result::RecordNoRoot;
    RecordTimeline timeline(backups, CameraChoice::wherever(source_));
    if (!timeline.load()) return Result::RecordNoData;
    for (const std::string& day : timeline.days()) {
        for (const TimelineFile& file : timeline.filesOf(day)) {
            if (isGrowing(file)) continue;
            const int result = copy(file, goesOn);
            const IndexEntry& entry = *file.entry;
            const RecordSource folder = parseSourceFolder(file.day.source).value_or(source_);
            return result != 0 ? result : deleteRecords({file.disk}, folder, {entry.head.beginTime, entry.endTime()});
        }
    }
    return Result::RecordNoData;
}

/// The usable disks of the camera's group.
Disks RecordBackup::disks(bool forBackups) const {
    const auto group = directories_.groupOf(source_);
    Disks found;
    for (const auto& directory : directories_.directories()) {
        const DirectorySettings settings = directory->settings();
        const bool isWanted = settings.group == group && (settings.attribute == BackupAttribute) == forBackups;
        if (isWanted && directory->isUsable()) found.emplace_back(directory, &directory->disk());
    }
    return found;
}

/// The time up to which an earlier attempt has copied the file. What no checksum closes may have been lost since.
std::int64_t RecordBackup::arrivedUntil(const TimelineFile& file) const {
    std::int64_t until = 0;
    for (const auto& disk : disks(false)) {
        const RecordDay day{disk->root(), file.day.source, file.day.day};
        const auto copies = DayIndex::of(disk, day, IndexKind::Backup)->read();
        if (copies == nullptr) continue;
        for (const IndexEntry& copy : *copies) {
            if (copy.head.beginTime < file.entry->head.beginTime || copy.endTime() > file.entry->endTime()) continue;
            for (const IndexItem& item : copy.items) {
                if (item.place < copy.openBlock) until = std::max(until, copy.head.beginTime + item.time + 1);
            }
        }
    }
    return until;
}

int RecordBackup::startFile(const TimelineFile& file, const IndexItem& item,
                            std::unique_ptr<RecordWriter>& writer) const {
    writer = nullptr;
    const IndexHead& head = file.entry->head;
    RecordRequest request{parseSourceFolder(file.day.source).value_or(source_),
                          head.beginTime + item.time,
                          head.timeZone,
                          head.daylightSaving,
                          head.width,
                          head.height,
                          head.encoderType};
    request.isCopy = true;
    RecordPlace place;
    std::shared_ptr<RecordDirectory> directory;
    int result = directories_.createFile(request, false, place, directory);
    if (result != 0) return result;
    writer = std::make_unique<RecordWriter>(std::move(place));
    result = writer->open();
    if (result != 0) directory->takeBack(writer->place());
    return result;
}

int RecordBackup::copy(const TimelineFile& file, const std::function<bool()>& goesOn) {
    const auto source = file.disk->open(file.path(), FileUse::Play);
    if (source == nullptr) return Result::RecordOpenFailed;
    const std::int64_t begin = file.entry->head.beginTime;
    const std::int64_t arrived = arrivedUntil(file);
    std::unique_ptr<RecordWriter> writer;
    std::vector<std::uint8_t> packets;
    for (const IndexItem& item : file.entry->items) {
        if (begin + item.time < arrived) continue;
        packets.resize(item.size);
        if (source->read(packets.data(), packets.size(), item.offset) != item.size) return Result::RecordIoError;
        const RecordStretch stretch{begin + item.time, item.duration, item.size,  true,
                                    item.isKey,        item.isLocked, item.alarms};
        int result = writer == nullptr ? Result::RecordFileFull : writer->write(packets, stretch);
        if (result == Result::RecordFileFull) {
            result = startFile(file, item, writer);
            if (result == 0) result = writer->write(packets, stretch);
        }
        if (result != 0) return result;
        if (!goesOn()) return Result::RecordNotReady;
    }
    if (writer != nullptr && !writer->close()) return Result::RecordWriteFailed;
    return 0;
}

}  // namespace vexcore
