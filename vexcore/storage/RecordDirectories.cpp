#include "vexcore/storage/RecordDirectories.h"

#include <algorithm>

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/Results.h"
#include "vexcore/disks/DiskMaker.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/storage/GroupFigures.h"
#include "vexcore/storage/IndexedDirectory.h"
#include "vexcore/storage/PlainDirectory.h"
#include "vexcore/storage/RecordRoom.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t BusySpeed = 100 << 20;  // bytes a second that are enough for one disk
constexpr std::int64_t Grace = 60 * Second;    // an application that changes policies may not be done yet
constexpr std::int64_t BetweenSpaceChecks = 120 * Second;

/// First on disks that hold nobody up. Where all are full, whoever looks for the earliest recording would wait for the
/// slow ones, too.
int findRoomSoon(RecordDirectories::Directories& candidates, const RecordRequest& request, bool isCycle,
                 RecordPlace& place, std::shared_ptr<RecordDirectory>& directory) {
    const auto slow = std::stable_partition(candidates.begin(), candidates.end(),
                                            [](const auto& candidate) { return !candidate->holdsSomebodyUp(); });
    if (slow != candidates.begin() && slow != candidates.end()) {
        RecordRequest quick = request;
        if (std::find(candidates.begin(), slow, request.endedIn) == slow) quick.ended = std::nullopt;
        const int result = findRoom({candidates.begin(), slow}, quick, isCycle, place, directory);
        if (result == 0 || result == Result::RecordFrameDropped) return result;
    }
    return findRoom(candidates, request, isCycle, place, directory);
}

}  // namespace

std::shared_ptr<RecordDirectory> makeRecordDirectory(const DirectorySettings& settings) {
    const auto disk = findDisk(settings.kind, settings.diskName);
    if (disk == nullptr || settings.fileSize <= 0) return nullptr;
    if (settings.kind == DiskKind::Ftp) return std::make_shared<PlainDirectory>(settings, disk);
    return std::make_shared<IndexedDirectory>(settings, disk);
}

/// What the thread of a directory does every two seconds.
void RecordDirectories::watch(RecordDirectory& directory, std::int64_t& nextDeletion) {
    struct Forward : StorageListener {
        explicit Forward(RecordDirectories& owner) : all(owner) {}
        void onDiskAlarm(const DiskAlarm& alarm) override {
            all.listener_.call([&](StorageListener& listener) { listener.onDiskAlarm(alarm); });
        }
        void onClockJump() override {
            all.listener_.call([](StorageListener& listener) { listener.onClockJump(); });
        }
        void onLostPlace() override {
            all.listener_.call([](StorageListener& listener) { listener.onLostPlace(); });
        }
        RecordDirectories& all;
    } listener(*this);
    {
        const std::lock_guard guard(mutex_);  // no older policy may take the place of one that is just being set
        directory.follow(openPolicies(directory.settings().group));
    }
    if (const int cameras = cameraCount(); cameras > 0) directory.setCameraCount(cameras);
    directory.setDiskAlarmInterval(alarmInterval_);
    directory.turn(&listener);
    tellHanging();  // one that hangs can't tell it by itself
    const std::int64_t now = quenor::Clock::steady();
    if (now < lastChange_ + Grace) return;
    // One thread does it for all.
    std::int64_t due = nextSpaceCheck_;
    if (now >= due && nextSpaceCheck_.compare_exchange_strong(due, now + BetweenSpaceChecks)) tellFullDisks();
    if (now < nextDeletion) return;
    nextDeletion = now + quenor::MicrosecondsPerHour;
    directory.deleteOutdated(quenor::Clock::localWall() / Second);
}

/// Where the system had no thread to give, or no memory for one, whoever records tries again.
void RecordDirectories::startWorkers() {
    for (Place& place : places_) {
        if (place.worker == nullptr) {
            const auto turn = [this, made = place.directory, next = std::int64_t{0}]() mutable { watch(*made, next); };
            // What was decided since the last turn has to hold for the next program, too.
            const auto last = [made = place.directory] {
                if (made->isUsable()) made->rememberPolicies();  // others would be waited for once more
            };
            place.worker = workers_.start("dirStatusDetectionThread", turn, last);
        }
        workers_.keepRunning(place.worker);
    }
}

