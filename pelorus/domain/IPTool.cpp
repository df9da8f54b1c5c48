#include "pelorus/domain/IPTool.h"

#include "base/net/AddressTool.h"
#include "pelorus/messages/InetAddr.h"

namespace pelorus {

bool IPTool::getInetAddr(const char* text, InetAddr& address) const { return getIPbyHostname(text, address); }

bool IPTool::getIPbyHostname(const char* name, InetAddr& address) const {
    const auto found = name ? quenor::resolveAddress(name) : std::nullopt;
    if (found) address.setIP(found->address).setIPProtoVer(int(found->version));
    return found.has_value();
}

}  // namespace pelorus
