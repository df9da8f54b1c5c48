#include "vexcore/storage/DayIndex.h"

#include <algorithm>
#include <map>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/storage/StorageParams.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestIndex = 8 << 20;  // a day under constant alarm takes one
constexpr std::int64_t LongestPause =
    30 * quenor::Second;  // between two writes, as some cameras send a key picture that rarely

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/')); }

/// When this process stopped recording into each camera's folder. What changed there until then was its own doing.
class OwnEnds {
public:
    void set(const std::string& folder) {
        const std::lock_guard guard(mutex_);
        times_[folder] = quenor::Clock::wall();
    }
    std::int64_t of(const std::string& folder) {
        const std::lock_guard guard(mutex_);
        const auto time = times_.find(folder);
        return time == times_.end() ? 0 : time->second;
    }

private:
    std::mutex mutex_;
    std::map<std::string, std::int64_t> times_;
};
OwnEnds& ownEnds() {
    static auto& ends = *new OwnEnds;  // never destroyed: cameras are recorded until the very end
    return ends;
}

}  // namespace

std::shared_ptr<DayIndex> DayIndex::of(std::shared_ptr<Disk> disk, const RecordDay& day, IndexKind kind) {
    static std::mutex mutex;
    // Never destroyed: cameras are recorded until the very end.
    static auto& known = *new std::map<std::string, std::weak_ptr<DayIndex>>;
    static std::size_t tidyAt = 64;
    const std::lock_guard guard(mutex);
    if (known.size() >= tidyAt) {
        std::erase_if(known, [](const auto& entry) { return entry.second.expired(); });
        tidyAt = 2 * known.size() + 64;
    }
    std::weak_ptr<DayIndex>& place = known[day.index(kind)];
    std::shared_ptr<DayIndex> index = place.lock();
    if (index == nullptr) place = index = std::make_shared<DayIndex>(std::move(disk), day.index(kind));
    return index;
}

void DayIndex::countWriters(int change) {
    if ((writers_ += change) == 0) ownEnds().set(folderOf(folderOf(path_)));
}

bool DayIndex::isGrowingElsewhere(const IndexEntry& last) {
    // What was copied lately may be old.
    const std::int64_t age = quenor::Clock::localWall() / quenor::Second - last.endTime();
    if (std::abs(age) > quenor::SecondsPerDay) return false;
    quenor::FileState state;
    const std::string folder = folderOf(path_);
    if (disk_->presenceOf(folder + "/" + last.head.fileName, state) != Disk::Presence::Yes) return false;
    const std::int64_t modified = state.modified / 1000;
    return std::abs(quenor::Clock::wall() - modified) < LongestPause && modified > ownEnds().of(folderOf(folder));
}

std::unique_ptr<DiskFile> DayIndex::open(FileUse use) { return disk_->open(path_, use); }

bool DayIndex::load(DiskFile& file, std::vector<std::uint8_t>& bytes) {
    const std::int64_t length = file.length();
    if (length < 0 || length > LongestIndex) return false;
    bytes.resize(length);
    const std::int64_t count = file.read(bytes.data(), bytes.size(), 0);
    bytes.resize(std::max<std::int64_t>(count, 0));
    return count >= 0;
}

bool DayIndex::write(DiskFile& file, std::string_view bytes, std::size_t place) {
    entries_ = nullptr;
    return file.write(bytes.data(), bytes.size(), place);
}

std::shared_ptr<const DayIndex::Entries> DayIndex::read() {
    const std::lock_guard guard(mutex_);
    quenor::FileState state;
    if (disk_->presenceOf(path_, state) != Disk::Presence::Yes) return nullptr;
    if (entries_ != nullptr && state.modified == state_.modified && state.length == state_.length) return entries_;
    const std::int64_t begin = quenor::Clock::steady();
    const auto file = open(FileUse::Read);
    std::vector<std::uint8_t> bytes;
    const bool isLoaded = file != nullptr && load(*file, bytes);
    const std::int64_t duration = (quenor::Clock::steady() - begin) / 1000;
    if (!isLoaded) IndexReadingLog.write(path_, file == nullptr ? "open indexFile failed." : "read indexFile failed");
    if (duration >= StorageParams::instance().indexReadTimeout)
        IndexReadingLog.write(path_, "read indexFile timeout(" + std::to_string(duration) + " ms)");
    if (!isLoaded) return nullptr;
    state_ = state;  // older than the bytes at worst, which costs another look
    return entries_ = std::make_shared<Entries>(parseIndex(bytes));
}

