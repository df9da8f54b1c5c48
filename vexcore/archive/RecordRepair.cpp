#include "vexcore/archive/RecordRepair.h"

#include <algorithm>
#include <mutex>
#include <set>

#include "vexcore/archive/IndexDraft.h"
#include "vexcore/archive/RecordStream.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {
namespace {

class DayRepair {
public:
    DayRepair(const std::shared_ptr<Disk>& disk, const RecordDay& day,
              const std::function<void(const std::string&)>& giveBack)
        : disk_(disk), day_(day), giveBack_(giveBack), index_(DayIndex::of(disk, day)) {}

    bool run() {
        std::vector<quenor::FolderEntry> found;
        if (!disk_->list(day_.folder(), found)) return false;
        for (const auto& entry : found) {
            if (!entry.isFolder && parseRecordFileName(entry.name, day_.source)) strays_.insert(entry.name);
            wasLocked_ |= day_.file(entry.name) == day_.lockMark();
            if (entry.name.ends_with(".new")) disk_->remove(day_.file(entry.name));  // an earlier version's draft
        }
        files_ = strays_;
        const DayIndex::Health health = index_->health();
        if (health == DayIndex::Health::Unknown) return false;
        isDamaged_ = health == DayIndex::Health::Damaged;
        if (isDamaged_) IndexReadingLog.write(index_->path(), "is damaged as a whole");
        for (const IndexKind kind : {IndexKind::Backup, IndexKind::Repaired}) {
            if (const auto others = DayIndex::of(disk_, day_, kind)->read()) forgetStrays(*others);
        }
        if (isDamaged_ && strays_.empty()) index_->clearDamaged();
        if (health != DayIndex::Health::Good && strays_.empty()) return true;

        const Entries before = read();
        if (!claimLast()) return true;
        Entries known = read();  // as who recorded it may have written down its end meanwhile
        if (known->size() != before->size()) return false;
        forgetStrays(*known);
        // A full disk may have had no room for the mark.
        wasLocked_ |=
            std::any_of(known->begin(), known->end(), [](const IndexEntry& entry) { return entry.isLocked(); });
        if (std::any_of(strays_.begin(), strays_.end(), [this](const auto& name) { return isInUse(name); }))
            return true;

        if (!known->empty()) {
            const IndexEntry& last = known->back();
            lastIsWhole_ = finish(index_, last, {nullptr, goesOnLocked(last)});
        }
        known = read();
        const auto isRecorded = [&](const IndexEntry& entry) {  // by somebody who has begun before the last one
            return &entry != &known->back() && !isSound(entry) && isInUse(entry.head.fileName);
        };
        if (std::any_of(known->begin(), known->end(), isRecorded)) return true;
        const bool allSound = std::all_of(known->begin(), known->end(), [&](const IndexEntry& entry) {
            return &entry == &known->back() ? lastIsWhole_ : isSound(entry);
        });
        if (allSound && strays_.empty()) return true;
        const bool isWhole = rebuild(*known);
        IndexReadingLog.write(index_->path(), (allSound ? "" : "is broken, ") + std::to_string(strays_.size()) +
                                                  " recordings stood in none: " +
                                                  (isWhole ? "written anew" : "can't be written anew now"));
        return isWhole;
    }

private:
    using Entries = std::shared_ptr<const DayIndex::Entries>;

    Entries read() {
        const Entries entries = index_->read();
        return entries != nullptr ? entries : std::make_shared<const DayIndex::Entries>();
    }

    void forgetStrays(const DayIndex::Entries& known) {
        for (const IndexEntry& entry : known) strays_.erase(entry.head.fileName);
    }

    bool isInUse(const std::string& name) {
        return disk_->presenceOf(day_.file(name)) == Disk::Presence::Yes &&
               disk_->open(day_.file(name), FileUse::Alone) == nullptr;
    }

    /// Keeps everybody from going on with the file that was recorded last; others may play it. False while somebody
    /// uses it.
    bool claimLast() {
        bool isFree = true;
        index_->useLast([&](const IndexEntry& last) {
            isFree = !isInUse(last.head.fileName);
            if (isFree) last_ = disk_->open(day_.file(last.head.fileName), FileUse::Record);
        });
        return isFree;
    }

