#include "base/net/NetInterfaceTool.h"

#include "base/log/DebugPrinter.h"
#include "platform/Adapter.h"

namespace quenor {

std::vector<std::string> NetInterfaceTool::getAdapterNames() {
    std::vector<std::string> names;
    for (const Adapter& adapter : listAdapters()) {
        if (adapter.kind == Adapter::Kind::ethernet) names.push_back(adapter.name);
    }
    return names;
}

std::vector<std::string> NetInterfaceTool::getAdapterIPList(const std::string& adapterName) {
    std::vector<std::string> texts;
    for (const Adapter& adapter : listAdapters()) {
        if (adapter.kind != Adapter::Kind::ethernet || adapter.name != adapterName) continue;
        for (const NetAddress& address : adapter.addresses) {
            if (address.version() != IPVersion::v4) continue;
            texts.push_back(address.text());
            DebugPrinter::print(3, "localIP = %s \n", texts.back().c_str());
        }
    }
    return texts;
}

std::vector<NetInterface> NetInterfaceTool::getNetInterfaces() {
    std::vector<NetInterface> interfaces;
    for (const std::string& name : getAdapterNames()) {
        const std::vector<std::string> addresses = getAdapterIPList(name);
        if (addresses.empty()) {
            DebugPrinter::print(2, "strIPList empty \n");
        } else {
            interfaces.push_back({addresses.front(), name});
        }
    }
    return interfaces;
}

}  // namespace quenor
