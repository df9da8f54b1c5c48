#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace vexcore {

/// Which part of a device a configure command is about. An index of -1 stands for all.
struct ConfigureParam {
    std::int32_t cameraId = 0;
    std::int32_t comId = 0;
    std::int32_t alarmInId = 0;
    std::int32_t alarmOutId = 0;
    std::int32_t ipProtoVer = 0;  ///< 1 IPv4, 2 IPv6
    std::int32_t imageFormatId = 0;
    std::array<std::int32_t, 3> reserveValue{};
    std::array<std::string, 3> reserveBuf{};  ///< at most 8 bytes each

    // Whoever knows the device fills these.
    std::string deviceId{};
    std::string requestDeviceId{};  ///< travels in XML alone
    std::int32_t deviceType = 0;
};

enum class Operator : std::uint8_t { set = 1, get = 2, other = 3, remove = 4 };

/// What stands between the command's head and its body.
struct ConfigureHead {
    bool isXml = false;  ///< instead of binary fields; nothing on the wire tells it
    std::uint8_t operatorType = static_cast<std::uint8_t>(Operator::set);
    std::uint16_t subCommandId = 0;
    ConfigureParam param;

    std::string write() const;
    /// Reads the head at the front of a command's bytes behind its first 76, and tells how many bytes it took. 0 or an
    /// error code.
    int read(std::string_view bytes, std::size_t& taken);
};

}  // namespace vexcore
