#pragma once

#include <cstdint>
#include <string>

namespace pelorus {

// A privilege for one channel has the channel's number in its name: Preview_CH3.

void appendChannelSuffix(const std::string& name, std::int32_t channel, std::string& result);

/// Takes the last number off; one that can't be read is 0. False, and no change, for a name without one or with one
/// beyond 32 bits.
bool splitChannelSuffix(const std::string& name, std::string& base, std::int32_t& channel);

}  // namespace pelorus
