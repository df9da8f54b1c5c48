#include "vexcore/IPTool.h"

#include "base/net/AddressTool.h"
#include "vexcore/InetAddr.h"

namespace vexcore {

bool IPTool::getInetAddr(const char* text, InetAddr& address) const { return getIPbyHostname(text, address); }

bool IPTool::getIPbyHostname(const char* name, InetAddr& address) const {
    const auto found = name ? quenor::resolveAddress(name) : std::nullopt;
    if (!found || !address.setIP(found->address.c_str())) return false;
    address.setIPProtoVer(int(found->version));
    return true;
}

}  // namespace vexcore
