#include "base/net/IPTool.h"

#include <cstring>

#include "base/net/AddressTool.h"

namespace quenor {
namespace {

constexpr std::size_t capacity = 48;  // of a caller's buffer, without the end

}  // namespace

bool IPTool::checkIPAddress(const char* text, int& version) const {
    const auto found = text ? quenor::checkIPAddress(text) : std::nullopt;
    if (found) version = int(found->version);
    return found.has_value();
}

bool IPTool::enumIPList(int kind) {
    addresses_ = localAddresses(kind == 1 ? IPVersion::v4 : IPVersion::v6);
    std::erase_if(addresses_, [](const std::string& text) { return text.size() > capacity; });
    return true;
}

int IPTool::getEnumIPNum() const { return int(addresses_.size()); }

bool IPTool::getEnumIP(int index, char* out) const {
    if (!out || index < 0 || index >= getEnumIPNum()) return false;
    std::strcpy(out, addresses_[std::size_t(index)].c_str());
    return true;
}

bool IPTool::getLocalIP(int kind, char* out) {
    enumIPList(kind);
    return (kind == 1 || kind == 2) && getEnumIP(kind == 1 ? getEnumIPNum() - 1 : 0, out);
}

bool IPTool::get3GIP(int, char*) const { return false; }
bool IPTool::getAdslIP(int, char*) const { return false; }
bool IPTool::getEthIP(int, char*) const { return false; }
bool IPTool::getMacAddr(char*) const { return false; }

}  // namespace quenor
