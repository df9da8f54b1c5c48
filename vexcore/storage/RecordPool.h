#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <string>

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
    /// Makes one more file. False when the disk is full.
    bool make();

    /// Gives its empty files other numbers where that takes it to make `highest` the highest one, by which the files
    /// are counted. False, without change, when they are more. Whoever plans a disk anew calls it, nobody here does.
    bool renumber(int highest);

    /// Empties a file and moves it to where `path` wants it; the number is what the names of its recordings begin with,
    /// -1 for none. False when there is no file left.
    bool take(const std::function<std::string(int number)>& path);
    /// Deletes one of the files, so that the disk has room for something else.
    bool drop();
    /// Takes a recording back, which keeps its name. False while somebody plays or records it.
    bool give(const std::string& path);
    static std::string binFolder(const std::string& root);

    /// How many recordings may still be made.
    int freeCount() const { return free_; }
    /// How many files were ever made.
    int madeCount() const { return made_; }

private:
    struct Waiting {
        std::string path;
        int number;
    };
    bool find();
    bool takeKnown(const std::function<std::string(int number)>& path);
    void enter(const std::string& folder, const std::string& name);
    std::string emptyName(int number) const;
    void count();

    const std::shared_ptr<Disk> disk_;
    const std::int64_t fileSize_;
    const std::string owner_;
    const std::string emptyFolder_;
    const std::string binFolder_;

    std::mutex mutex_;  // held over the disk, which only those wait for who want a file of this disk
    std::multimap<int, Waiting> empty_;
    std::multimap<int, Waiting> bin_;
    std::minstd_rand random_;
    std::atomic<int> free_{0};
    std::atomic<int> made_{0};
};

}  // namespace vexcore
