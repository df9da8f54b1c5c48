#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace vexcore {

/// The 76 bytes with which every command of the older protocol begins.
struct CommandHead {
    static constexpr std::size_t length = 76;

    std::int32_t commandId = 0;
    std::uint8_t version = 1;
    std::string deviceId;      ///< at most 32 bytes
    std::uint8_t charset = 0;  ///< of the texts in the command
    std::uint32_t bodyLength = 0;

    std::string write() const;
    /// False for fewer bytes than such a head has.
    bool read(std::string_view command);
};

/// A whole command in the character set of the application.
std::string buildCommand(int commandId, std::string_view body, std::string_view deviceId = {},
                         std::uint8_t version = 1);

}  // namespace vexcore
