#pragma once

#include <string>
#include <vector>

#include "platform/Export.h"

namespace quenor {

/// What people write for addresses, and the addresses of this computer. Versions and kinds are 1 for IPv4 and 2 for
/// IPv6. A buffer that takes an address has 49 bytes. Each generation has one of its own, which fills its own address
/// record.
class VEXCORE_API IPTool {
public:
    /// Whether a text is a numeric address that a device can have; an IPv4 address may have a port behind it. The
    /// version changes only then.
    bool checkIPAddress(const char* text, int& version) const;

    /// Lists the addresses of this computer, without those that only it can reach.
    bool enumIPList(int kind);
    int getEnumIPNum() const;
    /// An address of that list. False, and nothing written, for an index outside it.
    bool getEnumIP(int index, char* out) const;
    /// Lists them anew and gives one: the last IPv4 address or the first IPv6 address.
    bool getLocalIP(int kind, char* out);

    /// These were never more than names. They write nothing and give false.
    bool get3GIP(int kind, char* out) const;
    bool getAdslIP(int kind, char* out) const;
    bool getEthIP(int kind, char* out) const;
    bool getMacAddr(char* out) const;

private:
    std::vector<std::string> addresses_;
};

}  // namespace quenor
