#include "vexcore/storage/PlainDirectory.h"

#include <iterator>
#include <map>
#include <mutex>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/archive/DayWalk.h"

namespace vexcore {
namespace {

using quenor::Second;
using quenor::SecondsPerDay;

constexpr std::int64_t ShortPause = 300 * Second, LongPause = quenor::MicrosecondsPerHour / 2;  // between counts
constexpr std::int64_t Fresh = 60 * Second;  // when a camera's newest file began
constexpr int AtOnce = 8;  // folders are listed at the start, as each takes a while where the server is far away

/// Adds the recorded files of a day in the order of their begin. False when the server can't list them.
bool listFiles(Disk& disk, const RecordDay& day, std::vector<OldRecord>& files) {
    std::vector<quenor::FolderEntry> entries;
    if (!disk.list(day.folder(), entries)) return false;
    std::map<std::int64_t, std::vector<std::string>> names;
    for (const auto& entry : entries) {
        const auto name = entry.isFolder ? std::nullopt : parseRecordFileName(entry.name, day.source);
        if (name) names[name->beginTime].push_back(entry.name);
    }
    for (auto second = names.begin(); second != names.end(); ++second) {
        // A file ended when the next one began, or with its day.
        const auto next = std::next(second);
        const std::int64_t end = next != names.end() ? next->first : *parseDayName(day.day) + SecondsPerDay;
        for (const std::string& name : second->second)
            files.push_back({day, IndexKind::Main, name, second->first, end});
    }
    return true;
}

}  // namespace

std::int64_t PlainDirectory::freeSpace() const { return (totalSpace() - recorded_) / 100 * 99; }

void PlainDirectory::countWritten(std::int64_t bytes, std::int64_t duration) {
    RecordDirectory::countWritten(bytes, duration);
    recorded_ += bytes;
    limit_.accept();
}

bool PlainDirectory::isFullFor(const RecordPlace& place, std::int64_t taken) {
    const bool saysFull = disk_->saysFull();
    quenor::FileState file;
    const Disk::Presence presence = disk_->presenceOf(place.path(), file);
    if (presence == Disk::Presence::Unknown) return false;
    if (presence == Disk::Presence::Yes && file.length == 0) disk_->remove(place.path());
    if (taken > file.length) recorded_ -= taken - file.length;
    const std::int64_t recorded = std::min<std::int64_t>(settings().usableSpace, recorded_);
    const bool isFull =
        limit_.isReachedBy({place.day.source, taken, file.length, saysFull}, recorded, settings().fileSize);
    if (limit_.isClosed()) isPrepared_ = false;
    return isFull;
}

/// Some full servers refuse a file, or its folder, before there is anything of it.
void PlainDirectory::takeBack(const RecordPlace& place, bool isRefused) {
    if (isRefused || refusesLittle(place.day.source)) isFullFor(place, 0);
}

/// Of a folder, some servers don't say why they refuse it. One that isn't full takes a little elsewhere.
bool PlainDirectory::refusesLittle(const std::string& camera) {
    const std::string path = RecordDay::recordFolder(disk_->root()) + "/room_" + camera, little(4096, ' ');
    const int refusals = disk_->countRefusals();
    {
        const auto file = disk_->open(path, FileUse::Append);
        if (file != nullptr && file->write(little.data(), little.size(), file->length())) file->sync();
    }
    disk_->remove(path);
    return disk_->countRefusals() != refusals;
}

bool PlainDirectory::recount() {
    limit_.tryAgain(true);
    return hasRoom();
}

bool PlainDirectory::maintain() {
    limit_.tryAgain(false);
    disk_->expectUsers(std::max(retention_.countOwn(), lastMeasuring_ == 0 ? AtOnce : 0));
    if (disk_->check() != Disk::Usable || limit_.isClosed()) {
        isPrepared_ = false;
    } else if (!isPrepared_ && !stopped_) {
        // A server that was away for a moment has what it had: cameras needn't wait until all is counted anew.
        isPrepared_ = settings().usableSpace > 0 && disk_->makeFolder(RecordDay::recordFolder(disk_->root())) &&
                      (lastMeasuring_ != 0 || measure(AtOnce));
    } else if (isPrepared_ && isMeasuringDue()) {
        measure(1);  // they are recorded meanwhile, and need the server themselves
    }
    return isPrepared_;
}

/// Somebody may have made room by hand, for which cameras wait. But where a server is far away, it takes long to count.
/// Recorders that count at the same moment all see the same excess, and each would delete it: the last digits of the
/// clock tell them apart.
bool PlainDirectory::isMeasuringDue() const {
    const std::int64_t longest = LongPause - LongPause / 3 * (lastMeasuring_ % 1000) / 1000;
    const std::int64_t shorter = isOutdated_ ? ShortPause : std::clamp(20 * measuringTime_, ShortPause, longest);
    const std::int64_t pause = lacksRoom() ? shorter : longest;
    return quenor::Clock::steady() >= lastMeasuring_ + pause;
}

/// Counts what the recordings take, and removes days that hold nothing any more. A folder that can't be listed counts
/// as a failure, not as empty.
bool PlainDirectory::measure(int atOnce) {
    const std::int64_t begin = quenor::Clock::steady();
    isOutdated_ = false;
    std::vector<std::string> cameras;
    std::atomic<bool> complete{listSources(*disk_, {}, cameras)};
    const auto forEach = [&](const auto& folders, const auto& visit) {
        std::atomic<std::size_t> next{0};
        const auto work = [&] {
            for (std::size_t i; complete && !stopped_ && (i = next++) < folders.size();)
                if (!visit(folders[i])) complete = false;
        };
        std::vector<quenor::Thread> others(atOnce - 1);
        for (quenor::Thread& other : others) other.start("FtpMeasuring", work);
        work();
    };
    std::mutex mutex;
    std::vector<RecordDay> days;
    forEach(cameras, [&](const std::string& camera) {
        std::vector<std::string> names;
        const bool isListed = listDays(*disk_, camera, "", "", names);
        const std::lock_guard guard(mutex);
        for (const std::string& name : names) days.push_back({disk_->root(), camera, name});
        return isListed;
    });
    std::atomic<std::int64_t> all{0};
    forEach(days, [&](const RecordDay& day) {
        const auto size = measureDay(day);
        all += size.value_or(0);
        return size.has_value();
    });
    const bool isMeasured = complete && !stopped_;
    if (isMeasured) recorded_ = all.load();
    const std::int64_t now = quenor::Clock::steady();
    measuringTime_ = now - begin;
    if (isMeasured || lastMeasuring_ != 0) lastMeasuring_ = now;
    return isMeasured;
}

std::optional<std::int64_t> PlainDirectory::measureDay(const RecordDay& day) {
    std::vector<quenor::FolderEntry> entries;
    if (!disk_->list(day.folder(), entries)) return std::nullopt;
    // Nothing is locked where the recordings have gone.
    const auto isMark = [&](const auto& entry) { return day.file(entry.name) == day.lockMark(); };
    const bool isOver = day.day < dayName(quenor::Clock::localWall() / Second - SecondsPerDay);
    if (isOver && std::all_of(entries.begin(), entries.end(), isMark)) {
        const bool isMarked = !entries.empty() && disk_->remove(day.lockMark());
        // What no list tells, or has just come, keeps it.
        if (!disk_->removeEmptyFolder(day.folder()) && isMarked) disk_->clear(day.lockMark(), 0);
        disk_->removeEmptyFolder(day.sourceFolder());
    }
    std::int64_t size = 0;
    for (const auto& entry : entries) {
        if (entry.isFolder || !parseRecordFileName(entry.name, day.source)) continue;
        // To ask for each file takes minutes where the server is far away.
        quenor::FileState state;
        if (entry.length >= 0) {
            size += entry.length;
        } else if (disk_->presenceOf(day.file(entry.name), state) == Disk::Presence::Yes) {
            size += state.length;
        }
    }
    return size;
}

int PlainDirectory::createFile(const RecordRequest& request, RecordPlace& place) {
    if (!isPrepared_) return Result::RecordNotReady;
    if (!hasRoom()) return Result::RecordNoFreeFile;  // no file goes on here, so that each needs some
    const std::string folder = sourceFolderName(request.source);
    if (folder.empty()) return Result::InvalidDevice;
    place = RecordPlace();
    place.disk = disk_;
    place.day = {disk_->root(), folder, dayName(request.time)};
    place.head.beginTime = request.time;
    place.sizeLimit = settings().fileSize;
    place.hasIndex = false;
    place.isSafeAtOnce = limit_.isKnown();
    if (!nameFile(place, recordFileName(folder, request.time))) return Result::RecordNameFailed;
    const std::lock_guard guard(newestMutex_);
    newest_.erase(place.day.folder());
    return 0;
}

/// That of its newest file, as nothing tells more. Cameras that find no room want to know each second.
std::int64_t PlainDirectory::lastTime(const RecordRequest& request) {
    const RecordDay day{disk_->root(), sourceFolderName(request.source), dayName(request.time)};
    const std::int64_t now = quenor::Clock::steady();
    {
        const std::lock_guard guard(newestMutex_);
        const auto known = newest_.find(day.folder());
        if (known != newest_.end() && now - known->second.asked < Fresh) return known->second.time;
    }
    std::vector<OldRecord> files;
    const bool isListed = listFiles(*disk_, day, files) || disk_->presenceOf(day.folder()) == Disk::Presence::No;
    if (!isListed) return request.time;  // it may have a newer one than any other disk
    const std::int64_t time = files.empty() ? 0 : files.back().beginTime;
    const std::lock_guard guard(newestMutex_);
    std::erase_if(newest_, [&](const auto& newest) { return now - newest.second.asked >= Fresh; });
    newest_[day.folder()] = {time, now};
    return time;
}

bool PlainDirectory::listUnlocked(const RecordDay& day, std::vector<OldRecord>& records) {
    return listFiles(*disk_, day, records);
}

bool PlainDirectory::erase(const OldRecord& record) {
    const std::string path = record.day.file(record.name);
    quenor::FileState state;
    const Disk::Presence presence = disk_->presenceOf(path, state);
    // Somebody else has made room there, and what he deleted still counts here.
    if (presence == Disk::Presence::No) isOutdated_ = true;
    if (presence != Disk::Presence::Yes) return presence == Disk::Presence::No;
    if (!disk_->remove(path)) return false;
    recorded_ -= state.length;
    return true;
}

}  // namespace vexcore
