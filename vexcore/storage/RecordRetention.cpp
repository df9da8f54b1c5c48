#include "vexcore/storage/RecordRetention.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/text/Strings.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/DiskNote.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr int InACycle = -1;  // in place of the days to keep, of which 0 keeps all
constexpr std::int64_t Minute = 60 * Second;
constexpr std::int64_t RunStep = 600;  // seconds, so that the note is seldom written

}  // namespace

RecordRetention::RecordRetention() : start_(quenor::Clock::steady()) {}

void RecordRetention::follow(const std::vector<SourcePolicy>& policies) {
    const std::lock_guard guard(mutex_);
    for (auto& [camera, policy] : policies_) policy.isOwn = false;
    for (const SourcePolicy& policy : policies) take(policy);
}

void RecordRetention::add(const SourcePolicy& policy) {
    const std::lock_guard guard(mutex_);
    take(policy);
}

void RecordRetention::take(const SourcePolicy& policy) {
    const auto [camera, isNew] = policies_.try_emplace({policy.source.deviceId, policy.source.camera});
    if (!isNew && !policy.isOpen) return;
    const int days = policy.isCycle ? InACycle : std::max(policy.keepDays, 0);
    const bool isNews = isNew || camera->second.days != days;
    hasNews_ |= isNews;
    camera->second.isNews |= isNews;
    if (isNew) camera->second.days = days;
    setDays(camera->second, days);
    camera->second.isOwn = policy.isOpen;
}

void RecordRetention::setDays(Policy& policy, int days) {
    hasNewcomer_ |= days == InACycle && policy.days != InACycle;
    policy.days = days;
}

/// The note has a line for each camera, its days, its number and its device, and one that tells how long recorders have
/// run.
std::string RecordRetention::merge(const std::string& note, std::uint64_t disk) {
    std::vector<std::string> lines;
    quenor::splitString(note, lines, "\n");
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    if (std::exchange(disk_, disk) != disk) start_ = now;
    long long run = 0;
    for (const std::string& line : lines) {
        if (std::sscanf(line.c_str(), "run %lld", &run) == 1) continue;
        int days = 0, camera = 0, device = 0;
        if (std::sscanf(line.c_str(), "%d %d%n", &days, &camera, &device) < 2 || line[device] != ' ') continue;
        Policy& policy = policies_.try_emplace({line.substr(device + 1), camera}, Policy{days}).first->second;
        if (!policy.isOwn && !policy.isNews) setDays(policy, days);
    }
    knownRun_ = run;
    start_ = std::min(start_, now - knownRun_ * Second);
    isRead_ = true;
    hasNews_ = false;
    std::string text;
    if (const std::int64_t seconds = runSeconds()) text = "run " + std::to_string(seconds) + "\n";
    for (const auto& [camera, policy] : policies_)
        text += std::to_string(policy.days) + " " + std::to_string(camera.second) + " " + camera.first + "\n";
    return text;
}

std::int64_t RecordRetention::runSeconds() const {
    return std::min((quenor::Clock::steady() - start_) / Second / RunStep * RunStep, quenor::SecondsPerDay);
}

bool RecordRetention::hasNews() const {
    const std::lock_guard guard(mutex_);
    return hasNews_ || runSeconds() > knownRun_;
}

/// Another program may have written it. To ask a server for that takes longer than to ask a disk.
bool RecordRetention::isAsSeen(Disk& disk, const std::string& path) const {
    if (!disk.hasIndexes()) return quenor::Clock::steady() < nextLook_;
    quenor::FileState state;
    disk.presenceOf(path, state);
    const bool isSame = seen_ && seen_->disk == state.disk && seen_->modified == state.modified;
    return isSame && seen_->length == state.length && state.modified / 1000 < quenor::Clock::wall() - Second;
}

bool RecordRetention::remember(Disk& disk, const std::string& folder) {
    const std::lock_guard guard(noteMutex_);
    const std::string path = folder + "/policies";
    const bool hasOwn = hasNews();
    if (!hasOwn && isAsSeen(disk, path)) return true;
    quenor::FileState place, state;
    if (disk.hasIndexes()) {
        disk.presenceOf(folder, place);
        disk.presenceOf(path, state);
    }
    const auto known = readNote(disk, path);
    if (!known) return true;  // nothing may replace what only can't be read now
    const std::string text = merge(*known, place.disk);
    const std::int64_t now = quenor::Clock::steady();
    nextLook_ = now + Minute;
    seen_ = state;
    if (text == *known) {
        setKnown();
        return true;
    }
    seen_.reset();
    // Another program has written at the same moment, or records a camera by another policy: they mustn't take turns
    // all the time.
    if (!hasOwn && now < nextRepair_) return true;
    nextRepair_ = now + Minute;
    if (writeNote(disk, path, text)) {
        setKnown();
        return true;
    }
    const std::lock_guard own(mutex_);
    hasNews_ = true;
    return false;
}

/// The disk has what merge() told, unless something has come since.
void RecordRetention::setKnown() {
    const std::lock_guard guard(mutex_);
    if (hasNews_) return;
    for (auto& [camera, policy] : policies_) policy.isNews = false;
}

std::optional<int> RecordRetention::daysOf(const RecordSource& source) const {
    const auto known = policies_.find({source.deviceId, source.camera});
    const bool isKnown = known != policies_.end() && (known->second.isOwn || isRead_);
    return isKnown ? std::optional(known->second.days) : std::nullopt;
}

bool RecordRetention::makesRoom(const RecordSource& source) const {
    const std::lock_guard guard(mutex_);
    if (const auto days = daysOf(source)) return *days == InACycle;
    return isRead_ && quenor::Clock::steady() - start_ >= quenor::MicrosecondsPerDay;
}

bool RecordRetention::takeNewcomer() {
    const std::lock_guard guard(mutex_);
    return std::exchange(hasNewcomer_, false);
}

int RecordRetention::countOwn() const {
    const std::lock_guard guard(mutex_);
    return static_cast<int>(
        std::count_if(policies_.begin(), policies_.end(), [](const auto& camera) { return camera.second.isOwn; }));
}

std::size_t RecordRetention::countCycling() const {
    const std::lock_guard guard(mutex_);
    return std::count_if(policies_.begin(), policies_.end(),
                         [](const auto& camera) { return camera.second.days == InACycle; });
}

std::optional<std::int64_t> RecordRetention::outdatedBefore(const RecordSource& source, std::int64_t now) const {
    const std::lock_guard guard(mutex_);
    const auto days = daysOf(source);
    if (!days || *days <= 0) return std::nullopt;
    return now - *days * quenor::SecondsPerDay;
}

}  // namespace vexcore
