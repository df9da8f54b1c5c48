#include "tests/vexcore/life/Audit.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "tests/vexcore/life/Clocks.h"
#include "tests/vexcore/life/Drives.h"
#include "tests/vexcore/life/FtpServer.h"
#include "tests/vexcore/life/Room.h"

namespace life {
namespace {

// After which all that was sent can be found, also the last seconds before a camera went away.
constexpr std::int64_t Settling = 75 * Second;
constexpr std::int64_t SmallestGap = 4;  // seconds, as searches see one

std::string describe(const Camera& camera, int number) {
    const Picture& picture = camera.pictures[number];
    return "picture " + std::to_string(number) + " of " + camera.device + " (" + textOf(picture.time) + ", " +
           std::to_string((machine->steady - picture.sent) / Second) + " s ago)";
}

std::int64_t secondOf(const Camera& camera, const Played& played) {
    return camera.pictures[played.number].time / Second;
}

/// The numbers of those that should have been played.
std::vector<int> findMissing(const Camera& camera, const std::set<int>& played, std::int64_t now) {
    std::vector<int> missing;
    for (int i = 0; i < camera.count && camera.pictures[i].sent < now - Settling; ++i) {
        if (camera.pictures[i].isDue && !played.contains(i)) missing.push_back(i);
    }
    return missing;
}

/// Whether its recording may have gone for its age. What the present program has recorded today isn't old, though its
/// date tells so: clocks begin in the past after a power cut.
bool isOutdated(const Camera& camera, const Picture& picture) {
    const bool isOfToday = ledger->recorderCount == 1 && picture.sent > machine->steady - 24 * Hour &&
                           picture.sent >= ledger->started[camera.recorder] &&
                           picture.time < localTime(picture.sent + machine->rightAhead) - 24 * Hour;
    const std::int64_t age = ledger->latest - (picture.otherTime == 0 ? picture.time : 0);
    return !camera.isCycle && camera.keepDays > 0 && age > camera.keepDays * 24 * Hour && !isOfToday;
}

/// These have to be there, and aren't. Only room for other recordings explains that, and the earliest go first.
void explainMissing(const Camera& camera, const std::vector<int>& missing) {
    for (const int number : missing) {
        const Picture& picture = camera.pictures[number];
        if (picture.isLocked) fail(describe(camera, number) + " was locked and is missing");
        if (isOutdated(camera, picture)) continue;
        if (!camera.isCycle) fail(describe(camera, number) + " is missing, though its camera's recordings are kept");
        if (picture.sent > ledger->lastFull)
            fail(describe(camera, number) + " is missing, though there was room all the time");
    }
    const std::int64_t vague = std::max(ledger->lastTrouble + Ledger::LongestSlow, ledger->lastDisorder);
    int latest = -1;
    for (const int number : missing) {
        const Picture& picture = camera.pictures[number];
        if (picture.sent <= vague || picture.otherTime != 0) continue;
        if (latest < 0 || picture.time > camera.pictures[latest].time) latest = number;
    }
    if (latest < 0) return;
    const int older = countOlderFiles(camera, latest);
    // As they were played when it was their turn to go, or hold the rest of what was locked.
    const int inUse = std::max(6, ledger->cameraCount);
    const auto disks = std::count_if(drives->begin(), drives->end(), [](const Drive& d) { return !d.isForBackups; });
    if (older > inUse * disks)  // which take turns, whichever has the earliest
        fail(describe(camera, latest) + " is missing, and " + std::to_string(older) + " older files are there");
}

/// Everything once more, for whoever doubts what he has found. Nothing when a disk has changed meanwhile.
std::optional<std::vector<Played>> playAgain(const Camera& camera) {
    int result = 0;
    const std::int64_t begin = machine->steady;
    std::vector<Played> all = play(camera, 0, 0, result);
    return drives->haveChanged(begin) ? std::nullopt : std::optional(std::move(all));
}

/// Something doesn't come that was played a moment ago: unless it had to make room since, that is wrong.
void judgeMissing(const Camera& camera, int number, const std::string& what) {
    const auto all = playAgain(camera);
    const auto isIt = [&](const Played& played) { return played.number == number; };
    if (all && std::any_of(all->begin(), all->end(), isIt)) fail(what);
}

/// The numbers that were played, as in "0-17 21-40".
std::string numbersOf(const std::vector<Played>& all) {
    std::string text;
    for (std::size_t i = 0; i < all.size(); ++i) {
        const int number = all[i].number;
        if (i == 0 || number != all[i - 1].number + 1) text += " " + std::to_string(number) + "-";
        if (i + 1 == all.size() || number + 1 != all[i + 1].number) text += std::to_string(number);
    }
    return text;
}

/// What a recording tells is its time, if that is one by which it had to be filed. Other pictures follow their key.
void learnTimes(Camera& camera, const std::vector<Played>& all) {
    constexpr std::int64_t MostDrift = 7 * Second;  // of pictures that follow the recorder's clock
    const Picture* key = nullptr;
    for (std::size_t i = 0; i < all.size(); ++i) {
        Picture& picture = camera.pictures[all[i].number];
        if (i > 0 && all[i].number != all[i - 1].number + 1) key = nullptr;
        if (!all[i].isKey && key == nullptr) continue;
        const std::int64_t time = all[i].isKey ? all[i].time : key->time + picture.sent - key->sent;
        constexpr std::int64_t Rounded = 20;  // before 1990
        const bool isRight = std::abs(time - picture.time) < (picture.isRough ? MostDrift : Rounded) ||
                             std::abs(time - picture.otherTime) < Rounded;
        if (all[i].isKey && !isRight) fail(describe(camera, all[i].number) + " is played as of " + textOf(time));
        if (all[i].isKey) key = &picture;
        picture.time = time;
        picture.otherTime = 0;
        picture.isRough = false;
    }
}

/// Something comes that wasn't played a moment ago: unless it has become readable since, that is wrong.
void judgeExtra(Camera& camera, const std::function<bool(const Played&)>& isIt, const std::string& what) {
    const auto all = playAgain(camera);
    if (!all) return;
    learnTimes(camera, *all);
    if (std::none_of(all->begin(), all->end(), isIt)) fail(what);
}

/// What had to make room while it came home from a backup disk may have come in part, and then once more.
bool mayBeDoubled(const Picture& picture) {
    const bool hasBackup = std::any_of(drives->begin(), drives->end(), [](const Drive& d) { return d.isForBackups; });
    return hasBackup && picture.sent <= ledger->lastFull;
}

/// Playing follows the time, and on each disk the order of a day's recordings.
void auditOrder(const Camera& camera, const std::vector<Played>& all) {
    const Played* run = nullptr;  // with its first picture
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (i > 0 && all[i].number == all[i - 1].number + 1) continue;
        if (camera.pictures[all[i].number].isRough) continue;  // its key picture has gone
        const std::int64_t back = run == nullptr ? 0 : secondOf(camera, *run) - secondOf(camera, all[i]);
        if (back > 0 && all[i].number < all[i - 1].number && !mayBeDoubled(camera.pictures[all[i].number]))
            fail(describe(camera, all[i].number) + " is played after " + describe(camera, all[i - 1].number));
        run = &all[i];
    }
}

}  // namespace

