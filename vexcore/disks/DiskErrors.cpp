#include "vexcore/disks/DiskErrors.h"

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/StorageLog.h"

namespace vexcore {

void DiskErrors::log(const std::string& place, const std::string& reason, const std::string& details) {
    const std::int64_t now = quenor::Clock::steady();
    {
        const std::lock_guard guard(mutex_);
        const auto [last, isNew] = last_.try_emplace(reason, now);
        if (!isNew && now - last->second < 600 * quenor::Second) return;
        last->second = now;
    }
    DiskErrorLog.write(place, reason + (details.empty() ? "" : ": " + details));
}

}  // namespace vexcore
