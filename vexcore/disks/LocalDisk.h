#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>

#include "vexcore/disks/Disk.h"
#include "vexcore/disks/DiskErrors.h"

namespace vexcore {

class SharedFile;

/// A folder on a disk of this computer, or on a share that is mounted. Below it no link is followed and no pipe opened:
/// others may have put them there.
class LocalDisk : public Disk {
public:
    explicit LocalDisk(std::string root) : Disk(std::move(root)) {}

    /// Failed too while a check takes too long.
    State state() const override;
    int countFailures() const override { return failures_; }
    int countRefusals() const override { return refusals_; }
    bool isReadable() const override { return isReadable_ && !hangs(); }
    bool hangs() const override;
    bool isBarePlace() const override { return isBarePlace_; }
    /// Failed too when none lies at a place where one should be: what was recorded there would fill the system's own
    /// disk. So it is once when another one lies there than before. Files that somebody records or plays on a disk that
    /// was taken out or marked as failed are closed, so that it can be unmounted.
    State check() override;

    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override;
    using Disk::presenceOf;
    Presence presenceOf(const std::string& path, quenor::FileState& state) override;
    bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override;
    bool makeFolder(const std::string& path) override;
    bool removeEmptyFolder(const std::string& path) override;
    bool move(const std::string& from, const std::string& to) override;
    bool remove(const std::string& path) override;
    bool clear(const std::string& path, std::int64_t length) override;
    bool space(quenor::DiskSpace& space) override;

    /// Takes the result of a call on this disk, and logs why one failed. A failure that concerns all of it changes the
    /// state.
    bool judge(bool done, const std::string& path = "");
    /// The same for a call that reads what a file holds. A bad sector takes a part of it, and nothing of the disk.
    bool judgePart(bool done, const std::string& path);
    /// The same for a call that looks for files. Only if such a one fails, the disk can't be read any more.
    bool judgeReading(bool done, const std::string& path = "");

protected:
    /// Whether the disk that lies there is the one that is meant.
    virtual bool isRightDisk(std::uint64_t disk);

    DiskErrors errors_;

private:
    friend class LocalFile;
    /// Then it may be a stick, which takes so long for what all cameras write in a minute that they can't wait for it.
    /// With many, a hard disk would have to seek too often for smaller pieces.
    bool hasFewFilesOpen();
    void fail();
    const char* whyTakenOut(quenor::FileState& state);
    void closeFiles();

    static constexpr std::uint64_t NoDisk = quenor::FilePlace::NoDisk;
    quenor::FilePlace place(const std::string& path) const {
        return {root(), isLeft_ || isSilent_ ? NoDisk : disk_.load(), path};
    }
    quenor::FilePlace placeToRead(const std::string& path) const {
        return {root(), isSilent_ ? NoDisk : present_.load(), path};
    }
    bool isFree(const quenor::FilePlace& place, quenor::File& file);

    std::mutex mutex_;  // for moments
    std::set<std::shared_ptr<SharedFile>> used_;
    std::string mountPlace_;                        // where the disk was mounted
    std::atomic<bool> isLeft_{false};               // taken out or marked as failed
    std::atomic<bool> isSilent_{false};             // its server, for which only the next check waits again
    std::atomic<const char*> lastReason_{nullptr};  // why the last check failed

    std::atomic<State> state_{Unknown};
    std::atomic<int> failures_{0}, refusals_{0};
    std::atomic<std::int64_t> checkingSince_{0};  // 0 when nobody checks
    std::atomic<bool> isReadable_{true}, isBarePlace_{false};
    std::atomic<std::uint64_t> disk_{0};     // which one it was when it was usable; no other is written to
    std::atomic<std::uint64_t> present_{0};  // which one lay there at the last check; no other is read
};

}  // namespace vexcore