void RecordDirectories::setDirectories(const std::vector<DirectorySettings>& settings) {
    std::vector<Place> old;
    {
        const std::lock_guard guard(mutex_);
        // The present ones count until all others are made: should memory run out, recordings go on.
        std::vector<Place> present;
        old = places_;
        bool isNews = false;  // an application may name the same again and again
        for (const DirectorySettings& wanted : joinFolders(settings)) {
            const auto known = std::find_if(old.begin(), old.end(), [&](const Place& place) {
                return place.directory->settings().root == wanted.root;
            });
            if (known != old.end()) {
                findDisk(wanted.kind, wanted.diskName);  // tells a share its new password
                isNews |= known->directory->settings() != wanted;
                known->directory->change(wanted);
                present.push_back(*known);
                old.erase(known);
            } else if (const auto made = make_(wanted)) {
                present.push_back({made, nullptr});
                isNews = true;
            }
        }
        if (isNews || !old.empty()) lastChange_ = quenor::Clock::steady();
        places_.swap(present);
        quenor::withinMemory("a disk's thread", [this] { startWorkers(); });
    }
    for (Place& place : old) {
        DirectoryLog.write(place.directory->disk().root(), "stopDetectionThread");
        place.directory->stop();
        place.directory = nullptr;  // a share is left by its worker, when nobody else uses it
        if (place.worker != nullptr) workers_.retire(place.worker);
    }
}

void RecordDirectories::stop() {
    setDirectories({});
    workers_.end();
}

RecordDirectories::Directories RecordDirectories::directories() const {
    const std::lock_guard guard(mutex_);
    Directories all;
    for (const Place& place : places_) all.push_back(place.directory);
    return all;
}

RecordDirectories::Directories RecordDirectories::directoriesFor(const RecordSource& source, bool isBackup) const {
    const auto group = groupOf(source);
    Directories all = directories();
    std::erase_if(all, [&](const auto& directory) {
        const DirectorySettings settings = directory->settings();
        return settings.group != group || settings.isForBackups() != isBackup;
    });
    return all;
}

void RecordDirectories::setPolicy(const SourcePolicy& policy) {
    SourcePolicy own = policy;
    const std::lock_guard guard(mutex_);
    policies_.reserve(policies_.size() + 1);  // first, as the camera is recorded by the old one when memory runs out
    const bool isKnown = std::any_of(policies_.begin(), policies_.end(), [&](const SourcePolicy& p) {
        return p.source.isSameCamera(policy.source) && p.keepsLike(policy);
    });
    std::erase_if(policies_, [&](const SourcePolicy& p) { return p.source.isSameCamera(policy.source); });
    policies_.push_back(std::move(own));
    if (!isKnown) lastChange_ = quenor::Clock::steady();
    for (const Place& place : places_) {
        if (place.directory->settings().group == policy.group) place.directory->add(policy);
    }
}

void RecordDirectories::closePolicy(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    for (SourcePolicy& policy : policies_) {
        if (policy.source.isSameCamera(source)) policy.isOpen = false;
    }
    for (const Place& place : places_) place.directory->follow(openPolicies(place.directory->settings().group));
}

void RecordDirectories::removePolicy(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    std::erase_if(policies_, [&](const SourcePolicy& p) { return p.source.isSameCamera(source); });
}

void RecordDirectories::clearPolicies() {
    const std::lock_guard guard(mutex_);
    policies_.clear();
}

std::vector<SourcePolicy> RecordDirectories::policies(int group) const {
    const std::lock_guard guard(mutex_);
    return openPolicies(group);
}

std::vector<SourcePolicy> RecordDirectories::openPolicies(int group) const {
    std::vector<SourcePolicy> found;
    std::copy_if(policies_.begin(), policies_.end(), std::back_inserter(found),
                 [&](const SourcePolicy& policy) { return policy.isOpen && policy.group == group; });
    return found;
}

int RecordDirectories::cameraCount() const {
    const std::lock_guard guard(mutex_);
    return static_cast<int>(
        std::count_if(policies_.begin(), policies_.end(), [](const SourcePolicy& policy) { return policy.isOpen; }));
}

/// Nothing without a policy.
std::optional<int> RecordDirectories::groupOf(const RecordSource& source) const {
    const std::lock_guard guard(mutex_);
    for (const SourcePolicy& policy : policies_) {
        if (policy.source.isSameCamera(source)) return policy.group;
    }
    return std::nullopt;
}

/// The disks for a camera's next file, in the order in which they take turns. 0 or a record code.
int RecordDirectories::findCandidates(const RecordSource& source, bool isBackup, SourcePolicy& policy,
                                      Directories& candidates) {
    const std::lock_guard guard(mutex_);
    const auto found = std::find_if(policies_.begin(), policies_.end(),
                                    [&](const SourcePolicy& p) { return p.source.isSameCamera(source); });
    if (found == policies_.end()) return Result::RecordNoPolicy;
    policy = *found;
    startWorkers();
    bool hasGroup = false;
    const std::size_t count = places_.size();
    std::size_t first = lastUsed_;
    for (std::size_t i = 1; i <= count; ++i) {
        const auto& next = places_[(lastUsed_ + i) % count].directory;
        const DirectorySettings settings = next->settings();
        if (settings.group != policy.group) continue;
        hasGroup = true;
        if (settings.isForBackups() != isBackup) continue;
        // Cameras that begin at the same moment take turns, too.
        if (candidates.empty()) first = (lastUsed_ + i) % count;
        candidates.push_back(next);
    }
    lastUsed_ = first;
    return hasGroup ? 0 : Result::RecordNoGroup;
}

