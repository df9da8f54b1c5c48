#include "vexcore/central/HeardAddresses.h"

#include <algorithm>
#include <utility>

namespace vexcore {

const quenor::Endpoint& HeardAddresses::hear(const quenor::Endpoint& from) {
    auto known = std::ranges::find(heard_, from.address, [](const Heard& heard) { return heard.address.address; });
    const bool isNew = known == heard_.end();
    if (isNew) {
        if (heard_.size() == most) heard_.pop_back();
        known = heard_.insert(heard_.end(), {from, 0});
    }
    known->silentSeconds = 0;
    if (known != heard_.begin() && replacesFirst(*known, isNew)) std::swap(*known, heard_.front());
    return heard_.front().address;
}

bool HeardAddresses::replacesFirst(const Heard& other, bool isNew) const {
    const Heard& first = heard_.front();
    if (first.silentSeconds > doubtfulAfter) return true;
    if (other.address.version != first.address.version) return other.address.version == quenor::IPVersion::v4;
    return isNew;
}

void HeardAddresses::age() {
    for (Heard& heard : heard_) ++heard.silentSeconds;
    if (heard_.empty()) return;
    heard_.erase(std::remove_if(heard_.begin() + 1, heard_.end(),
                                [](const Heard& heard) { return heard.silentSeconds > forgottenAfter; }),
                 heard_.end());
}

}  // namespace vexcore
