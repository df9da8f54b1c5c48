#include "base/net/AddressSweep.h"

#include <algorithm>
#include <utility>

namespace quenor {
namespace {

constexpr int longestInterval = 24 * 60 * 60;  // seconds

}  // namespace

AddressSweep::AddressSweep(ProbeSockets::Question question, ProbeSockets::Answer answer)
    : question_(std::move(question)), answer_(std::move(answer)) {}

void AddressSweep::prepare(const Plan& plan) {
    plan_ = plan;
    probed_ = 0;
    hasAsked_ = false;
    addresses_ = plan.ranges.countAddresses();
    const std::lock_guard guard(mutex_);
    probes_.emplace(plan.devicePort, question_, answer_);
}

void AddressSweep::run() {
    const int interval = std::clamp(plan_.intervalSeconds, 0, longestInterval);
    int times = 0;
    while (addresses_ > 0 && askAll(times == 0 ? firstTime : laterTimes)) {
        ++times;
        if (plan_.count != -1 && times >= plan_.count) break;
        if (!probes_->collect(interval * 1000)) break;
    }
    probes_->close();
}

void AddressSweep::interrupt() {
    const std::lock_guard guard(mutex_);
    if (probes_) probes_->interrupt();
}

// False when it was ended before its time.
bool AddressSweep::askAll(Pace pace) {
    probed_ = 0;
    bool sent = false;
    for (const auto& range : plan_.ranges.getRanges()) {
        for (std::uint64_t address = range.first; address <= range.last; ++address) {
            if (probes_->send(std::uint32_t(address))) hasAsked_ = sent = true;
            if (++probed_ % pace.probes != 0) continue;
            if (!probes_->collect(sent ? pace.pauseMs : 0)) return false;
            sent = false;
        }
    }
    while (probes_->isWaiting()) {
        if (!probes_->collect(pace.pauseMs)) return false;
    }
    return true;
}

}  // namespace quenor
