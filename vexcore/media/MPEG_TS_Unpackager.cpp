/*
 * Gives out frames, private text and the program's description from transport packets. A single
 * TransportReader does the parsing and keeps its state between calls, so frames and text can be
 * gathered over several inputs. parsePackets and searchPrivateData feed the same reader: what one
 * of them takes, the other doesn't see again.
 */
#include "vexcore/MPEG_TS_Unpackager.h"

#include "vexcore/AVData.h"
#include "vexcore/media/StreamTypes.h"
#include "vexcore/media/TransportReader.h"

namespace vexcore::MPEG_TS {

struct MPEG_TS_Unpackager::State {
    TransportReader reader;
    TransportFrame frame;
};

MPEG_TS_Unpackager::MPEG_TS_Unpackager() : state_(std::make_unique<State>()) {}
MPEG_TS_Unpackager::~MPEG_TS_Unpackager() = default;

void MPEG_TS_Unpackager::setBufferSize(int size) {
    if (size > 0) state_->reader.reserve(static_cast<std::size_t>(size));
}

int MPEG_TS_Unpackager::getBufferSize() const { return static_cast<int>(state_->reader.capacity()); }

// Gives at most one frame a call and returns its pid, or 0 for none. Packets are used up in either
// case, so the caller must go on at data + consumed, and call again while whole packets remain.
int MPEG_TS_Unpackager::parsePackets(const unsigned char* data, int length, int& consumed, AVData& out) {
    consumed = 0;
    if (data == nullptr || length < static_cast<int>(PacketSize)) return 0;
    // Cuts off a packet that isn't whole: of 400 bytes, 376 are offered and 24 must come again
    // with the next data.
    const Bytes packets(data, static_cast<std::size_t>(length) / PacketSize * PacketSize);
    Bytes left = packets;
    const bool found = state_->reader.read(left, state_->frame);
    consumed = static_cast<int>(packets.size() - left.size());
    if (!found) return 0;
    state_->frame.describe(out);
    return state_->frame.pid;
}

// Goes packet by packet, so that consumed ends right behind the packet after which a text was
// there.
bool MPEG_TS_Unpackager::searchPrivateData(const unsigned char* data, int length, int& consumed, std::string& text) {
    consumed = 0;
    if (data == nullptr) return false;
    while (length - consumed >= static_cast<int>(PacketSize)) {
        Bytes packet(data + consumed, PacketSize);
        // A read stops at each frame, so it is repeated until the packet is used up. The frames
        // are dropped.
        while (state_->reader.read(packet, state_->frame)) {
        }
        consumed += static_cast<int>(PacketSize);
        if (getPrivateData(text)) return true;
    }
    return false;
}

bool MPEG_TS_Unpackager::getPrivateData(std::string& text) {
    std::optional<std::string> found = state_->reader.takeText();
    // Without a text the caller's string stays as it was.
    if (found) text = std::move(*found);
    return found.has_value();
}

bool MPEG_TS_Unpackager::checkProgramInfo() const { return state_->reader.knowsProgram(); }

ProgramInfo MPEG_TS_Unpackager::getProgramInfo() const {
    const TSProgramMapSection& program = state_->reader.program();
    ProgramInfo info{program.getProgramNumber(), program.getPCR_PID(), program.getProgramInfo(), {}};
    for (const ES_PID_Map& stream : program.getStreams()) {
        // The map's stream types are turned into the encoder types that callers use.
        info.streams.push_back({stream.elementary_PID, stream.name, findEncoderType(stream.stream_type)});
    }
    return info;
}

bool MPEG_TS_Unpackager::getTSHeaderPos(const char* data, int length, int& pos) {
    if (data == nullptr || length < 0) return false;
    const std::optional<std::size_t> place = findPackets(bytesOf(data, static_cast<std::size_t>(length)));
    // When nothing is found pos still changes, to one packet length; for null data or a negative
    // length it doesn't.
    pos = static_cast<int>(place.value_or(PacketSize));
    return place.has_value();
}

}  // namespace vexcore::MPEG_TS
