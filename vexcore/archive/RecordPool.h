#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "vexcore/disks/Disk.h"

namespace vexcore {

/// The files of one disk that wait to be recorded into. They are made beforehand and all have one size, so that a
/// recording never finds the disk full, and whoever else uses the disk can't take its room. Files whose recordings were
/// deleted come back and are used again.
class RecordPool {
public:
    /// The owner's name is part of the names of the files that this pool makes.
    RecordPool(std::shared_ptr<Disk> disk, std::int64_t fileSize, std::string owner);

    /// Finds out what there is.
    bool load();
    /// Whether the file is there that tells how many were made.
    bool hasMark() const { return hasMark_; }
    /// Whether that one can be written. When another user has recorded here, nothing can, and no recording can go.
    bool isWritable();

    using Names = std::set<std::string>;
    /// May take long: counts all files anew, as somebody may have deleted some by hand. `addRecorded` adds the names of
    /// those that hold recordings, the oldest first, and gives false when the disk can't tell; others take and give
    /// files meanwhile. False when nobody knows how many there are.
    bool recount(const std::function<bool(Names& names)>& addRecorded);
    /// Deletes the empty files of other owners.
    bool removeOthers();

    /// How many files there should be, recorded ones included.
    void plan(int files);
    /// The same where that are fewer than before: of those above it, up to so many are too many. What other programs
    /// make later isn't.
    void reduce(int files, int most);
    bool isMissingFiles() const { return made_ < planned_; }
    int excess() const { return std::clamp(made_ - limit_, 0, surplus_.load()); }
    /// Makes up to so many of those that are missing, as long as nobody waits for one.
    void fill(int most);
    /// Deletes up to so many of those that wait. The number that went.
    int shrink(int most);

    /// Gives empty files other numbers where that takes it to make `highest` the highest one, by which the files are
    /// counted. False, without change, when they are more.
    bool renumber(int highest);

    /// Empties a file and moves it to where `path` wants it; the number is what the names of its recordings begin with,
    /// -1 for none. Makes it when none waits. 0 or a record code: Result::RecordNoFreeFile when there is none,
    /// Result::RecordIoError when one that is there, or could be made, can't be had now.
    int take(const std::function<std::string(int number)>& path);
    /// Takes a recording back, which keeps its name. False while somebody plays or records it. One that may wait for
    /// its next use is emptied at once.
    bool give(const std::string& path, bool mayWait = false);
    /// The same, emptied, for somebody who has no pool: whoever has one finds the file there.
    static bool discard(Disk& disk, const std::string& path);

    /// How many recordings may still be made.
    int freeCount() const { return free_; }
    /// How many files there are, recorded ones included, as far as the highest number tells.
    int madeCount() const { return made_; }
    /// How many of them have their room. Where files get it only as they are written, that are the recorded ones.
    int heldCount();

private:
    struct Waiting {
        std::string path;
        int number;
    };
    using Files = std::multimap<int, Waiting>;
    bool find();
    bool make();
    bool isFull(const std::string& path) const;
    std::int64_t roomOf(const std::string& path);
    bool fits(const std::string& path);
    int drop(const std::function<Files*()>& next);
    Files& nextFiles() { return empty_.size() > 1 ? empty_ : bin_; }
    bool setHighest(int highest);
    int takeKnown(const std::function<std::string(int number)>& path);
    bool canOpenFiles() const;
    void enter(const std::string& folder, const std::string& name);
    void addWaiting(Names& names) const;
    std::string emptyName(int number) const;
    void count();

    const std::shared_ptr<Disk> disk_;
    const std::int64_t fileSize_;
    const std::string owner_;
    const std::string emptyFolder_;
    const std::string binFolder_;

    std::mutex mutex_;  // held over the disk, which only those wait for who want a file of this disk
    Files empty_, bin_;
    std::map<std::string, int> failures_;  // of files at which the disk failed
    std::minstd_rand random_;
    std::optional<std::vector<std::pair<std::string, std::string>>> renamed_;  // while somebody counts
    std::atomic<int> free_{0}, made_{0}, planned_{0};
    std::atomic<int> limit_{0}, surplus_{0};  // so many are to go, as long as there are more than the limit
    std::atomic<int> takers_{0};
    std::atomic<bool> hasMark_{false};
};

}  // namespace vexcore
