#pragma once

#include "base/net/IPTool.h"

namespace pelorus {

class InetAddr;

/// For who fills address records by hand: the program itself takes them from devices.
class IPTool : public quenor::IPTool {
public:
    /// The address that a text is, or that its host name leads to; the port stays as it was. Looking a name up may wait
    /// for a name server, for three seconds at most.
    bool getInetAddr(const char* text, InetAddr& address) const;
    bool getIPbyHostname(const char* name, InetAddr& address) const;
};

}  // namespace pelorus
