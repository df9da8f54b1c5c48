#include "vexcore/archive/DayIndex.h"

#include <algorithm>
#include <map>

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/archive/StorageParams.h"
#include "vexcore/disks/BadSectors.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestIndex = 8 << 20;  // a day under constant alarm takes one
constexpr std::int64_t LongestPause =
    30 * quenor::Second;  // between two writes, as some cameras send a key picture that rarely

constexpr std::int64_t ShortestQuiet = quenor::Second;  // two changes within a few ms leave the same time
constexpr std::size_t SpareRoom = 256;  // so that entries behind one that still grows seldom have to move

// What a day with some alarms takes, and one that was recorded as a whole. More and smaller pieces would cost a hard
// disk more time than they save.
constexpr std::size_t UsualLengths[] = {32 << 10, 384 << 10};
constexpr std::size_t LeastFill = 1024;  // longer than anything within an entry that looks like it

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

/// What an index holds. Its items lie in one piece of memory: to get and return it in small ones takes longer than to
/// read the index.
struct Contents {
    explicit Contents(Bytes index) : entries(parseIndex(index, &memory)) {}
    std::pmr::monotonic_buffer_resource memory{quenor::SecondsPerDay * sizeof(IndexItem)};  // most last a second
    DayIndex::Entries entries;
};

/// Reads the begin of an index until that is enough. False when it takes the whole.
bool readUntil(DiskFile& file, const std::function<bool(Bytes)>& isEnough) {
    std::vector<std::uint8_t> bytes;
    for (const std::size_t length : UsualLengths) {
        const std::size_t known = bytes.size(), more = length - known;
        bytes.resize(length);
        if (file.read(&bytes[known], more, known) != static_cast<std::int64_t>(more)) return false;
        if (isEnough(bytes)) return true;
    }
    return false;
}

/// As much of an index as it takes to know all files of its day; null when that is the whole. What was deleted leaves
/// the same as empty room, so only the files tell where an index ends.
std::shared_ptr<const Contents> readUntilKnown(DiskFile& file, const std::set<std::string>& files) {
    std::shared_ptr<const Contents> contents;
    const auto knowsAll = [&](Bytes bytes) {
        if (endOfIndex(bytes.last(LeastFill)) > 0) return false;  // an entry may go on there
        contents = std::make_shared<const Contents>(bytes);
        std::set<std::string> missing = files;
        for (const IndexEntry& entry : contents->entries) missing.erase(entry.head.fileName);
        return missing.empty();
    };
    return readUntil(file, knowsAll) ? contents : nullptr;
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
    const auto tellEnd = [this] { ownEnds().set(folderOf(folderOf(path_))); };
    // Without memory, playback waits half a minute for more.
    if ((writers_ += change) == 0) quenor::withinMemory("the end of a recording", tellEnd);
    if (change > 0) ++begun_;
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
    const std::int64_t count = readAround(file, bytes, 0, IndexDamage);
    bytes.resize(std::max<std::int64_t>(count, 0));
    return count >= 0;
}

bool DayIndex::write(DiskFile& file, std::string_view bytes, std::size_t place) {
    entries_.reset();
    return file.write(bytes.data(), bytes.size(), place);
}

