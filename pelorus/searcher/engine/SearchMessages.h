#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pelorus/messages/DeviceSummaryInfo.h"

namespace pelorus {

/// The question of a search, a command without messages.
std::string packSearch(int commandId, std::uint16_t sequence);

/// Who has answered. Nothing for a datagram that is no such answer; any command number will do when none is expected.
std::optional<DeviceSummaryInfo> readSearchAnswer(std::string_view datagram, std::optional<int> expected = {});

}  // namespace pelorus