    /// Not so when the process has no descriptors left, for instance.
    bool canOpenFiles() {
        std::vector<quenor::FolderEntry> files;
        return disk_->list(day_.folder(), files);
    }

    bool isSound(const IndexEntry& entry) const {
        return !entry.isBroken && !entry.items.empty() && entry.isClosed() && files_.contains(entry.head.fileName);
    }

    /// Whether what an entry doesn't tell of counts as locked: as what came just before it, if that is known.
    bool goesOnLocked(const IndexEntry& entry) const {
        const bool isKnown = !entry.isBroken && !entry.items.empty();
        return isKnown ? entry.items.back().isLocked : wasLocked_ || entry.isLocked();
    }

    /// What is known of the places in a file: its stream tells neither alarms nor locks.
    struct Marks {
        const IndexEntry* entry = nullptr;  // as it was read
        bool isLocked = false;              // what that doesn't tell of

        void set(std::int64_t offset, RecordStretch& stretch) const {
            stretch.isLocked = isLocked;
            if (entry == nullptr || entry->isBroken) return;
            const auto item =
                std::upper_bound(entry->items.begin(), entry->items.end(), offset,
                                 [](std::int64_t place, const IndexItem& i) { return place < i.offset + i.size; });
            if (item == entry->items.end()) return;
            stretch.isLocked = item->isLocked;
            stretch.alarms = item->alarms;
        }
    };

    /// Completes an entry that is the last one of its index. False when it says more than there is.
    bool finish(const std::shared_ptr<DayIndex>& index, const IndexEntry& entry, const Marks& marks) {
        if (entry.isBroken || entry.items.empty() || !files_.contains(entry.head.fileName)) return false;
        const auto file = disk_->open(day_.file(entry.head.fileName), FileUse::Read);
        if (file == nullptr) return false;
        const bool isWhole =
            RecordStream::endOfPackets(*file, entry.dataSize(), entry.dataSize() + PacketSize) == entry.dataSize();
        if (isWhole && entry.isClosed()) return true;
        const auto key =
            std::find_if(entry.items.rbegin(), entry.items.rend(), [](const auto& item) { return item.isKey; });
        if (key == entry.items.rend()) return false;
        const auto unsure = std::find_if(entry.items.begin(), entry.items.end(),
                                         [&](const IndexItem& item) { return item.place >= entry.openBlock; });
        if (unsure != entry.items.end() &&
            RecordStream::endOfPackets(*file, unsure->offset, entry.dataSize()) != entry.dataSize()) {
            return false;
        }
        IndexWriter writer(index);
        writer.resume(entry);
        RecordStream stream(*file, key->offset, entry.head.beginTime + key->time);
        bool isIndexed = true;
        const auto add = [&](std::int64_t offset, RecordStretch stretch) {
            const std::int64_t known = std::clamp<std::int64_t>(entry.dataSize() - offset, 0, stretch.size);
            stretch.size -= known;
            stretch.isKey &= known == 0;
            marks.set(offset + known, stretch);
            return isIndexed = stretch.size == 0 || writer.add(stretch);
        };
        stream.read(add);  // up to a place that can't be read
        return isIndexed && writer.finishItem() && writer.closeBlock();
    }

    /// Writes the whole index anew: what is sound as it stands, the rest from the streams.
    bool rebuild(const DayIndex::Entries& known) {
        const auto fresh = IndexDraft::make(index_->path());
        std::vector<std::pair<std::int64_t, std::string>> missing;
        for (const std::string& name : strays_) {
            if (const auto parsed = parseRecordFileName(name, day_.source))
                missing.emplace_back(parsed->beginTime, name);
        }
        std::sort(missing.begin(), missing.end());
        auto next = missing.begin();
        const auto addMissing = [&](std::int64_t before) {
            for (; next != missing.end() && next->first < before; ++next) {
                const IndexHead head = headFromName(next->second, next->first);
                if (!addFromStream(fresh, head, {nullptr, wasLocked_})) return false;
            }
            return true;
        };
        for (const IndexEntry& entry : known) {
            if (!addMissing(entry.head.beginTime)) return false;
            const bool isWhole = &entry == &known.back() ? lastIsWhole_ : isSound(entry);
            const Marks marks{&entry, goesOnLocked(entry)};
            const bool done = isWhole ? fresh->copyEntry(*index_, entry)
                                      : keepSure(fresh, entry, marks) || addFromStream(fresh, entry.head, marks);
            if (!done) return false;
        }
        // Until now, a damaged one shows that the day has to be repaired, should this be cut short.
        return addMissing(INT64_MAX) && (!isDamaged_ || index_->clearDamaged()) && index_->create() &&
               index_->replaceBy(*fresh, known);
    }

