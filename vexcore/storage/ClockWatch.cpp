#include "vexcore/storage/ClockWatch.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/DiskNote.h"

namespace vexcore {
namespace {

using quenor::Second;
using quenor::SecondsPerDay;

constexpr std::int64_t Minute = 60 * Second;
// Off for so long, a computer may have had holidays. Who sets a clock wrong by hand is often a whole month off.
constexpr std::int64_t LongestHolidays = 25 * SecondsPerDay;
constexpr int FirstLooks = 10;  // until then, a computer without a battery may show when it was switched off

/// The time in seconds that a disk trusts, and for how many the recorder has run since the clock left it.
struct Remembered {
    long long time = 0, run = 0;

    bool read(Disk& disk, const std::string& path) {
        const auto text = readNote(disk, path);
        if (text) std::sscanf(text->c_str(), "%lld %lld", &time, &run);
        return text.has_value();
    }
    void write(Disk& disk, const std::string& path) const {
        char text[64];
        std::snprintf(text, sizeof text, "%-19lld %-11lld\n", time, run);
        if (const auto file = disk.open(path, FileUse::Change)) {
            file->write(text, std::strlen(text), 0);
        } else {
            writeNote(disk, path, text);  // a missing one has to be made, and a server can't change any
        }
    }
};

}  // namespace

bool ClockWatch::look(Disk& disk, const std::string& folder, std::int64_t newest) {
    const std::int64_t before = last_;
    if (!isDue()) return false;
    const std::int64_t steady = quenor::Clock::steadyWithSleep();
    const std::int64_t wall = quenor::Clock::localWall(), now = wall / Second;
    const std::string path = folder + "/clock";
    Remembered old;
    if (!old.read(disk, path)) return false;  // somebody may have set the clock, and that still has to be judged
    const long long run = old.run;
    if (before != 0) old.run += (last_ - before) / Second;
    if (sureLooks_ < 0) sureLooks_ = run > 0 ? FirstLooks : 0;  // what was doubted before the start still is
    const std::int64_t mostAhead = sureLooks_ < FirstLooks ? LongestHolidays : SecondsPerDay;
    // Otherwise the computer has slept, or the disk was away.
    const bool mayBeAhead = wasAhead_ || wall - steady - ahead_ > quenor::MicrosecondsPerDay;
    const bool isAhead = mayBeAhead && old.time > 0 && now > old.time + old.run + mostAhead && old.run < SecondsPerDay;
    // A computer without a battery for its clock begins in the past each time, until a time server is asked.
    const bool isBehind = now < old.time - SecondsPerDay && old.run < SecondsPerDay;
    // The disk may even remember that past, from its first day. Or its newest recording is from when the clock was
    // ahead, and all is well now: the time goes on, and what has run since a jump neither grows nor is forgotten,
    // unless this program has seen the clock come back.
    const bool mayBeBehind = now < newest - SecondsPerDay && old.run < SecondsPerDay && !wasAhead_;
    const Remembered next = isAhead || isBehind ? old : Remembered{now, mayBeBehind ? run : 0};
    next.write(disk, path);
    sureLooks_ += !isAhead && !isBehind;
    isTrusted_ = !isAhead;
    ahead_ = wall - steady;
    return !std::exchange(wasAhead_, isAhead) && isAhead;
}

bool ClockWatch::isDue() {
    const std::int64_t now = quenor::Clock::steady();
    if (last_ != 0 && now < last_ + Minute && !isSet()) return false;
    last_ = now;
    return true;
}

bool ClockWatch::isSet() const {
    return std::abs(quenor::Clock::localWall() - quenor::Clock::steadyWithSleep() - ahead_) >= Minute;
}

}  // namespace vexcore