std::vector<Played> auditAll(Camera& camera) {
    int result = 0;
    const std::int64_t begin = machine->steady;  // slow disks may take minutes
    std::vector<Played> all = play(camera, 0, 0, result);
    if (drives->haveChanged(begin)) return {};
    note(std::string("plays ") + camera.device + ":" + numbersOf(all) + " of " + std::to_string(camera.count));
    learnTimes(camera, all);
    auditOrder(camera, all);
    // Where a clock went back, others may stand between what a failed disk had kept and the same on the next one.
    const bool wentBack = std::adjacent_find(all.begin(), all.end(), [&](const Played& a, const Played& b) {
                              return secondOf(camera, b) < secondOf(camera, a);
                          }) != all.end();
    const auto isPlayed = [&](int number) {
        return std::any_of(all.begin(), all.end(), [&](const Played& played) { return played.number == number; });
    };
    std::set<int> numbers;
    for (std::size_t i = 0; i < all.size(); ++i) {
        const Picture& picture = camera.pictures[all[i].number];
        const std::string what = describe(camera, all[i].number);
        if (all[i].isKey != picture.isKey) fail(what + " has changed its kind");
        const int last = i == 0 ? -1 : all[i - 1].number;
        // A slow server may still add some to a file after the same has been sent there once more.
        const bool mayRepeat = wentBack || mayBeDoubled(picture) ||
                               (ftpServer->drive != nullptr && last - all[i].number < camera.keyInterval);
        if (!numbers.insert(all[i].number).second && !mayRepeat) fail(what + " is played twice");
        // It was lost on its way, or lay in the file before. That may have gone, or it is played elsewhere, as the
        // clock had gone back.
        const bool mayLackKey = picture.isLost || picture.sent <= ledger->lastFull ||
                                (all[i].number > 0 && !camera.pictures[all[i].number - 1].isDue);
        if (all[i].number != last + 1 && !picture.isKey && !mayLackKey && !isPlayed(all[i].number - 1))
            fail(what + " is played without its key picture");
    }
    const std::vector<int> missing = findMissing(camera, numbers, begin);
    if (camera.forgetAt == 0) explainMissing(camera, missing);
    if (machine->steady < camera.forgetAt) return all;
    camera.forgetAt = 0;
    for (const int number : missing) camera.pictures[number].isDue = camera.pictures[number].isLocked;
    return all;
}

