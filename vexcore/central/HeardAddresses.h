#pragma once

#include <vector>

#include "base/net/Endpoint.h"

namespace vexcore {

/// The address of a device that may talk from several, over both IP versions or through two network cards. It changes
/// when the device moves, not each time that another of them is heard.
class HeardAddresses {
public:
    /// Which one counts now.
    const quenor::Endpoint& hear(const quenor::Endpoint& from);
    /// A second has gone by.
    void age();

private:
    struct Heard {
        quenor::Endpoint address;
        int silentSeconds = 0;
    };
    static constexpr std::size_t most = 8;
    static constexpr int forgottenAfter = 30, doubtfulAfter = 15;

    bool replacesFirst(const Heard& other, bool isNew) const;

    std::vector<Heard> heard_;  // the first counts
};

}  // namespace vexcore
