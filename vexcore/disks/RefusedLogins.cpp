#include "vexcore/disks/RefusedLogins.h"

#include <cstdint>
#include <map>
#include <mutex>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::int64_t Pause = 300 * quenor::Second;

std::mutex mutex;
// When, on the steady clock. Never destroyed: disks are written to until the very end.
auto& refusals = *new std::map<std::string, std::int64_t>;

}  // namespace

bool isRefused(const RemoteName& account) {
    const std::lock_guard guard(mutex);
    const auto refusal = refusals.find(account.toString());
    return refusal != refusals.end() && quenor::Clock::steady() < refusal->second + Pause;
}

void setRefused(const RemoteName& account) {
    const std::lock_guard guard(mutex);
    refusals[account.toString()] = quenor::Clock::steady();
}

}  // namespace vexcore
