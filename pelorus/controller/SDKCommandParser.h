#pragma once

#include <string>
#include <string_view>

#include "pelorus/controller/BodyList.h"
#include "pelorus/controller/SDKCommandHeadInfo.h"

namespace pelorus {

/// The number of the next request, one count for all sessions.
std::uint16_t nextCommandSequence();

/// Packs commands that carry messages, and unpacks them. Both give false when that can't be done.
class SDKCommandParser {
public:
    static bool createCommand(SDKCommandHeadInfo head, const BodyList& messages, std::string& packet);
    static bool parseCommand(std::string_view packet, SDKCommandHeadInfo& head, BodyList& messages);
};

}  // namespace pelorus
