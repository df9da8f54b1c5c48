#include "vexcore/storage/RecordDirectory.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/IAlarmListenerEx.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"
#include "vexcore/disks/MountMemory.h"
#include "vexcore/disks/RemoteName.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/storage/DiskSpaceSummary.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t Refused = 60 * Second;  // whoever finds no room tries again each second
constexpr int AlmostFull = 20;                 // when one of so many parts is left
constexpr std::size_t FilesPerCamera = 3;      // to look for at once, as cameras wait for it after a start
constexpr std::int64_t BetweenLooks = Second;  // at what somebody has unlocked

}  // namespace

void RecordDirectory::turn(StorageListener* listener) {
    const std::lock_guard guard(turnMutex_);
    ended_.closeSome();
    const bool isPrepared = maintain();
    if (listener != nullptr && takeLostPlace()) listener->onLostPlace();
    if (isPrepared && !stopped_) {
        const std::string folder = RecordDay::recordFolder(disk_->root(), top_);
        rememberPolicies();
        if (clock_.look(*disk_, folder, newestDay())) {
            CleanSpaceLog.write(folder, "the clock is more than a day ahead: nothing is deleted for its age for a day");
            if (listener != nullptr) listener->onClockJump();
        }
        if (freeSpace() < totalSpace() / AlmostFull) earliest_.keepReady(retention_.countCycling());
        tidy();
    }
    writes_.followClock();
    const int code = judge(isPrepared);
    if (isNews(code) && listener != nullptr) tell(*listener, code);
    const std::int64_t speed = writeSpeed();
    if (std::exchange(loggedSpeed_, speed) != speed)
        WriteSpeedLog.write("", withoutAccount(disk_->root()) + "  write speed is " + std::to_string(speed) + " B/s");
}

std::optional<OldRecord> RecordDirectory::earliest() {
    rememberPolicies();
    if (retention_.takeNewcomer()) earliest_.outdate();
    addUnlocked();
    while (true) {
        const auto record = earliest_.first();
        if (!record || makesRoom(*record)) return record;
        earliest_.forget(*record);
    }
}

/// At midnight all cameras ask at once, and each would look at other days.
void RecordDirectory::addUnlocked() {
    const std::unique_lock guard(lockedMutex_, std::try_to_lock);
    const std::int64_t now = quenor::Clock::steady();
    if (!guard || now < nextLook_) return;
    nextLook_ = now + BetweenLooks;
    std::vector<OldRecord> unlocked;
    for (const RecordDay& day : locked_.takeChanged(*disk_)) listUnlocked(day, unlocked);
    earliest_.add(unlocked);
}

/// Some of those that may make room.
std::vector<OldRecord> RecordDirectory::findEarliest() {
    std::vector<RecordDay> days;
    std::size_t cameras = 0;
    const auto visit = [&](const RecordDay& day) {
        if (!retention_.makesRoom(*parseSourceFolder(day.source))) return true;
        if (days.empty() || days.back().source != day.source) ++cameras;
        days.push_back(day);
        return !stopped_;
    };
    if (!forEachDay(*disk_, {}, "", "", visit, top_)) earliest_.outdate();  // there may be earlier ones
    std::stable_sort(days.begin(), days.end(), [](const auto& a, const auto& b) { return a.day < b.day; });
    std::vector<OldRecord> found;
    LockedDays locked, known;
    {
        const std::lock_guard guard(lockedMutex_);
        known = locked_;
    }
    std::string lastDay;
    for (const RecordDay& day : days) {
        // A day as a whole, as cameras take turns in it.
        if (stopped_ || (day.day != lastDay && found.size() >= FilesPerCamera * cameras)) break;
        lastDay = day.day;
        const Waiting answers(*this);  // a long search is no sign of a disk that hangs
        if (locked.addKept(*disk_, day, known)) continue;
        locked.add(*disk_, day);
        const std::size_t before = found.size();
        if (listUnlocked(day, found) && found.size() == before) locked.setKept(day);
    }
    {
        const std::lock_guard guard(lockedMutex_);
        locked_ = std::move(locked);
    }
    return found;
}

