#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "pelorus/controller/SDKCommandHeadInfo.h"

namespace pelorus {

/// What a binary command carries.
struct BinCommandParam {
    std::int32_t value = -1;  ///< an argument of a request, the result in an answer
    std::string data;
};

/// Packs binary commands, and unpacks them.
class BinCommandParser {
public:
    static constexpr std::uint16_t commandType = 3;

    static std::string createCommand(SDKCommandHeadInfo head, const BinCommandParam& param);
    /// False when the packet is no whole command with a value.
    static bool parseCommand(std::string_view packet, SDKCommandHeadInfo& head, BinCommandParam& param);
};

}  // namespace pelorus
