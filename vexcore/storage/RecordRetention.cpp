#include "vexcore/storage/RecordRetention.h"

#include <algorithm>
#include <cstdio>

#include "base/text/Strings.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/DiskNote.h"

namespace vexcore {
namespace {

constexpr int InACycle = -1;  // in place of the days to keep, of which 0 keeps all
constexpr std::int64_t BetweenLooks = 60 * quenor::Second;

}  // namespace

RecordRetention::RecordRetention() : start_(quenor::Clock::steady()) {}

void RecordRetention::follow(const std::vector<SourcePolicy>& policies) {
    const std::lock_guard guard(mutex_);
    for (const SourcePolicy& policy : policies) {
        const int days = policy.isCycle ? InACycle : std::max(policy.keepDays, 0);
        const auto [camera, isNew] = policies_.try_emplace({policy.source.deviceId, policy.source.camera});
        hasNews_ |= isNew || camera->second.days != days;
        camera->second = {days, true};
    }
}

/// The file has a line for each camera: its days, its number and its device.
void RecordRetention::learn(const std::string& note) {
    std::vector<std::string> lines;
    quenor::splitString(note, lines, "\n");
    const std::lock_guard guard(mutex_);
    std::size_t told = 0;
    for (const std::string& line : lines) {
        int days = 0, camera = 0, device = 0;
        if (std::sscanf(line.c_str(), "%d %d%n", &days, &camera, &device) < 2 || line[device] != ' ') continue;
        Policy& policy = policies_[{line.substr(device + 1), camera}];
        if (!policy.isOwn) policy.days = days;
        ++told;
    }
    // Another disk may lie there now, or another recorder have written at the same moment.
    hasNews_ |= told < policies_.size();
}

void RecordRetention::remember(Disk& disk, const std::string& folder) {
    const std::string path = folder + "/policies";
    const std::int64_t now = quenor::Clock::steady();
    {
        const std::lock_guard guard(mutex_);
        if (!hasNews_ && now < nextLook_) return;
    }
    const auto note = readNote(disk, path);
    if (!note) return;  // nothing may replace what only can't be read now
    learn(*note);
    nextLook_ = now + BetweenLooks;
    std::string text;
    {
        const std::lock_guard guard(mutex_);
        if (!hasNews_) return;
        for (const auto& [camera, policy] : policies_)
            text += std::to_string(policy.days) + " " + std::to_string(camera.second) + " " + camera.first + "\n";
        hasNews_ = false;
    }
    if (writeNote(disk, path, text)) return;
    const std::lock_guard guard(mutex_);
    hasNews_ = true;
}

std::optional<int> RecordRetention::daysOf(const RecordSource& source) const {
    const std::lock_guard guard(mutex_);
    const auto known = policies_.find({source.deviceId, source.camera});
    if (known != policies_.end()) return known->second.days;
    return std::nullopt;
}

bool RecordRetention::makesRoom(const RecordSource& source) const {
    const auto days = daysOf(source);
    return days ? *days == InACycle : quenor::Clock::steady() - start_ > quenor::MicrosecondsPerDay;
}

std::size_t RecordRetention::countCycling() const {
    const std::lock_guard guard(mutex_);
    return std::count_if(policies_.begin(), policies_.end(),
                         [](const auto& camera) { return camera.second.days == InACycle; });
}

std::optional<std::int64_t> RecordRetention::outdatedBefore(const RecordSource& source, std::int64_t now) const {
    const auto days = daysOf(source);
    if (!days || *days <= 0) return std::nullopt;
    return now - *days * quenor::SecondsPerDay;
}

}  // namespace vexcore
