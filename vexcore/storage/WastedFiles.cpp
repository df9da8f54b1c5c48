#include "vexcore/storage/WastedFiles.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::size_t MostFiles = 30;

}  // namespace

void WastedFiles::add(const std::shared_ptr<RecordDirectory>& directory, const RecordPlace& place,
                      std::int64_t length) {
    if (!place.hasIndex || length >= place.sizeLimit / 2) return;  // without an index, files take what they hold
    files_.push_back({directory, place.record(), length, quenor::Clock::steady()});
}

void WastedFiles::remove(const RecordPlace& place) {
    std::erase_if(files_, [&](const File& file) { return file.record == place.record(); });
}

void WastedFiles::makeRoom() {
    const std::int64_t now = quenor::Clock::steady();
    std::erase_if(files_, [&](const File& file) { return now - file.end > quenor::MicrosecondsPerHour; });
    if (files_.size() <= MostFiles) return;
    std::stable_sort(files_.begin(), files_.end(), [](const File& a, const File& b) { return a.length < b.length; });
    const auto gone = std::find_if(files_.begin(), files_.end(), [](const File& file) {
        const RecordDirectory::Waiting waiting(*file.directory);
        return file.directory->recycle(file.record, "as its camera has begun too many short ones");
    });
    if (gone != files_.end()) files_.erase(gone);
}

}  // namespace vexcore
