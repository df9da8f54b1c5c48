#pragma once

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/live/DataChannel.h"

namespace vexcore {

/// Notices that a device whose pictures or sound come in datagrams has restarted: no connection ends then, they only
/// stay away.
class SilenceWatch {
public:
    explicit SilenceWatch(DataChannel& channel) : channel_(channel) {}

    void hear() { since_ = quenor::Clock::steady(); }
    /// After some seconds without a picture: whether the device has forgotten whom it sent them to. It is asked behind
    /// the caller's back, so that one of his next calls knows.
    bool isForgotten() {
        const std::int64_t now = quenor::Clock::steady();
        if (now - since_ < patience) return false;
        const bool asks = now - askedAt_ >= patience;
        if (asks) askedAt_ = now;
        return channel_.isForgotten(asks);
    }

private:
    static constexpr std::int64_t patience = 4 * quenor::Second;

    DataChannel& channel_;
    std::int64_t since_ = quenor::Clock::steady(), askedAt_ = 0;
};

}  // namespace vexcore
