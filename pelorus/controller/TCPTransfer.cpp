#include "pelorus/controller/TCPTransfer.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "pelorus/controller/SDKCommandHeadInfo.h"
#include "platform/Poll.h"

namespace pelorus {
namespace {

constexpr std::size_t pieceSize = 1 << 16;

}  // namespace

void TCPTransfer::close() {
    ITransfer::close();
    received_.clear();
}

int TCPTransfer::giveUp(int result) {
    close();
    return result;
}

int TCPTransfer::sendCommand(std::string_view packet, const quenor::Endpoint&, int timeoutMs) {
    if (!isOpen()) return -4;
    const int sent = socket_.send(packet.data(), int(packet.size()), timeoutMs);
    if (sent == int(packet.size())) return 0;
    if (sent == quenor::QNSocket::timedOut) return -211;
    quenor::DebugPrinter::print(3, "[%s %s %d] m_pobjSocket->send() nRet=%d Failed\n", __FILE__,
                                "TCPTransfer::sendCommand", __LINE__, sent);
    return giveUp(-210);
}

int TCPTransfer::receiveCommand(std::string& packet, int timeoutMs, quenor::Endpoint& from) {
    if (!isOpen()) return -4;
    if (const int result = receiveUpTo(SDKCommandHeadInfo::length, timeoutMs)) return result;
    SDKCommandHeadInfo head;
    if (!head.read(received_) || head.payloadLength > quenor::Settings::instance().messageBytes) return giveUp(-402);

    const std::size_t size = SDKCommandHeadInfo::length + head.payloadLength;
    while (received_.size() < size) {
        if (const int result = receiveUpTo(std::min(size, received_.size() + pieceSize), timeoutMs)) return result;
    }
    packet = std::exchange(received_, received_.substr(size));
    packet.resize(size);
    from = socket_.getAddress();
    return 0;
}

int TCPTransfer::receiveUpTo(std::size_t size, int timeoutMs) {
    const quenor::PollDeadline deadline(timeoutMs);
    while (received_.size() < size) {
        std::array<char, pieceSize> piece;
        const int count = socket_.recv(piece.data(), int(piece.size()), deadline.left());
        if (count == quenor::QNSocket::timedOut) return -213;
        if (count < 0) return giveUp(-212);
        received_.append(piece.data(), std::size_t(count));
    }
    return 0;
}

}  // namespace pelorus
