#include "base/net/StreamTransfer.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/Results.h"
#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "platform/Poll.h"

namespace quenor {
namespace {

constexpr std::size_t pieceSize = 1 << 16;
constexpr std::size_t slowest = 16;  // bytes in a millisecond

}  // namespace

int StreamTransfer::open() {
    received_.clear();
    return ITransfer::open();
}

int StreamTransfer::giveUp(int result) {
    close();
    return result;
}

int StreamTransfer::sendCommand(std::string_view packet, const Endpoint&, int timeoutMs) {
    if (!isOpen()) return Result::NullPointer;
    const int sent = socket_.send(packet.data(), int(packet.size()), timeoutMs);
    if (sent == int(packet.size())) return 0;
    if (sent == QNSocket::timedOut) return Result::SendingTookTooLong;
    DebugPrinter::print(3, "[%s %s %d] m_pobjSocket->send() nRet=%d Failed\n", __FILE__, "StreamTransfer::sendCommand",
                        __LINE__, sent);
    return giveUp(Result::CannotSend);
}

int StreamTransfer::receiveCommand(std::string& packet, int timeoutMs, Endpoint& from) {
    if (!isOpen()) return Result::NullPointer;
    const PollDeadline brief(timeoutMs);
    if (const int result = receiveUpTo(framing_.headLength, timeoutMs)) return result;
    const auto bodyLength = framing_.bodyLength(std::string_view(received_).substr(0, framing_.headLength));
    const std::size_t longest = isBrief_ ? longestBrief : Settings::instance().messageBytes;
    if (!bodyLength || *bodyLength > longest) return giveUp(framing_.refusal);

    const std::size_t size = framing_.headLength + *bodyLength;
    const PollDeadline whole(timeoutMs < 0 ? timeoutMs : timeoutMs + int(*bodyLength / slowest));
    while (received_.size() < size) {
        const int left = isBrief_ ? brief.left() : std::min(timeoutMs, whole.left());
        if (const int result = receiveUpTo(std::min(size, received_.size() + pieceSize), left)) return result;
        if (timeoutMs == 0 && received_.size() < size) return Result::NothingReceived;
    }
    packet = std::exchange(received_, received_.substr(size));
    packet.resize(size);
    from = socket_.getAddress();
    return 0;
}

int StreamTransfer::receiveBytes(char* data, int size, int timeoutMs) {
    if (received_.empty() || size <= 0) return socket_.recv(data, size, timeoutMs);
    const std::size_t count = received_.copy(data, std::size_t(size));
    received_.erase(0, count);
    return int(count);
}

int StreamTransfer::receiveUpTo(std::size_t size, int timeoutMs) {
    const PollDeadline deadline(timeoutMs);
    while (received_.size() < size) {
        std::array<char, pieceSize> piece;
        const int count = socket_.recv(piece.data(), int(piece.size()), deadline.left());
        if (count == QNSocket::timedOut) return Result::NothingReceived;
        if (count < 0) return giveUp(Result::ConnectionLost);
        received_.append(piece.data(), std::size_t(count));
    }
    return 0;
}

}  // namespace quenor
