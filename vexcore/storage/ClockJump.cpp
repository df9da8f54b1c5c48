#include "vexcore/storage/ClockJump.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/text/Numbers.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/Disk.h"

namespace vexcore {

bool hasClockJumped(Disk& disk, const std::string& folder) {
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    const std::string path = folder + "/clock";
    if (disk.presenceOf(path) == Disk::Presence::No) disk.clear(path, 0);
    const auto old = disk.open(path, FileUse::Read);
    char text[32] = "";
    if (old == nullptr || old->read(text, sizeof text - 1, 0) < 0) return false;
    const std::int64_t last = quenor::leadingInteger(text);
    std::snprintf(text, sizeof text, "%-19lld\n", static_cast<long long>(now));
    auto file = disk.open(path, FileUse::Change);
    if (file == nullptr && disk.clear(path, 0)) file = disk.open(path, FileUse::Append);  // a server knows no more
    if (file != nullptr) file->write(text, std::strlen(text), 0);
    return last > 0 && now > last + quenor::SecondsPerDay;
}

bool ClockWatch::isDue() {
    constexpr std::int64_t MicrosecondsPerMinute = 60 * quenor::Second;
    const std::int64_t now = quenor::Clock::steady(), ahead = quenor::Clock::localWall() - now;
    if (now < next_ && std::abs(ahead - ahead_) < MicrosecondsPerMinute) return false;
    next_ = now + MicrosecondsPerMinute;
    ahead_ = ahead;
    return true;
}

}  // namespace vexcore
