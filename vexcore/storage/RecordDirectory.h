#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/archive/DirectorySettings.h"
#include "vexcore/disks/Disk.h"
#include "vexcore/storage/AnswerWatch.h"
#include "vexcore/storage/ClockWatch.h"
#include "vexcore/storage/EarliestRecords.h"
#include "vexcore/storage/EndedFiles.h"
#include "vexcore/storage/LockedDays.h"
#include "vexcore/storage/RecordDirWriteState.h"
#include "vexcore/storage/RecordRequest.h"
#include "vexcore/storage/RecordRetention.h"
#include "vexcore/storage/RecordWriter.h"
#include "vexcore/storage/RoomWatch.h"
#include "vexcore/storage/SourcePolicy.h"
#include "vexcore/storage/StorageListener.h"

namespace vexcore {

/// One place for recordings or pictures: local disks and shares have an index, FTP servers have none, pictures have one
/// of their own. A thread of its own calls `turn` every two seconds, so a disk that hangs holds up nobody else;
/// whatever doesn't say that it may take long answers at once.
class RecordDirectory {
public:
    /// `top` is the folder below the disk's root.
    RecordDirectory(DirectorySettings settings, std::shared_ptr<Disk> disk, std::string top = "record")
        : disk_(std::move(disk)), top_(std::move(top)), settings_(std::move(settings)) {}
    virtual ~RecordDirectory() = default;

    DirectorySettings settings() const;
    void change(const DirectorySettings& settings);
    /// Cameras are recorded here by these policies now.
    void follow(const std::vector<SourcePolicy>& policies) { retention_.follow(policies); }
    void add(const SourcePolicy& policy) { retention_.add(policy); }
    /// May take long when something is new: the disk has to know how long recordings are kept before it has any. False
    /// when it can't be written.
    bool rememberPolicies() { return retention_.remember(*disk_, RecordDay::recordFolder(disk_->root(), top_)); }
    Disk& disk() const { return *disk_; }

    /// May take long: looks after the disk, prepares files, tidies. The listener may be null.
    void turn(StorageListener* listener);
    /// The next turns end soon.
    void stop() { stopped_ = true; }

    /// Whether recordings can be made here: the disk works, and the last turn has prepared it. It may be so busy that
    /// they wait.
    bool isUsable() const { return isPrepared_ && disk_->state() == Disk::Usable; }
    /// Whether they can without waiting for a disk that hangs.
    bool isUsableNow() const { return isUsable() && !isHanging(); }
    /// The same for whoever may record elsewhere: the worst comes first. Unknown until the first turn has ended.
    enum class Condition { Unknown, Failed, Slow, Good };
    Condition condition() const;
    virtual bool hasRoom() const = 0;
    /// Bytes for recordings, in all and still to be had.
    virtual std::int64_t totalSpace() const = 0;
    virtual std::int64_t freeSpace() const = 0;
    /// Files that were made for recordings, and how many of them wait for one.
    struct FileCounts {
        int all = 0, free = 0;
    };
    virtual FileCounts fileCounts() const { return {}; }

    /// May take long. 0 or a record code.
    virtual int createFile(const RecordRequest& request, RecordPlace& place) = 0;
    /// May take long: when the last part of the camera's newest recording of the day began; 0 for none.
    virtual std::int64_t lastTime(const RecordRequest&) { return 0; }
    /// Takes a file back that nothing could be recorded into. Otherwise each attempt would cost another one, and in the
    /// end a recording. Where the disk had no room for the index, the file makes it.
    virtual void takeBack(const RecordPlace&, bool /*isRefused*/ = false) {}

    /// May take long: gets room back that needs no recording to go. Whether there is some now.
    virtual bool reclaim() { return hasRoom(); }
    /// The same thoroughly, for who would be refused otherwise: also what somebody has deleted by hand. It costs so
    /// much that it is done once a minute at most.
    virtual bool recount() { return hasRoom(); }
    /// May take long: the disk refuses that file, or what is written to it, after it has taken so many bytes of it.
    /// Whether it is full, so that recordings have to go.
    virtual bool isFullFor(const RecordPlace&, std::int64_t /*taken*/) { return false; }
    /// May take long: the earliest recording that may make room. It stays the answer until somebody tries to recycle
    /// it.
    std::optional<OldRecord> earliest();
    /// One has come from elsewhere that may be earlier than those that are known.
    void addOld(const OldRecord& record) { earliest_.add({record}); }
    /// Promises it to one who wants to replace it. False when somebody else was faster.
    bool take(const OldRecord& record) { return earliest_.forget(record); }
    /// May take long: deletes it and keeps its room. False for one that is locked or in use. The log tells the reason.
    bool recycle(const OldRecord& record, const std::string& reason);
    /// Whether recordings that go make room here.
    RoomWatch& room() { return room_; }
    /// Tells what a file takes for which room was made at that time, as `RoomWatch::judge`.
    void judgeRoom(std::int64_t roomMade, RoomWatch::Takes takes);
    /// Recycles a recording and makes a file in its room, which nobody else takes in between.
    virtual int replace(const OldRecord& record, const RecordRequest& request, RecordPlace& place);
    /// When the newest recording was made that the disk holds, to the day; 0 for none.
    virtual std::int64_t newestDay() const { return 0; }