bool RecordDirectory::recycle(const OldRecord& record, const std::string& reason) {
    return settle(record, erase(record), reason);
}

std::string RecordDirectory::roomFor(const RecordRequest& request) {
    return "to make room for " + sourceFolderName(request.source);
}

/// Somebody may have locked it since it was found. It comes back when he unlocks it.
bool RecordDirectory::isLocked(const OldRecord& record) {
    const std::lock_guard guard(lockedMutex_);
    locked_.add(*disk_, record.day);
    std::vector<OldRecord> unlocked;
    listUnlocked(record.day, unlocked);
    return std::find(unlocked.begin(), unlocked.end(), record) == unlocked.end();
}

bool RecordDirectory::settle(const OldRecord& record, bool isGone, const std::string& reason) {
    if (isGone) CleanSpaceLog.write(record.day.file(record.name), "deleted " + reason);
    if (isGone || isLocked(record)) {
        earliest_.forget(record);
    } else {
        earliest_.passOver(record);
    }
    return isGone;
}

/// Since it was found, somebody may have decided to keep what its camera records.
bool RecordDirectory::makesRoom(const OldRecord& record) const {
    return retention_.makesRoom(*parseSourceFolder(record.day.source));
}

int RecordDirectory::replace(const OldRecord& record, const RecordRequest& request, RecordPlace& place) {
    if (!makesRoom(record)) return Result::RecordNoFreeFile;
    // Where files have no equal size, it takes more than one now and then.
    if (recycle(record, roomFor(request)) && hasRoom()) return createFile(request, place);
    room_.leave();
    return Result::RecordNoFreeFile;
}

void RecordDirectory::judgeRoom(std::int64_t roomMade, RoomWatch::Takes takes) {
    if (room_.judge(roomMade, takes))
        CleanSpaceLog.write(disk_->root(), "the disk is full for other reasons: at most one recording a minute goes");
}

bool RecordDirectory::nameFile(RecordPlace& place, const std::string& name) {
    for (int i = 0; i < 100; ++i) {
        place.head.fileName = i == 0 ? name : name + std::to_string(i);
        const Disk::Presence presence = place.disk->presenceOf(place.path());
        if (presence != Disk::Presence::Yes) return presence == Disk::Presence::No;
    }
    return false;
}

void RecordDirectory::keepToday(const OldRecord& record) {
    const std::lock_guard guard(mutex_);
    ofToday_[record] = quenor::Clock::steady();
}

bool RecordDirectory::isOfToday(const OldRecord& record) const {
    const std::lock_guard guard(mutex_);
    return ofToday_.contains(record);
}

void RecordDirectory::deleteOutdated(std::int64_t now) {
    {
        const std::int64_t yesterday = quenor::Clock::steady() - quenor::MicrosecondsPerDay;
        const std::lock_guard guard(mutex_);  // also where nothing is deleted for its age: they would grow for ever
        std::erase_if(ofToday_, [&](const auto& begun) { return begun.second < yesterday; });
    }
    if (!isUsable() || !clock_.isTrusted()) return;
    const auto visit = [&](const RecordDay& day) {
        // Asked for each file, as somebody may decide to keep them meanwhile.
        const auto limit = [&] { return retention_.outdatedBefore(*parseSourceFolder(day.source), now).value_or(0); };
        if (day.day > dayName(limit())) return !stopped_;
        std::vector<OldRecord> records;
        listUnlocked(day, records);
        for (const OldRecord& record : records) {
            if (record.endTime < limit() && !isOfToday(record))
                recycle(record, "as it is older than its camera's days to keep");
        }
        return !stopped_;
    };
    forEachDay(*disk_, {}, "", "", visit, top_);
}

