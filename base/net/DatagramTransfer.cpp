#include "base/net/DatagramTransfer.h"

#include <array>

#include "base/Results.h"
#include "base/log/DebugPrinter.h"

namespace quenor {

int DatagramTransfer::sendCommand(std::string_view packet, const Endpoint& to, int) {
    if (!isOpen()) return Result::NullPointer;
    const int sent = socket_.sendTo(packet.data(), int(packet.size()), to);
    return sent == QNSocket::failed ? Result::CannotSend : sent < 0 ? Result::SendingTookTooLong : 0;
}

int DatagramTransfer::receiveCommand(std::string& packet, int timeoutMs, Endpoint& from) {
    if (!isOpen()) return Result::NullPointer;
    std::array<char, 5600> datagram;
    const int length = socket_.recvFrom(datagram.data(), int(datagram.size()), &from, timeoutMs);
    if (length == QNSocket::timedOut) return Result::NothingReceived;
    if (length < 0) {
        DebugPrinter::print(1, "recv socket error!\n");
        return Result::ConnectionLost;
    }
    packet.assign(datagram.data(), std::size_t(length));
    return 0;
}

}  // namespace quenor