void auditSearch(Camera& camera, const std::vector<Played>& all) {
    int result = 0;
    const std::vector<Found> found = search(camera, 0, 0, result);
    if (all.empty()) return;
    // A file may begin with pictures that build on a key picture in another one, which may have gone.
    const std::int64_t group = camera.groupSeconds();
    if (result != 0) fail("a search gives " + std::to_string(result));
    for (const Played& played : all) {
        if (!camera.pictures[played.number].isDue || camera.pictures[played.number].isRough) continue;
        const std::int64_t time = secondOf(camera, played);
        const bool isFound = std::any_of(found.begin(), found.end(), [&](const Found& stretch) {
            return time >= stretch.begin - 1 - group && time <= stretch.end + 1 + group;
        });
        if (!isFound)
            return judgeMissing(camera, played.number,
                                describe(camera, played.number) + " is played, and no search finds it");
    }
    const auto last = std::max_element(all.begin(), all.end(), [&](const Played& a, const Played& b) {
        return secondOf(camera, a) < secondOf(camera, b);
    });
    for (const Found& stretch : found) {
        const auto isIn = [&](const Played& played) {
            const std::int64_t time = secondOf(camera, played);
            return time >= stretch.begin - 1 && time <= stretch.end + 1 + group;
        };
        const bool isPlayed = std::any_of(all.begin(), all.end(), isIn);
        if (!isPlayed && stretch.end - stretch.begin > group + 1 && stretch.begin < secondOf(camera, *last))
            judgeExtra(camera, isIn,
                       "a search finds something at " + textOf(stretch.begin * Second) + " that isn't played");
    }
}

