#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/thread/ListenerSlot.h"
#include "vexcore/disks/DiskWorkers.h"
#include "vexcore/storage/RecordDirectory.h"

namespace vexcore {

/// A directory for recordings on that kind of disk; null where none can be.
std::shared_ptr<RecordDirectory> makeRecordDirectory(const DirectorySettings& settings);

/// All places for recordings, or all for pictures. They form groups; a camera is recorded into one group, and its files
/// take turns on the disks there.
class RecordDirectories {
public:
    using Maker = std::function<std::shared_ptr<RecordDirectory>(const DirectorySettings&)>;
    explicit RecordDirectories(Maker make = makeRecordDirectory) : make_(std::move(make)) {}
    ~RecordDirectories() { stop(); }

    /// Borrowed; null is none. After this call the old one isn't called any more.
    void setListener(StorageListener* listener) { listener_.set(listener); }
    /// Directories that are named again stay as they are, with new settings. An empty list leaves none.
    void setDirectories(const std::vector<DirectorySettings>& settings);
    using Directories = std::vector<std::shared_ptr<RecordDirectory>>;
    Directories directories() const;
    /// Those into which a camera is recorded, or backed up; none without a policy.
    Directories directoriesFor(const RecordSource& source, bool isBackup) const;
    void stop();
    /// An alarm that is told once is told again after so many seconds, as long as its cause lasts; 0, as at first, is
    /// never. Whoever wants that calls it, nobody here does.
    void setDiskAlarmInterval(int seconds) { alarmInterval_ = seconds; }
    /// Forgets how slow disks were whose names hold this text: whoever has repaired them calls it, nobody here does.
    void resetWriteStates(const std::string& diskName);

    void setPolicy(const SourcePolicy& policy);
    /// Nobody records the camera any more. Its policy stays, for what is still to be stored.
    void closePolicy(const RecordSource& source);
    // Whoever gives one up for good calls these two, nobody here does.
    void removePolicy(const RecordSource& source);
    void clearPolicies();

    /// Of the cameras that are recorded into a group.
    std::vector<SourcePolicy> policies(int group) const;

    /// Chooses a directory and makes a file in it; where all are full, the earliest recordings go.
    int createFile(const RecordRequest& request, bool isBackup, RecordPlace& place,
                   std::shared_ptr<RecordDirectory>& directory);

    /// May take long: where the newest recording lies that the camera made that day. Null for none, also when a disk
    /// can't tell now. And how new the newest is that lies elsewhere.
    std::shared_ptr<RecordDirectory> lastOf(const RecordRequest& request, std::int64_t& elsewhere) const;

    /// Whether a camera may be recorded, or backed up, into that directory.
    bool isFor(const RecordSource& source, bool isBackup, const std::shared_ptr<RecordDirectory>& directory) const;
    /// Whether a camera can be recorded, or backed up, onto a disk that neither hangs nor holds somebody up: another
    /// file on a slow one would only make it slower.
    bool hasDiskFor(const RecordSource& source, bool isBackup) const;
    /// Tells of disks that hang, each once.
    void tellHanging();
    /// Tells of disks of this computer that are fuller than an application wants, each time that it is called.
    void tellFullDisks();

    /// The beginning of the last day of which a disk holds recordings, in seconds; 0 without any.
    std::int64_t newestDay() const;

private:
    struct Place {
        std::shared_ptr<RecordDirectory> directory;
        std::shared_ptr<DiskWorkers::Worker> worker;  // null until there is memory for it
    };
    std::optional<int> groupOf(const RecordSource& source) const;
    int findCandidates(const RecordSource& source, bool isBackup, SourcePolicy& policy, Directories& candidates);
    void tellFull(const Directories& full, const RecordSource& source);
    int cameraCount() const;
    std::vector<SourcePolicy> openPolicies(int group) const;
    void startWorkers();
    void watch(RecordDirectory& directory, std::int64_t& nextDeletion);

    const Maker make_;
    mutable std::mutex mutex_;
    std::vector<Place> places_;
    std::vector<SourcePolicy> policies_;
    std::size_t lastUsed_ = 0;
    std::atomic<int> alarmInterval_{0};

    // On the steady clock.
    std::atomic<std::int64_t> lastChange_{0};  // of a policy or a directory
    std::atomic<std::int64_t> nextSpaceCheck_{0};

    quenor::ListenerSlot<StorageListener> listener_;
    DiskWorkers workers_;  // last, so that they end before what they use
};

}  // namespace vexcore
