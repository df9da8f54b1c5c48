#include "pelorus/controller/UDPTransfer.h"

#include <array>

#include "base/log/DebugPrinter.h"

namespace pelorus {

int UDPTransfer::sendCommand(std::string_view packet, const quenor::Endpoint& to, int) {
    if (!isOpen()) return -4;
    const int sent = socket_.sendTo(packet.data(), int(packet.size()), to);
    return sent == quenor::QNSocket::failed ? -210 : sent < 0 ? -211 : 0;
}

int UDPTransfer::receiveCommand(std::string& packet, int timeoutMs, quenor::Endpoint& from) {
    if (!isOpen()) return -4;
    std::array<char, 5600> datagram;
    const int length = socket_.recvFrom(datagram.data(), int(datagram.size()), &from, timeoutMs);
    if (length == quenor::QNSocket::timedOut) return -213;
    if (length < 0) {
        quenor::DebugPrinter::print(1, "recv socket error!\n");
        return -212;
    }
    packet.assign(datagram.data(), std::size_t(length));
    return 0;
}

}  // namespace pelorus