    /// What checksums cover was safe on the disk before them. Only the rest has to come from the stream.
    bool keepSure(const std::shared_ptr<DayIndex>& target, const IndexEntry& entry, const Marks& marks) {
        IndexEntry sure = entry;
        sure.end = entry.sureEnd;
        if (sure.end <= sure.itemsBegin || !target->copyEntry(*index_, sure)) return false;
        const Entries copied = target->read();
        if (copied != nullptr && !copied->empty() && finish(target, copied->back(), marks)) return true;
        target->erase(entry.head.fileName);
        return false;
    }

    /// False when nothing can be read now. Of a file that can't be read while others can, what the index says stays.
    bool addFromStream(const std::shared_ptr<DayIndex>& target, IndexHead head, const Marks& marks) {
        const std::string path = day_.file(head.fileName);
        const auto file = disk_->open(path, FileUse::Read);
        if (file == nullptr) {
            const bool isKept = marks.entry != nullptr && disk_->presenceOf(path) != Disk::Presence::No;
            return disk_->state() == Disk::Usable && canOpenFiles() &&
                   (!isKept || target->copyEntry(*index_, *marks.entry));
        }
        std::vector<RecordStretch> stretches;
        RecordStream stream(*file, 0, head.beginTime);
        const bool read = stream.read([&](std::int64_t offset, const RecordStretch& stretch) {
            marks.set(offset, stretches.emplace_back(stretch));
            return true;
        });
        if (!read && stretches.empty())  // otherwise up to a bad place
            return disk_->state() == Disk::Usable &&
                   (marks.entry == nullptr || target->copyEntry(*index_, *marks.entry));
        if (stream.end() == 0) {
            last_ = nullptr;  // this may be the one
            giveBack_(head.fileName);
            return true;
        }
        if (stream.attributes().width != 0) head.stream = stream.attributes();
        head.version = 3;
        IndexWriter writer(target);
        if (!writer.begin(head)) return false;
        const auto add = [&](const RecordStretch& stretch) { return writer.add(stretch); };
        return std::all_of(stretches.begin(), stretches.end(), add) && writer.finishItem() && writer.closeBlock();
    }

    const std::shared_ptr<Disk> disk_;
    const RecordDay day_;
    const std::function<void(const std::string&)>& giveBack_;
    const std::shared_ptr<DayIndex> index_;
    std::set<std::string> files_;
    std::set<std::string> strays_;  // those that stand in no index
    std::unique_ptr<DiskFile> last_;
    bool isDamaged_ = false;
    bool wasLocked_ = false;
    bool lastIsWhole_ = false;
};

/// One repairs a day at a time: the recorder does, and whoever deletes something.
class Turn {
public:
    explicit Turn(std::string day) : day_(std::move(day)) {
        const std::lock_guard guard(mutex());
        isMine_ = days().insert(day_).second;
    }
    ~Turn() {
        const std::lock_guard guard(mutex());
        if (isMine_) days().erase(day_);
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
    bool isMine() const { return isMine_; }

private:
    static std::mutex& mutex() {
        static std::mutex mutex;
        return mutex;
    }
    static std::set<std::string>& days() {
        static auto& days = *new std::set<std::string>;  // never destroyed: cameras are recorded until the very end
        return days;
    }

    const std::string day_;
    bool isMine_ = false;
};

}  // namespace

bool repairDay(const std::shared_ptr<Disk>& disk, const RecordDay& day,
               const std::function<void(const std::string&)>& giveBack) {
    const Turn turn(day.folder());
    return turn.isMine() && DayRepair(disk, day, giveBack).run();
}

}  // namespace vexcore