DayIndex::Health DayIndex::health() {
    const Disk::Presence presence = disk_->presenceOf(path_);
    if (presence != Disk::Presence::Yes) return presence == Disk::Presence::No ? Health::Missing : Health::Unknown;
    const auto entries = read();
    if (entries == nullptr) return Health::Unknown;
    if (!entries->empty()) return Health::Good;
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Read);
    std::vector<std::uint8_t> bytes;
    if (file == nullptr || !load(*file, bytes)) return Health::Unknown;
    return endOfIndex(bytes) == 0 ? Health::Good : Health::Damaged;
}

bool DayIndex::create() {
    const std::lock_guard guard(mutex_);
    const Disk::Presence presence = disk_->presenceOf(path_);
    if (presence != Disk::Presence::No) return presence == Disk::Presence::Yes;
    if (!disk_->clear(path_, 0)) return false;
    auto file = open(FileUse::Change);
    if (file != nullptr && write(*file, std::string(FreshLength, '\xFF'), 0)) return true;
    file = nullptr;
    disk_->remove(path_);  // one without its room would fail in the middle of a recording
    return false;
}

bool DayIndex::addEntry(const IndexHead& head, Place& place) {
    const std::lock_guard guard(mutex_);
    const std::string bytes = encodeIndexHead(head);
    const auto file = bytes.empty() ? nullptr : open(FileUse::Change);
    std::vector<std::uint8_t> index;
    std::size_t begin = 0;
    if (file == nullptr || !findEnd(*file, index, begin) || !write(*file, bytes, begin)) return false;
    place = {begin, begin + bytes.size(), begin + bytes.size()};
    return true;
}

/// Where another entry may begin. The last one gets the checksum that it lacks.
bool DayIndex::findEnd(DiskFile& file, std::vector<std::uint8_t>& index, std::size_t& end) {
    if (!load(file, index)) return false;
    const Entries entries = parseIndex(index);
    Place last;
    if (!entries.empty()) last = {entries.back().begin, entries.back().end, entries.back().openBlock};
    if (last.end != last.openBlock && !closeBlock(file, last)) return false;
    end = std::max(endOfIndex(index), last.end);
    return true;
}

bool DayIndex::addItem(const std::string& item, Place& place) {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    if (file == nullptr || (!isFill(*file, place.end) && !moveToEnd(*file, place)) ||
        (place.end - place.openBlock + item.size() > MostBytesOfBlock && !closeBlock(*file, place)) ||
        !write(*file, item, place.end)) {
        return false;
    }
    place.end += item.size();
    return true;
}

bool DayIndex::closeBlock(Place& place) {
    const std::lock_guard guard(mutex_);
    if (place.end == place.openBlock) return true;
    const auto file = open(FileUse::Change);
    return file != nullptr && (isFill(*file, place.end) || moveToEnd(*file, place)) && closeBlock(*file, place);
}

/// Whoever goes on with an entry after his disk has hung may find another one behind it: then his own moves there, as
/// what he has recorded would be lost without its items.
bool DayIndex::moveToEnd(DiskFile& file, Place& place) {
    std::vector<std::uint8_t> index;
    std::size_t end = 0;
    if (!findEnd(file, index, end)) return false;
    const Entries entries = parseIndex(index);
    const auto own = std::find_if(entries.begin(), entries.end(),
                                  [&](const IndexEntry& entry) { return entry.begin == place.begin; });
    if (own == entries.end()) return false;
    const std::string bytes(index.begin() + place.begin, index.begin() + place.end);
    if (!write(file, bytes, end) || !write(file, std::string(own->end - own->begin, '\xFF'), own->begin)) return false;
    place = {end, end + bytes.size(), end + place.openBlock - place.begin};
    return true;
}

