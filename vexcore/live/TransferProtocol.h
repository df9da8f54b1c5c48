#pragma once

namespace vexcore {

/// How media travel, by the numbers that devices know.
enum class TransferProtocol { unknown = 0, rtp = 1, tcp = 2 };

/// What an application means: for RTP it says 1 or 4.
constexpr TransferProtocol toTransferProtocol(int number) {
    switch (number) {
        case 1:
        case 4:
            return TransferProtocol::rtp;
        case 2:
            return TransferProtocol::tcp;
        default:
            return TransferProtocol::unknown;
    }
}

}  // namespace vexcore
