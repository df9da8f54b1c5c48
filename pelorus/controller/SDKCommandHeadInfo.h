#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace pelorus {

/// What stands in front of every command.
struct SDKCommandHeadInfo {
    static constexpr std::size_t length = 24;

    std::uint16_t commandType = 0;  ///< 1 a body of messages, 3 a number and plain bytes
    std::uint16_t sequence = 0;     ///< an answer repeats its request's
    bool flag1 = false;
    bool flag2 = false;
    std::uint32_t commandId = 0;
    std::uint32_t sessionId = 0;  ///< given by the device at the login
    std::uint32_t payloadLength = 0;

    std::string toBytes() const;
    /// False, and no change, when the bytes don't start with a valid head.
    bool read(std::string_view bytes);

    friend bool operator==(const SDKCommandHeadInfo&, const SDKCommandHeadInfo&) = default;
};

}  // namespace pelorus