std::shared_ptr<const DayIndex::Entries> DayIndex::read(const std::set<std::string>& files) {
    const std::lock_guard guard(mutex_);
    quenor::FileState state;
    if (disk_->presenceOf(path_, state) != Disk::Presence::Yes) return nullptr;
    const bool isSame = state.modified == state_.modified && state.length == state_.length;
    const auto known = entries_.lock();
    // What grows here is forgotten at each write, so a change that left no other state is seen a second later.
    if (known != nullptr && isSame && (wasQuiet_ || isGrowing())) return known;
    const std::int64_t begin = quenor::Clock::steady();
    const auto file = open(FileUse::Read);
    const auto part = file == nullptr || files.empty() ? nullptr : readUntilKnown(*file, files);
    std::vector<std::uint8_t> bytes;
    const bool isLoaded = part != nullptr || (file != nullptr && load(*file, bytes));
    const std::int64_t duration = (quenor::Clock::steady() - begin) / 1000;
    if (!isLoaded) IndexReadingLog.write(path_, file == nullptr ? "open indexFile failed." : "read indexFile failed");
    if (duration >= StorageParams::instance().indexReadTimeout)
        IndexReadingLog.write(path_, "read indexFile timeout(" + std::to_string(duration) + " ms)");
    if (!isLoaded) return nullptr;
    if (part != nullptr) return {part, &part->entries};
    state_ = state;  // older than the bytes at worst, which costs another look
    wasQuiet_ = state.modified / 1000 < quenor::Clock::wall() - ShortestQuiet;
    const auto contents = std::make_shared<const Contents>(bytes);
    const std::shared_ptr<const Entries> entries(contents, &contents->entries);
    entries_ = entries;
    return entries;
}

void DayIndex::useLast(const std::function<void(const IndexEntry& last)>& use) {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    std::vector<std::uint8_t> index;
    if (file == nullptr || !load(*file, index)) return;
    const Entries entries = parseIndex(index);
    if (!entries.empty()) use(entries.back());
}

/// Its first entry nearly always tells that it is sound, and a disk may hold tens of thousands.
bool DayIndex::hasEntry() {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Read);
    return file != nullptr && readUntil(*file, [](Bytes bytes) { return !parseIndex(bytes).empty(); });
}

DayIndex::Health DayIndex::health() {
    const Disk::Presence presence = disk_->presenceOf(path_);
    if (presence != Disk::Presence::Yes) return presence == Disk::Presence::No ? Health::Missing : Health::Unknown;
    if (hasEntry()) return Health::Good;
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
    // Another program may make it at the same moment, and soon write to it.
    if (open(FileUse::Append) == nullptr) return false;
    auto file = open(FileUse::Change);
    const std::int64_t length = file == nullptr ? -1 : file->length();
    if (length > 0 || (length == 0 && write(*file, std::string(FreshLength, '\xFF'), 0))) return true;
    file = nullptr;
    disk_->remove(path_);  // one without its room would fail in the middle of a recording
    return false;
}

bool DayIndex::clearDamaged() {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    std::vector<std::uint8_t> bytes;
    if (file == nullptr || !load(*file, bytes) || !parseIndex(bytes).empty()) return false;
    if (const auto copy = disk_->open(path_ + ".damaged", FileUse::Append))
        copy->write(bytes.data(), bytes.size(), copy->length());
    return write(*file, std::string(std::max(bytes.size(), FreshLength), '\xFF'), 0);
}

bool DayIndex::addEntry(const IndexHead& head, Place& place) {
    const std::lock_guard guard(mutex_);
    const std::string bytes = encodeIndexHead(head);
    const auto file = bytes.empty() ? nullptr : open(FileUse::Change);
    std::size_t begin = 0;
    if (file == nullptr || !findEnd(*file, begin) || !write(*file, bytes, begin)) return false;
    place = {head.fileName, begin, begin + bytes.size(), begin + bytes.size()};
    return true;
}

/// Where another entry may begin. The last one gets the checksum that it lacks, unless something unreadable follows, or
/// room for it where its file isn't safe on the disk yet.
bool DayIndex::findEnd(DiskFile& file, std::size_t& end) {
    std::vector<std::uint8_t> index;
    if (!load(file, index)) return false;
    end = endOfIndex(index);
    const Entries entries = parseIndex(index);
    if (entries.empty()) return true;
    const IndexEntry& last = entries.back();
    end = std::max(end, last.end);
    if (last.isClosed() || last.end < end) return true;
    if (writers_ > 1) {
        end = last.end + IndexCheckLength;
        return true;
    }
    Place place{last.head.fileName, last.begin, last.end, last.openBlock};
    if (!closeBlock(file, place)) return false;
    end = place.end;
    return true;
}