bool DayIndex::isFill(DiskFile& file, std::size_t place) {
    std::uint8_t byte = 0xFF;
    return file.read(&byte, 1, place) >= 0 && byte == 0xFF;
}

bool DayIndex::closeBlock(DiskFile& file, Place& place) {
    if (!isFill(file, place.end)) return false;
    // From the file, as items may have been locked since they were written.
    std::vector<std::uint8_t> items(place.end - place.openBlock);
    if (file.read(items.data(), items.size(), place.openBlock) != static_cast<std::int64_t>(items.size())) return false;
    const std::string check = encodeIndexCheck(items);
    if (!write(file, check, place.end)) return false;
    place.end = place.openBlock = place.end + check.size();
    return true;
}

bool DayIndex::sync() {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    return file != nullptr && file->sync();
}

bool DayIndex::setLocked(const TimeSpan& time, bool locked, int& count) {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    std::vector<std::uint8_t> index;
    if (file == nullptr || !load(*file, index)) return false;
    for (const IndexEntry& entry : parseIndex(index)) {
        std::size_t first = entry.end, last = 0;
        for (const IndexItem& item : entry.items) {
            const std::int64_t begin = entry.head.beginTime + item.time;
            if (!time.touches(begin, begin + item.duration)) continue;
            ++count;
            if (item.isLocked == locked) continue;
            index[item.place] ^= IndexLockBit;
            first = std::min(first, item.place);
            last = item.place;
        }
        if (last == 0) continue;
        // The checksums that cover a changed item, in the same write.
        std::size_t block = entry.itemsBegin;
        for (const std::size_t check : entry.checks) {
            if (check > first && block <= last) {
                const std::string bytes = encodeIndexCheck(Bytes(index).subspan(block, check - block));
                std::copy(bytes.begin(), bytes.end(), index.begin() + check);
            }
            block = check + 8;
        }
        const std::string_view changed(reinterpret_cast<const char*>(index.data()) + first, entry.end - first);
        if (!write(*file, changed, first)) return false;
    }
    return file->sync();
}

bool DayIndex::erase(const std::string& fileName, const std::function<bool(const IndexEntry&)>& mayGo) {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    std::vector<std::uint8_t> index;
    if (file == nullptr || !load(*file, index)) return false;
    for (const IndexEntry& entry : parseIndex(index)) {
        if (entry.head.fileName != fileName) continue;
        if (mayGo && !mayGo(entry)) return false;
        if (!write(*file, std::string(entry.end - entry.begin, '\xFF'), entry.begin)) return false;
    }
    return true;
}

bool DayIndex::copyEntry(DayIndex& from, const IndexEntry& entry) {
    std::vector<std::uint8_t> bytes(entry.end - entry.begin);
    {
        const std::lock_guard guard(from.mutex_);
        const auto file = from.open(FileUse::Read);
        const auto length = static_cast<std::int64_t>(bytes.size());
        if (file == nullptr || file->read(bytes.data(), bytes.size(), entry.begin) != length) return false;
    }
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    std::vector<std::uint8_t> index;
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return file != nullptr && load(*file, index) && write(*file, text, endOfIndex(index));
}

bool DayIndex::replaceBy(DayIndex& other) {
    std::vector<std::uint8_t> bytes, old;
    {
        const std::lock_guard guard(other.mutex_);
        const auto file = other.open(FileUse::Read);
        if (file == nullptr || !other.load(*file, bytes)) return false;
    }
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    if (file == nullptr || !load(*file, old)) return false;
    bytes.resize(std::max(bytes.size(), old.size()), 0xFF);
    return write(*file, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, 0) && file->sync();
}

}  // namespace vexcore