void auditPart(Camera& camera, const std::vector<Played>& all, std::int64_t begin, std::int64_t end) {
    int result = 0;
    const std::int64_t now = machine->steady;
    std::vector<Played> part = play(camera, begin, end, result);
    if (drives->haveChanged(now)) return;
    const auto isEarlier = [](const Played& a, const Played& b) { return a.number < b.number; };
    const int newest = std::max_element(all.begin(), all.end(), isEarlier)->number;
    std::erase_if(part, [&](const Played& played) { return played.number > newest; });  // recorded meanwhile
    const auto timeOf = [&](const Played& played) { return secondOf(camera, played); };
    const auto goesBack = [&](const Played& a, const Played& b) { return timeOf(b) < timeOf(a); };
    const auto isRough = [&](const Played& played) { return camera.pictures[played.number].isRough; };
    if (std::any_of(all.begin(), all.end(), isRough)) return;
    if (std::adjacent_find(all.begin(), all.end(), goesBack) != all.end()) return;  // as clocks did
    const auto goesOn = [&](const Played& a, const Played& b) {
        return b.number == a.number + 1 && timeOf(b) <= timeOf(a) + SmallestGap;
    };
    const auto next = std::find_if(all.begin(), all.end(), [&](const Played& each) { return timeOf(each) > begin; });
    if (next == all.end()) return;
    const std::string asked = " when " + std::string(camera.device) + " is played from " + textOf(begin * Second) +
                              " to " + textOf(end * Second);
    const std::int64_t gap = next == all.begin() ? Forever : begin - timeOf(*std::prev(next));
    if (gap > SmallestGap - 2 && gap < SmallestGap + 3) return;  // rounded times
    constexpr std::int64_t unsure = 1;  // how long the last picture of a file lasts, nobody knows
    for (auto each = next; gap <= SmallestGap && timeOf(*std::prev(each)) <= begin + unsure; ++each) {
        if (each == all.end() || !goesOn(*std::prev(each), *each)) return;
    }
    // The last key picture before the begin, unless there is a gap between.
    const auto isKey = [](const Played& each) { return each.isKey; };
    const auto nextKey = std::find_if(next, all.end(), isKey);
    auto first = nextKey;
    if (gap <= SmallestGap) {
        first = next;
        while (!(--first)->isKey) {
            // Its key picture has gone.
            if (first == all.begin() || !goesOn(*std::prev(first), *first)) return;
        }
    }
    // What begins behind a gap has to begin before the end.
    if (first == all.end() || timeOf(*first) + (gap > SmallestGap ? 1 : 0) > end) return;
    const bool mayBeNext = nextKey != all.end() && (timeOf(*nextKey) <= begin + unsure ||  // in another file
                                                    beginsOnServer(camera, timeOf(*first), begin + unsure));
    if (part.empty() && (end <= begin + unsure || (mayBeNext && timeOf(*nextKey) >= end))) return;
    if (part.empty())
        return judgeMissing(camera, first->number, "nothing comes" + asked + ": " + std::to_string(result));
    if (mayBeNext && part.front().number == nextKey->number) first = nextKey;
    // Several may have come in one second.
    while (first != all.begin() && part.front().number < first->number && timeOf(*std::prev(first)) == timeOf(*first))
        --first;
    // That of the very second may have come after its begin. And where there is no index, nothing tells of a short gap.
    const auto before = std::find_if(std::make_reverse_iterator(first), all.rend(), isKey);
    const bool mayBeBefore = timeOf(*first) == begin || (gap > SmallestGap && ftpServer->drive != nullptr);
    if (mayBeBefore && before != all.rend() && part.front().number == before->number) first = std::prev(before.base());
    for (const Played& played : part) {
        if (first == all.end()) return;  // recorded meanwhile
        if (played.number != first->number) {
            const std::string what =
                describe(camera, played.number) + " comes, not " + describe(camera, first->number) + asked;
            const auto isIt = [&](const Played& each) { return each.number == played.number; };
            if (std::none_of(all.begin(), all.end(), isIt)) return judgeExtra(camera, isIt, what);
            return judgeMissing(camera, first->number, what);
        }
        ++first;
    }
    if (first != all.end() && timeOf(*first) < end)
        return judgeMissing(camera, first->number, describe(camera, first->number) + " doesn't come any more" + asked);
    // Where there is no index, all comes until the next key picture, which is seen when another one follows.
    const auto isBehind = [&](const Played& each) { return each.isKey && timeOf(each) > end; };
    const bool mayGoOn = ftpServer->drive != nullptr && std::none_of(part.begin(), std::prev(part.end()), isBehind);
    // What a camera sends after a break, before its next key picture, belongs to a group that began before.
    if (timeOf(part.back()) > end + SmallestGap && !mayGoOn && !camera.pictures[part.back().number].isLost)
        fail(describe(camera, part.back().number) + " comes, too" + asked);
}

}  // namespace life
