#pragma once

#include <string>

#include "vexcore/protocol/CommandHead.h"

namespace vexcore {

// What devices say, written byte by byte.

inline std::string field(const std::string& text, std::size_t width) {
    return text + std::string(width - text.size(), '\0');
}
inline std::string number(unsigned value, int bytes) {
    std::string text;
    while (bytes-- > 0) text += static_cast<char>(value >> (8 * bytes));
    return text;
}

/// Command 16.
inline std::string inBytes(const std::string& id, unsigned type = 1, unsigned port = 30001) {
    return buildCommand(16, field(id, 32) + field("MAKER", 32) + number(type, 4) + field("Maker & Sons", 32) +
                                number(4, 4) + number(8, 4) + number(2, 4) + field("H1.0", 16) +
                                field("S2.345678901234", 16) + number(5, 4) + number(6, 4) + number(7, 4) +
                                number(port, 2) + number(30002, 2) + number(80, 2) + field("192.0.2.9", 48));
}
/// Command 20.
inline std::string inXml(const std::string& id, const std::string& name = "Gate", unsigned port = 30001,
                         const std::string& inside = "") {
    return buildCommand(20, "<DeviceBaseInfo DeviceID=\"" + id + "\" DeviceName=\"" + name +
                                "\" DeviceType=\"5\" DeviceIP=\"192.0.2.9\" DevicePort=\"" + std::to_string(port) +
                                "\" CameraNum=\"16\">" + inside + "</DeviceBaseInfo>" + '\0');
}
/// Command 23.
inline std::string withNetwork(const std::string& id) {
    return buildCommand(
        23, "<DeviceInfo DeviceID=\"" + id +
                "\" DeviceType=\"1\" ProductModel=\"Dome 4\" SoftwareVer=\"2.1\" SubnetMask=\"255.255.0.0\" "
                "Gateway=\"192.0.2.254\" PreferredDNSIP=\"192.0.2.53\" ControlPort=\"8000\"/>" +
                '\0');
}
/// The answer to sub-command 10 of 401.
inline std::string asSummary(const std::string& id, const std::string& name = "Gate") {
    const std::string head = field(id, 32) + std::string(7 * 4 + 3 * 12 + 3 * 4, '\0') + number(2, 1) + number(10, 2);
    return buildCommand(401, head + field(name, 32) + field(id, 32) + field("MAKER", 32) + number(1, 4) +
                                 field("Maker & Sons", 32) + field("Dome 4", 32) + std::string(480 - 164, '\0'));
}

}  // namespace vexcore
