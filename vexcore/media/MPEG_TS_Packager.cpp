#include "vexcore/MPEG_TS_Packager.h"

#include <algorithm>
#include <span>
#include <vector>

#include "base/log/DebugPrinter.h"
#include "vexcore/AVData.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/media/PacketWriter.h"
#include "vexcore/media/ProgramAssociationSection.h"
#include "vexcore/media/StreamTypes.h"
#include "vexcore/media/TSPrivateTextSection.h"
#include "vexcore/media/TSProgramMapSection.h"

namespace vexcore::MPEG_TS {

namespace {

constexpr std::uint16_t ProgramPid = 0x1000;
// With the numbers 1 to 15 added, pictures lie at 0x1011 to 0x101F and sound at 0x1021 to 0x102F,
// so the two kinds can't meet.
constexpr std::uint16_t VideoPid = 0x1010, AudioPid = 0x1020;  // the first stream of a kind has the next one
constexpr int MostStreams = 15;                                // of one kind

DataInfo onlyPiece(const AVData& frame) { return {frame.getData(), frame.getDataLength()}; }

}  // namespace

struct MPEG_TS_Packager::State {
    ProgramAssociationSection programs;
    TSProgramMapSection program;
    PacketWriter programsPackets{0};
    PacketWriter programPackets{ProgramPid};
    // Holds the same pids as program: both are added to and removed from together, and pack needs
    // a pid to be in both.
    std::vector<PacketWriter> streams;

    /// The one stream of a kind that addStreamEx looks after.
    struct Only {
        // 0 while there is no such stream.
        std::uint16_t pid = 0;
        int encoderType = EncoderType::NoEncoder;
    };
    Only video, audio;
    // The numbers given last, 1 to 15, or 0 before the first.
    int lastVideo = 0, lastAudio = 0;

