// How many files a disk has for recordings: counting them, and making or deleting some. The pool keeps four numbers:
// how many there are (made), how many there should be (planned: more are made until then), above how many they are too
// many (limit), and how many of those have to go (surplus: not what another program makes there later).

#include "vexcore/storage/IndexedDirectory.h"

#include <algorithm>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/archive/DayWalk.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr int FilesPerTurn = 64;                 // so that recording begins long before a large disk is prepared
constexpr std::int64_t LeftOnCards = 300 << 20;  // for whatever else a memory card is used for
constexpr int LeastFiles = 2;                    // one tells how many there are, and nobody records into it
constexpr std::int64_t BetweenPlans = 60 * Second;
constexpr std::int64_t BetweenCounts = 60 * Second;
constexpr int PauseForCount = 20;  // times as long as it took

/// They take 95 % of the space that may be used.
std::int64_t filesIn(std::int64_t space, std::int64_t fileSize) { return space / 100 * 95 / fileSize; }

}  // namespace

/// The pool knows by its highest empty file how many there are. When somebody has deleted that one, they are counted:
/// otherwise as many would be made again.
bool IndexedDirectory::loadPool() { return pool_.load() && (pool_.hasMark() || countFiles(0)); }

/// Somebody may have deleted recordings by hand, or emptied the bin, and the pool still counts their files. To look for
/// those takes long on a large disk, so it isn't done again before a while has passed.
bool IndexedDirectory::countFiles(std::int64_t interval) {
    const std::lock_guard guard(countMutex_);
    const std::int64_t begin = quenor::Clock::steady();
    if (interval != 0 && begin < lastCount_ + std::max(interval, countPause_)) return false;
    emptyClearedFolders();
    const bool isDone = pool_.recount([this](RecordPool::Names& names) { return listFiles(names); });
    lastCount_ = quenor::Clock::steady();
    countPause_ = PauseForCount * (lastCount_ - begin);
    return isDone;
}

/// The oldest days come first: a recording that makes room meanwhile moves to a newer one.
bool IndexedDirectory::listFiles(RecordPool::Names& names) {
    std::vector<RecordDay> days;
    const auto add = [&](const RecordDay& day) {
        days.push_back(day);
        return !stopped_;
    };
    if (!forEachDay(*disk_, {}, "", "", add)) return false;
    for (const std::string& folder : clearedFolders()) {  // what is still played there
        std::vector<std::string> left;
        listDays(*disk_, folder, "", "", left);
        for (const std::string& day : left) days.push_back({disk_->root(), folder, day});
    }
    std::stable_sort(days.begin(), days.end(), [](const auto& a, const auto& b) { return a.day < b.day; });
    for (const RecordDay& day : days) {
        const Waiting answers(*this);  // a long count is no sign of a disk that hangs
        std::vector<quenor::FolderEntry> files;
        const bool isKnown = disk_->list(day.folder(), files) || disk_->presenceOf(day.folder()) == Disk::Presence::No;
        if (stopped_ || !isKnown) return false;
        for (const auto& file : files) {
            if (isRecordFile(file.name)) names.insert(file.name);
        }
    }
    return true;
}

bool IndexedDirectory::recount() {
    if (isUsable()) countFiles(BetweenCounts);
    return hasRoom();
}

/// How many files the directory will have, and at most that many where the application has set no limit.
bool IndexedDirectory::planFiles(int most) {
    quenor::DiskSpace space;
    if (!disk_->space(space)) return false;
    const DirectorySettings wanted = settings();
    const auto limit = [](std::int64_t usable) { return usable == 0 ? INT64_MAX : usable; };
    const bool isFirst = !plannedSpace_, isLess = !isFirst && limit(wanted.usableSpace) < limit(*plannedSpace_);
    if (plannedSpace_ != wanted.usableSpace) mostFiles_ = 0;
    plannedSpace_ = wanted.usableSpace;
    const int heldFiles = pool_.heldCount();
    const std::int64_t held = heldFiles * fileSize_;
    const bool fits = wanted.usableSpace != 0 && wanted.usableSpace - held < space.free;
    std::int64_t all = fits ? wanted.usableSpace : std::min(space.free + held, space.total);
    if (wanted.kind == DiskKind::Card) all = std::max<std::int64_t>(std::min(all, space.total - LeftOnCards), 0);
    int files = static_cast<int>(filesIn(all, fileSize_));
    if (wanted.usableSpace == 0) files = std::min(files, most);
    mostFiles_ = std::max(mostFiles_, files);
    // Only who wants less than before takes room away from recordings: not somebody else who fills the disk, and not
    // one of two programs that want different amounts. At the start nobody knows that, and only empty files go.
    if (fits && (isFirst || isLess)) {
        pool_.reduce(files, isFirst ? pool_.freeCount() : INT_MAX);
        mayTakeRecordings_ = isLess;
    } else if (heldFiles < pool_.madeCount()) {
        pool_.reduce(files, pool_.freeCount());  // others have their room by now
    } else {
        pool_.plan(files);
    }
    return true;
}

/// Without a limit, what others leave beyond what there was before is theirs, unless a camera has no room at all.
int IndexedDirectory::mostWanted() const { return mostFiles_ >= LeastFiles && !lacksRoom() ? mostFiles_ : INT_MAX; }

/// Where others had filled the disk, there may be room again for what the application allows.
bool IndexedDirectory::mayHaveMore() {
    const std::int64_t now = quenor::Clock::steady();
    const std::int64_t allowed = *plannedSpace_ == 0 ? mostWanted() : filesIn(*plannedSpace_, fileSize_);
    const bool hasAll = pool_.isMissingFiles() || pool_.madeCount() >= std::max<std::int64_t>(allowed, LeastFiles);
    if (hasAll || now < nextPlan_) return false;
    nextPlan_ = now + BetweenPlans;
    return true;
}

/// Makes files that are missing, and gives those back that are too many. When recordings hold all that are left, they
/// make room as soon as one has to go anyway.
void IndexedDirectory::keepToPlan() {
    if (plannedSpace_ != settings().usableSpace) planFiles();
    if (mayHaveMore()) planFiles(mostWanted());
    pool_.fill(FilesPerTurn);
    if (pool_.excess() > 0 && pool_.load()) hasLess_ |= pool_.shrink(std::min(pool_.excess(), FilesPerTurn)) > 0;
    // Another program may have given as many back at the same moment, and both believe that only their own are gone.
    if (hasLess_ && pool_.excess() == 0 && countFiles(BetweenCounts)) hasLess_ = false;
    const auto holdTooMany = [&] {
        return pool_.excess() > 0 && pool_.freeCount() == 0 && tookTooMany_ && mayTakeRecordings_;
    };
    if (holdTooMany()) countFiles(BetweenCounts);  // somebody may have deleted some by hand
    for (int i = 0; i < FilesPerTurn && holdTooMany() && !stopped_; ++i) {
        const auto record = earliest();
        if (!record) return;
        if (recycle(*record, "as the disk may hold less now")) pool_.shrink(1);
    }
    tookTooMany_ = pool_.excess() > 0 && tookTooMany_;
}

}  // namespace vexcore