bool DayIndex::addItem(const std::string& item, Place& place) {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    if (file == nullptr || !makeRoom(*file, place, item.size() + IndexCheckLength) ||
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
    return file != nullptr && makeRoom(*file, place, IndexCheckLength) &&
           (place.end == place.openBlock || closeBlock(*file, place));
}

/// Makes sure that so many bytes can follow an entry. Another one may have begun behind it, since its disk has hung or
/// another program records the same camera. That one moves on, as entries stand in the order of recording; whoever
/// writes it finds it by its name.
bool DayIndex::makeRoom(DiskFile& file, Place& place, std::size_t length) {
    if (isWhereItWas(file, place) && isFill(file, place.end, length)) return true;
    std::vector<std::uint8_t> index;
    if (!load(file, index)) return false;
    const Entries entries = parseIndex(index);
    const auto own = std::find_if(entries.begin(), entries.end(),
                                  [&](const IndexEntry& entry) { return entry.head.fileName == place.fileName; });
    if (own == entries.end()) return false;
    const std::size_t end = own->begin + place.end - place.begin;
    const bool wasClosed = own->isClosed() && own->end == end + IndexCheckLength;  // by who began the next one
    const std::size_t openBlock = own->begin + place.openBlock - place.begin;
    place = {place.fileName, own->begin, wasClosed ? own->end : end, wasClosed ? own->end : openBlock};
    const std::size_t last = std::max(endOfIndex(index), place.end);
    const std::size_t next = std::next(own) == entries.end() ? last : std::next(own)->begin;
    if (next < place.end) return false;
    const bool fits = next == last || next - place.end >= length;
    std::string bytes(fits ? next - place.end : length + SpareRoom, '\xFF');
    if (!fits) bytes.append(reinterpret_cast<const char*>(&index[next]), last - next);
    return write(file, bytes, place.end);
}

bool DayIndex::isWhereItWas(DiskFile& file, const Place& place) {
    std::string begin = encodeIndexFrame(place.fileName + ',');
    begin.resize(begin.size() - IndexMarkLength);
    std::string found(begin.size(), '\0');
    return file.read(found.data(), found.size(), place.begin) >= 0 && found == begin;
}

bool DayIndex::isFill(DiskFile& file, std::size_t place, std::size_t length) {
    std::string bytes(length, '\xFF');
    return file.read(bytes.data(), length, place) >= 0 && bytes.find_first_not_of('\xFF') == std::string::npos;
}

bool DayIndex::closeBlock(DiskFile& file, Place& place) {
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
    const int before = count;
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
            block = check + IndexCheckLength;
        }
        const std::string_view changed(reinterpret_cast<const char*>(index.data()) + first, entry.end - first);
        if (!write(*file, changed, first)) return false;
    }
    return count == before || file->sync();  // most days of most disks hold nothing of that time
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

bool DayIndex::eraseAll(const std::function<bool(const IndexEntry&)>& hasGone) {
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    std::vector<std::uint8_t> index;
    if (file == nullptr || !load(*file, index)) return false;
    const Entries entries = parseIndex(index);
    return std::all_of(entries.begin(), entries.end(), [&](const IndexEntry& entry) {
        return !hasGone(entry) || write(*file, std::string(entry.end - entry.begin, '\xFF'), entry.begin);
    });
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

bool DayIndex::replaceBy(DayIndex& other, const Entries& known) {
    std::vector<std::uint8_t> bytes, old;
    {
        const std::lock_guard guard(other.mutex_);
        const auto file = other.open(FileUse::Read);
        if (file == nullptr || !other.load(*file, bytes)) return false;
    }
    const std::lock_guard guard(mutex_);
    const auto file = open(FileUse::Change);
    if (file == nullptr || !load(*file, old) || parseIndex(old) != known) return false;
    bytes.resize(std::max(bytes.size(), old.size()), 0xFF);
    return write(*file, {reinterpret_cast<const char*>(bytes.data()), bytes.size()}, 0) && file->sync();
}

}  // namespace vexcore
