#pragma once

#include <cstdint>
#include <vector>

#include "base/net/RtpPackets.h"
#include "vexcore/media/AVPacketHead.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

/// Puts packets of media together that come in pieces by RTP. Their heads stand in the header extension, of each piece
/// or of the first, or else before the first one's payload. Pieces of several may alternate, as those of a picture and
/// of sound, or those of several senders; one of which a piece is lost never comes out.
class RtpFrameAssembler {
public:
    /// Takes the next piece. 0 when it is the last of a packet of media, whose body is as on a connection and valid
    /// until the next call; otherwise Result::NothingReceived.
    int take(const quenor::RtpPacket& piece, AVPacketHead& head, Bytes& body);

private:
    struct Frame {
        bool isOpen = false;
        std::uint32_t source = 0, timestamp = 0;
        std::uint64_t lastPiece = 0;
        AVPacketHead head;
        GrowingBytes body;
    };

    Frame* find(const quenor::RtpPacket& piece);
    Frame* begin(const quenor::RtpPacket& piece);
    Frame& findRoom();

    std::vector<Frame> frames_;
    std::uint64_t pieces_ = 0;
};

}  // namespace vexcore