    /// May take long: deletes what is too old, unless the clock has just jumped ahead.
    void deleteOutdated(std::int64_t now);

    /// So many cameras are recorded in all. The more there are, the slower a disk may be before it counts as failed.
    void setCameraCount(int count) { writes_.setLimit(count); }
    /// Forgets how slow the disk was, as somebody has repaired it.
    void resetWriteState() { writes_.reset(); }
    /// Tells that so much was written, and how many microseconds it took.
    virtual void countWritten(std::int64_t bytes, std::int64_t duration) { writes_.count(bytes, duration); }
    /// Bytes a second in the last ten minutes or more.
    std::int64_t writeSpeed() const { return writes_.speed(); }

    /// Whoever waits for the disk says so, as long as this object lives.
    struct Waiting : AnswerWatch::Waiting {
        explicit Waiting(RecordDirectory& directory) : AnswerWatch::Waiting(directory.answers_) {}
    };
    bool isHanging() const { return answers_.isHanging(); }
    bool holdsSomebodyUp() const { return answers_.holdsSomebodyUp(); }
    /// Says that the disk has failed, once; its own thread may hang, too.
    void tellHanging(StorageListener& listener);
    /// Says that a camera found no room here, once as long as one of them does.
    void tellFull(StorageListener& listener, const RecordSource& source);
    /// It has found some since, here or elsewhere.
    void forgetRefusal(const RecordSource& source);
    /// All that is said once while it lasts is said again after so many seconds; 0 is never.
    void setDiskAlarmInterval(int seconds) { alarmInterval_ = seconds * quenor::Second; }

    /// Closes a file that has ended, or leaves that to the next turns while another one is being closed.
    void close(const std::shared_ptr<RecordWriter>& writer);
    /// Takes a file whose disk has failed: the next turn closes it, so that the camera can go on elsewhere at once.
    void closeLater(std::shared_ptr<RecordWriter> writer) { ended_.add(std::move(writer)); }

protected:
    /// What a turn does to the disk. Says whether it is prepared for recordings, which `isPrepared_` then holds.
    virtual bool maintain() = 0;
    /// What has time until it is known which recordings may go, as cameras may wait for that.
    virtual void tidy() {}
    /// Adds the files of a day that may go now. Repairs a damaged index on the way; what it couldn't read, which may be
    /// locked, counts next time. False when more may go later though no index changes.
    virtual bool listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) = 0;
    /// Deletes a file and keeps its room, unless it is locked or in use.
    virtual bool erase(const OldRecord& record) = 0;
    /// It is being recorded, though its date lies in the past: after a power cut, clocks may begin there. For a day, it
    /// isn't deleted for its age.
    void keepToday(const OldRecord& record);
    /// Names the file of a place, with a number behind it where a recording of the same second has that name. False
    /// when that can't be told.
    static bool nameFile(RecordPlace& place, const std::string& name);
    bool makesRoom(const OldRecord& record) const;
    /// Whether a camera found none lately. That all files are used says nothing, as earlier recordings may go.
    bool lacksRoom() const;
    /// Tells what became of one that had to go, and why it had to.
    bool settle(const OldRecord& record, bool isGone, const std::string& reason);
    static std::string roomFor(const RecordRequest& request);

    const std::shared_ptr<Disk> disk_;
    const std::string top_;
    std::atomic<bool> isPrepared_{false};  // the disk has what recordings need, such as folders and files
    std::atomic<bool> stopped_{false};
    RecordRetention retention_;
    EndedFiles ended_;

private:
    std::vector<OldRecord> findEarliest();
    void addUnlocked();
    bool isLocked(const OldRecord& record);
    bool isOfToday(const OldRecord& record) const;
    int judge(bool isPrepared);
    int failure() const;
    bool isNews(int code);
    void tell(StorageListener& listener, int code) const;

    std::atomic<int> lastAlarm_{0};
    std::atomic<std::int64_t> lastTold_{0};  // on the steady clock
    std::atomic<std::int64_t> alarmInterval_{0};

    std::mutex turnMutex_;  // one turn at a time; nothing else waits for it
    AnswerWatch answers_;
    ClockWatch clock_;
    RoomWatch room_;
    RecordDirWriteState writes_;
    std::int64_t loggedSpeed_ = 0;
    EarliestRecords earliest_{[this] { return findEarliest(); }};
    std::mutex lockedMutex_;     // held over the disk
    LockedDays locked_;          // among which the earliest were found
    std::int64_t nextLook_ = 0;  // at them, on the steady clock

    mutable std::mutex mutex_;
    DirectorySettings settings_;
    std::map<OldRecord, std::int64_t> ofToday_;    // when they began, on the steady clock
    std::map<std::string, std::int64_t> refused_;  // cameras that lack room, and when that was, on the steady clock
};

}  // namespace vexcore
