#pragma once

#include "base/net/IPTool.h"

namespace vexcore {

class InetAddr;

class VEXCORE_API IPTool : public quenor::IPTool {
public:
    /// The address that a text is, or that its host name leads to; the port stays as it was. Looking a name up may wait
    /// for a name server, for three seconds at most.
    bool getInetAddr(const char* text, InetAddr& address) const;
    bool getIPbyHostname(const char* name, InetAddr& address) const;
};

}  // namespace vexcore