void RecordDirectory::tell(StorageListener& listener, int code) const {
    const std::string& root = disk_->root();
    const bool works = code == RecorderAlarm::DiskWorks, isFull = code == RecorderAlarm::DiskFull;
    DirectoryLog.write(root, works ? "state is ok" : isFull ? "is almost full" : "my disk status is not ok");
    const DirectorySettings settings = this->settings();
    const char* slow = isHanging()        ? "it doesn't answer"
                       : writes_.isSlow() ? "it takes seconds for a write again and again"
                                          : "";
    if (*slow != '\0')
        SlowDiskLog.write("", "RecordDir(" + withoutAccount(settings.diskName) + ") read/write abnormal: " + slow);
    const char* source = settings.kind == DiskKind::Card    ? "SDCard"
                         : settings.kind == DiskKind::Share ? "NasDisk"
                         : settings.kind == DiskKind::Ftp   ? "FtpDisk"
                                                            : "";
    listener.onDiskAlarm({code, settings.diskName, source, settings.group, settings.attribute});
}

/// Whether to tell it now.
bool RecordDirectory::isNews(int code) {
    const std::int64_t now = quenor::Clock::steady(), interval = alarmInterval_;
    const bool isDue = code != RecorderAlarm::DiskWorks && interval > 0 && now - lastTold_ >= interval;
    if (lastAlarm_.exchange(code) == code && !isDue) return false;
    lastTold_ = now;
    return true;
}

RecordDirectory::Condition RecordDirectory::condition() const {
    if (isUsableNow()) return writes_.isSlow() ? Condition::Slow : Condition::Good;
    const bool isBeginning = lastAlarm_ == 0 && disk_->state() != Disk::Failed && !isHanging();
    return isBeginning ? Condition::Unknown : Condition::Failed;
}

void RecordDirectory::tellHanging(StorageListener& listener) {
    const int failed = failure();
    if (isHanging() && isNews(failed)) tell(listener, failed);
}

void RecordDirectory::tellFull(StorageListener& listener, const RecordSource& source) {
    {
        const std::lock_guard guard(mutex_);
        refused_[sourceFolderName(source)] = quenor::Clock::steady();
    }
    constexpr int full = RecorderAlarm::DiskFull;
    // One that counts as failed says only that; both alarms would take turns for ever.
    if (writes_.isSlow() || !isUsableNow() || !isNews(full)) return;
    const DirectorySettings settings = this->settings();
    listener.onDiskAlarm({full, settings.diskName, "disk", settings.group, settings.attribute});
}

void RecordDirectory::forgetRefusal(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    refused_.erase(sourceFolderName(source));
}

bool RecordDirectory::lacksRoom() const {
    if (hasRoom()) return false;
    const std::int64_t now = quenor::Clock::steady();
    const std::lock_guard guard(mutex_);
    return std::any_of(refused_.begin(), refused_.end(),
                       [now](const auto& refusal) { return now - refusal.second < Refused; });
}

/// The alarm for one that doesn't work.
int RecordDirectory::failure() const {
    const DiskKind kind = settings().kind;
    const bool isAway = kind == DiskKind::Share && (disk_->isOutOfReach() || isHanging());
    return kind == DiskKind::Ftp || isAway ? RecorderAlarm::ServerFailed : RecorderAlarm::DiskFailed;
}

/// The alarm that fits.
int RecordDirectory::judge(bool isPrepared) {
    if (!isPrepared || isHanging()) return failure();
    if (writes_.isSlow()) return RecorderAlarm::DiskFailed;
    if (lacksRoom()) return RecorderAlarm::DiskFull;
    const DirectorySettings settings = this->settings();
    // On a disk of this computer all directories count together.
    const bool isFull = settings.kind != DiskKind::Local &&
                        DiskSpaceSummary{totalSpace(), freeSpace(), settings.alarmThreshold}.isTooFull();
    return isFull ? RecorderAlarm::DiskFull : RecorderAlarm::DiskWorks;
}

void RecordDirectory::close(const std::shared_ptr<RecordWriter>& writer) {
    if (stopped_) {
        writer->close();  // no turn comes any more
    } else {
        ended_.close(writer);
    }
}

DirectorySettings RecordDirectory::settings() const {
    const std::lock_guard guard(mutex_);
    return settings_;
}

void RecordDirectory::change(const DirectorySettings& settings) {
    const std::lock_guard guard(mutex_);
    int full = RecorderAlarm::DiskFull;
    if (settings_.alarmThreshold != settings.alarmThreshold) lastAlarm_.compare_exchange_strong(full, 0);
    settings_ = settings;
}

}  // namespace vexcore
