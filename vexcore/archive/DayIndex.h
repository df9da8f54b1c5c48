#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "vexcore/archive/IndexCodec.h"
#include "vexcore/archive/RecordChoice.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {

/// The index of a camera's day on one disk. Everybody in this process who wants one index has the same object, and a
/// lock on the file keeps other processes out while it changes.
class DayIndex {
public:
    static std::shared_ptr<DayIndex> of(std::shared_ptr<Disk> disk, const RecordDay& day,
                                        IndexKind kind = IndexKind::Main);
    DayIndex(std::shared_ptr<Disk> disk, std::string path) : disk_(std::move(disk)), path_(std::move(path)) {}

    static constexpr std::size_t FreshLength = 512 << 10;  // of one that holds nothing yet
    const std::string& path() const { return path_; }

    enum class Health { Good, Missing, Damaged, Unknown };
    Health health();

    using Entries = std::vector<IndexEntry>;
    /// What it holds now, in the order of writing. Null when it is missing or can't be read. With the names of all
    /// files of its day, it may lack entries whose files have gone: once all are known, the rest isn't read, which is
    /// empty room as a rule.
    std::shared_ptr<const Entries> read(const std::set<std::string>& files = {});

    /// Hands on the entry that was written last. Until `use` returns, nobody writes more or begins another one.
    void useLast(const std::function<void(const IndexEntry& last)>& use);

    /// Whether this process records into it, so that it will say more soon.
    bool isGrowing() const { return writers_ > 0; }
    void countWriters(int change);
    /// How many recordings this process has begun so far. A camera may go from one disk to another while somebody
    /// looks, disk by disk, whether it is still recorded, and seem to be on none. When this number has changed, look
    /// again.
    static int countBegun() { return begun_; }
    /// Whether another process seems to do so: the file that was recorded last has just changed.
    bool isGrowingElsewhere(const IndexEntry& last);

    /// Makes an index that holds nothing where there is none.
    bool create();
    /// Makes it hold nothing, if there is nothing that can be read. What it held stays beside it.
    bool clearDamaged();
    /// Whose entry it is, where it begins, where its next bytes go, and the block that they belong to.
    struct Place {
        std::string fileName;
        std::size_t begin = 0;
        std::size_t end = 0;
        std::size_t openBlock = 0;
    };
    /// Begins another entry behind all others.
    bool addEntry(const IndexHead& head, Place& place);
    bool addItem(const std::string& item, Place& place);
    /// Writes the checksum of the items since the last one. Their data has to be safe on the disk before.
    bool closeBlock(Place& place);
    bool sync();

    /// Locks or unlocks what was recorded in some time, and counts it.
    bool setLocked(const TimeSpan& time, bool locked, int& count);
    /// Forgets a file, if `mayGo` agrees. Until it has answered, nothing of the day can be locked.
    bool erase(const std::string& fileName, const std::function<bool(const IndexEntry&)>& mayGo = nullptr);
    /// Forgets all files that have gone.
    bool eraseAll(const std::function<bool(const IndexEntry&)>& hasGone);

    /// Appends an entry as it stands in another index.
    bool copyEntry(DayIndex& from, const IndexEntry& entry);
    /// Takes over all that another index holds, unless this one says something else than `known` by now.
    bool replaceBy(DayIndex& other, const Entries& known);

private:
    std::unique_ptr<DiskFile> open(FileUse use);
    bool load(DiskFile& file, std::vector<std::uint8_t>& bytes);
    bool write(DiskFile& file, std::string_view bytes, std::size_t place);
    bool isFill(DiskFile& file, std::size_t place, std::size_t length);
    bool isWhereItWas(DiskFile& file, const Place& place);
    bool hasEntry();
    bool findEnd(DiskFile& file, std::size_t& end);
    bool makeRoom(DiskFile& file, Place& place, std::size_t length);
    bool closeBlock(DiskFile& file, Place& place);

    const std::shared_ptr<Disk> disk_;
    const std::string path_;
    std::atomic<int> writers_{0};
    static inline std::atomic<int> begun_{0};
    std::mutex mutex_;
    std::weak_ptr<const Entries> entries_;  // as they were when the file had this state, while somebody uses them
    quenor::FileState state_;
    bool wasQuiet_ = false;  // so that another process can't have changed it since without leaving another state
};

}  // namespace vexcore