int RecordDirectories::createFile(const RecordRequest& request, bool isBackup, RecordPlace& place,
                                  std::shared_ptr<RecordDirectory>& directory) {
    SourcePolicy policy;
    Directories candidates;
    int result = findCandidates(request.source, isBackup, policy, candidates);
    if (result != 0) return result;
    std::stable_partition(candidates.begin(), candidates.end(),
                          [](const auto& candidate) { return candidate->writeSpeed() < BusySpeed; });
    std::erase_if(candidates, [](const auto& candidate) { return !candidate->isUsable(); });
    if (candidates.empty()) return Result::RecordNoUsableDirectory;
    const auto isHanging = [](const auto& candidate) { return candidate->isHanging(); };
    if (!std::all_of(candidates.begin(), candidates.end(), isHanging)) std::erase_if(candidates, isHanging);
    std::stable_partition(candidates.begin(), candidates.end(),
                          [&](const auto& candidate) { return candidate == request.last; });

    for (const auto& candidate : candidates) candidate->add(policy);
    result = findRoomSoon(candidates, request, policy.isCycle, place, directory);
    if (result == Result::RecordNoRoom) {
        tellFull(candidates, request.source);
        // What comes home from a backup disk may wait there.
        if (!request.isCopy) listener_.call([&](StorageListener& listener) { listener.onNoRoom(request.source); });
    }
    if (result != 0) return result;
    for (const auto& candidate : candidates) candidate->forgetRefusal(request.source);
    const std::lock_guard guard(mutex_);
    const auto used =
        std::find_if(places_.begin(), places_.end(), [&](const Place& p) { return p.directory == directory; });
    lastUsed_ = used - places_.begin();
    return 0;
}

std::shared_ptr<RecordDirectory> RecordDirectories::lastOf(const RecordRequest& request,
                                                           std::int64_t& elsewhere) const {
    std::shared_ptr<RecordDirectory> last;
    std::int64_t newest = 0;
    const auto group = groupOf(request.source);
    for (const auto& directory : directories()) {
        // No other group's disk may hold the camera up, but before the start it may have been in another group.
        if (directory->settings().group != group && request.endedIn != nullptr) continue;
        if (!directory->isUsableNow()) return nullptr;
        const RecordDirectory::Waiting waiting(*directory);
        const std::int64_t next = directory->lastTime(request);
        if (next >= newest) last = next > newest ? directory : nullptr;  // of two in one second nobody knows
        elsewhere = std::max(elsewhere, std::min(newest, next));
        newest = std::max(newest, next);
    }
    return last;
}

void RecordDirectories::tellFull(const Directories& full, const RecordSource& source) {
    for (const auto& directory : full) {
        listener_.call([&](StorageListener& listener) { directory->tellFull(listener, source); });
    }
}

bool RecordDirectories::isFor(const RecordSource& source, bool isBackup,
                              const std::shared_ptr<RecordDirectory>& directory) const {
    const Directories all = directoriesFor(source, isBackup);
    return std::find(all.begin(), all.end(), directory) != all.end();
}

bool RecordDirectories::hasDiskFor(const RecordSource& source, bool isBackup) const {
    const Directories all = directoriesFor(source, isBackup);
    return std::any_of(all.begin(), all.end(),
                       [](const auto& directory) { return directory->isUsableNow() && !directory->holdsSomebodyUp(); });
}

void RecordDirectories::tellHanging() {
    for (const auto& directory : directories()) {
        listener_.call([&](StorageListener& listener) { directory->tellHanging(listener); });
    }
}

void RecordDirectories::tellFullDisks() {
    for (const auto& alarm : findFullDisks(directories())) {
        listener_.call([&](StorageListener& listener) { listener.onDiskAlarm(alarm); });
    }
}

void RecordDirectories::resetWriteStates(const std::string& diskName) {
    for (const auto& directory : directories()) {
        if (directory->settings().diskName.find(diskName) != std::string::npos) directory->resetWriteState();
    }
}

std::int64_t RecordDirectories::newestDay() const {
    std::int64_t newest = 0;
    for (const auto& directory : directories()) newest = std::max(newest, directory->newestDay());
    return newest;
}

}  // namespace vexcore
