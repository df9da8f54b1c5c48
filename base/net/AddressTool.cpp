#include "base/net/AddressTool.h"

#include "base/net/QNSocket.h"
#include "platform/Adapter.h"
#include "platform/Resolve.h"

namespace quenor {

std::optional<Endpoint> checkIPAddress(const std::string& text) {
    auto found = Endpoint::parse(text);
    if (found && found->version == IPVersion::v4 && found->address.ends_with(".255")) found.reset();
    return found;
}

std::optional<Endpoint> resolveAddress(const std::string& text, std::optional<IPVersion> preferred, int timeoutMs,
                                       const PollWaker* stop) {
    if (auto found = Endpoint::parse(text)) return found;
    // No name consists of numbers alone, yet the system takes "192.168.1" for 192.168.0.1.
    if (text.find_first_not_of("0123456789.:") == text.npos) return std::nullopt;
    const auto found = resolveHost(text, preferred, timeoutMs, stop);
    if (!found) return std::nullopt;
    return Endpoint::of(*found);
}

std::optional<Endpoint> localAddressTowards(const Endpoint& peer) {
    QNSocket socket(peer.version, SocketType::datagram);  // connecting it sends nothing
    if (!socket.open() || !socket.connect(peer)) return std::nullopt;
    return socket.getLocalAddress();
}

std::vector<std::string> localAddresses(IPVersion version) {
    std::vector<std::string> texts;
    for (const Adapter& adapter : listAdapters()) {
        if (adapter.kind == Adapter::Kind::loopback) continue;
        for (const NetAddress& address : adapter.addresses) {
            if (address.version() == version) texts.push_back(address.text());
        }
    }
    return texts;
}

}  // namespace quenor