    std::uint16_t add(int encoderType, const std::string& name);
    PacketWriter* find(int pid);
    int count(int pid, const AVStreamDescription& frame, std::span<const DataInfo> pieces);
    int pack(int pid, unsigned char* out, const AVStreamDescription& frame, std::span<const DataInfo> pieces);
};

MPEG_TS_Packager::MPEG_TS_Packager(unsigned short transportStreamId) : state_(std::make_unique<State>()) {
    state_->programs.setTransportStreamId(transportStreamId);
}

MPEG_TS_Packager::~MPEG_TS_Packager() = default;

void MPEG_TS_Packager::addProgram(unsigned short programNumber, const std::string& name) {
    state_->programs.addProgram(programNumber, ProgramPid);
    state_->program.setProgram(programNumber, name);
}

// The program number isn't looked at: there is one program map, and the stream goes into that.
unsigned short MPEG_TS_Packager::addStream(unsigned short, EncoderType::ES_STREAM_TYPE type, const std::string& name) {
    return state_->add(type, name);
}

std::uint16_t MPEG_TS_Packager::State::add(int encoderType, const std::string& name) {
    const StreamType* type = findStreamType(encoderType);
    if (type == nullptr) return NoStream;
    int& last = type->isVideo() ? lastVideo : lastAudio;
    for (int tries = 0; tries < MostStreams; ++tries) {
        // Goes round, 15 % 15 + 1 being 1 again, and starts behind the last number, not at the
        // first free one. A stream that replaces 0x1011 therefore gets 0x1012, and receivers don't
        // take the new coding for the old stream.
        last = last % MostStreams + 1;
        const auto pid = static_cast<std::uint16_t>((type->isVideo() ? VideoPid : AudioPid) + last);
        if (program.findStream(pid) != nullptr) continue;
        // The number less one, 0 to 14, fills the low bits, so streams of one kind differ in their
        // stream id as well: pid 0x1012 has 1 there.
        const auto streamId = static_cast<std::uint8_t>(type->streamId | (last - 1));
        // The writer is made after the map has taken the stream, so a refusal leaves no writer
        // without an entry.
        if (!program.addStream({streamId, type->type, pid, name})) return NoStream;
        streams.emplace_back(pid);
        return pid;
    }
    return NoStream;
}

// Keeps one stream for pictures and one for sound. The same coding gets the present pid back,
// another coding replaces the stream under a new pid. If the replacement fails the old stream is
// gone already, and the next call starts afresh. Streams from addStream aren't touched.
unsigned short MPEG_TS_Packager::addStreamEx(unsigned short, EncoderType::ES_STREAM_TYPE type) {
    const StreamType* known = findStreamType(type);
    if (known == nullptr) return NoStream;
    State::Only& only = known->isVideo() ? state_->video : state_->audio;
    if (only.pid != 0) {
        if (only.encoderType == type) return only.pid;
        state_->program.removeStream(only.pid);
        // Still reads the old pid through only, which is why that is cleared afterwards.
        std::erase_if(state_->streams, [&](const PacketWriter& stream) { return stream.pid() == only.pid; });
        only = State::Only();
    }
    const std::uint16_t pid = state_->add(type, getStreamName(type));
    if (pid == NoStream) return NoStream;
    only = {pid, type};
    // Pictures take over the program clock; a sound stream leaves the choice as it is, and
    // setPCR_stream can change it.
    if (known->isVideo()) setPCR_stream(pid);
    return pid;
}

void MPEG_TS_Packager::setPCR_stream(unsigned short pid) { state_->program.setPCR_PID(pid); }

std::string MPEG_TS_Packager::getStreamName(EncoderType::ES_STREAM_TYPE type) { return streamName(type); }

PacketWriter* MPEG_TS_Packager::State::find(int pid) {
    for (PacketWriter& stream : streams) {
        if (stream.pid() == pid) return &stream;
    }
    quenor::DebugPrinter::print(1, "MPEG_TS_Packager::findStreamId(%d) failed.\n", pid);
    return nullptr;
}

// Adds up what pack would write, without writing. An unknown pid gives 0.
int MPEG_TS_Packager::State::count(int pid, const AVStreamDescription& frame, std::span<const DataInfo> pieces) {
    if (find(pid) == nullptr) return 0;
    std::size_t packets = 0;
    if (frame.getFrameType() == AVDescription::IFrame) {
        packets += PacketWriter::countSection(programs.write()) + PacketWriter::countSection(program.write());
    }
    // The first packet takes bytes across pieces, but what is left of each piece starts a packet
    // of its own. With room for 150 bytes and pieces of 100 and 300, the first packet takes 100
    // and 50, and the remaining 250 are counted apart.
    std::size_t room = PacketWriter::firstRoom(frame);
    ++packets;
    for (const DataInfo& piece : pieces) {
        const auto length = static_cast<std::size_t>(piece.length);
        const std::size_t first = std::min(room, length);
        room -= first;
        packets += PacketWriter::countRest(length - first);
    }
    return static_cast<int>(packets);
}

int MPEG_TS_Packager::State::pack(int pid, unsigned char* out, const AVStreamDescription& frame,
                                  std::span<const DataInfo> pieces) {
    if (out == nullptr) return 0;
    PacketWriter* stream = find(pid);
    const ES_PID_Map* entry = program.findStream(static_cast<std::uint16_t>(pid));
    if (stream == nullptr || entry == nullptr) return 0;

    unsigned char* const begin = out;
    const bool key = frame.getFrameType() == AVDescription::IFrame;
    // A receiver can begin at a key frame only if it knows the tables by then, so they go right
    // before it.
    if (key) {
        out = programsPackets.writeSection(programs.write(), true, out);
        out = programPackets.writeSection(program.write(), true, out);
    }
    out = stream->writeFirst(entry->stream_id, frame, pieces, out);
    // writeFirst has placed this many bytes from the front of the pieces already; the loop skips
    // them and writes what is behind.
    std::size_t done = PacketWriter::firstRoom(frame);
    for (const DataInfo& piece : pieces) {
        const auto length = static_cast<std::size_t>(piece.length);
        const std::size_t first = std::min(done, length);
        done -= first;
        out = stream->writeRest(bytesOf(piece.data, length).subspan(first), key, out);
    }
    // Packets, not bytes, as countPackets has it.
    return static_cast<int>((out - begin) / static_cast<std::ptrdiff_t>(PacketSize));
}

int MPEG_TS_Packager::countPackets(int pid, const AVData* frame) {
    if (frame == nullptr) return 0;
    // Lives on the stack, and the span made of it ends with the call.
    const DataInfo piece = onlyPiece(*frame);
    return state_->count(pid, *frame, {&piece, 1});
}
int MPEG_TS_Packager::countPackets(int pid, const AVDataEX* frame) {
    return frame == nullptr ? 0 : state_->count(pid, *frame, frame->pieces());
}
int MPEG_TS_Packager::EStoTS_Packet(int pid, unsigned char* out, const AVData* frame) {
    if (frame == nullptr) return 0;
    const DataInfo piece = onlyPiece(*frame);
    return state_->pack(pid, out, *frame, {&piece, 1});
}
int MPEG_TS_Packager::EStoTS_Packet(int pid, unsigned char* out, const AVDataEX* frame) {
    return frame == nullptr ? 0 : state_->pack(pid, out, *frame, frame->pieces());
}

// The text travels on the pid of the program map and through the same writer, because the
// continuity counter of transport packets runs per pid.
int MPEG_TS_Packager::PrivateDatatoTS_Packet(unsigned char* out, const std::string& text) {
    if (out == nullptr) return 0;
    const unsigned char* end = state_->programPackets.writeSection(TSPrivateTextSection::build(text), false, out);
    return static_cast<int>((end - out) / static_cast<std::ptrdiff_t>(PacketSize));
}

}  // namespace vexcore::MPEG_TS
