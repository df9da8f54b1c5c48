#include "vexcore/media/TransportReader.h"

#include <algorithm>

#include "vexcore/AVData.h"
#include "vexcore/media/StreamTypes.h"
#include "vexcore/media/TSPrivateTextSection.h"

namespace vexcore {

void TransportFrame::describe(AVData& out) const {
    out.setStreamFormat(AVData::ElementaryStream);
    const bool video = (streamId & 0xF0) == 0xE0, audio = (streamId & 0xE0) == 0xC0;
    out.setESStreamType(video ? AVData::Video : audio ? AVData::Audio : 0);
    out.setEncoderType(findEncoderType(streamType));
    out.setFrameType(randomAccess ? AVData::IFrame : AVData::PFrame);
    out.setTimeStamp(static_cast<std::int64_t>(time));
    out.setDiscontinuityIndicator(discontinuity);
    out.setData(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size()));
    out.setPrivateData(reinterpret_cast<const char*>(privateData.data()),
                       static_cast<unsigned char>(privateData.size()));
}

bool TransportReader::read(Bytes& input, TransportFrame& frame) {
    while (true) {
        if (held_.empty() && !lost_) {
            input = input.subspan(walk(input));
        } else if (!walkHeld(input)) {
            return false;
        }
        if (ended_) {
            ended_ = false;
            if (finish(frame)) return true;
        } else if (!lost_ && held_.empty() && input.size() < PacketSize) {
            held_.assign(input.begin(), input.end());
            input = {};
            return false;
        }
    }
}

/// Goes through what was held back, once enough of the input has come to it; false before.
bool TransportReader::walkHeld(Bytes& input) {
    const std::size_t packets = (held_.size() + PacketSize - 1) / PacketSize * PacketSize;
    const std::size_t wanted = lost_ ? std::max(PacketSearchLength, held_.size()) : packets;
    const Bytes taken = input.first(std::min(wanted - held_.size(), input.size()));
    held_.insert(held_.end(), taken.begin(), taken.end());
    input = input.subspan(taken.size());
    if (held_.size() < wanted) return false;

    std::size_t used = 0;
    if (lost_) {
        const std::optional<std::size_t> place = findPackets(held_);
        used = place.value_or(PacketSize);
        position_ += used;
        lost_ = !place;
    }
    if (!lost_) used += walk(Bytes(held_).subspan(used));
    held_.erase(held_.begin(), held_.begin() + static_cast<std::ptrdiff_t>(used));
    return true;
}

bool TransportReader::readLast(TransportFrame& frame) {
    cut_ = false;
    return std::exchange(collecting_, false) && finish(frame);
}

void TransportReader::restart() {
    position_ += held_.size();
    held_.clear();
    tables_.reset();
    lost_ = collecting_ = ended_ = false;
}

std::uint64_t TransportReader::unfinished() const {
    const std::uint64_t begin = collecting_ ? frame_.begin : tables_.value_or(position_);
    return position_ + held_.size() - begin;
}

/// Goes through whole packets up to the end of a frame, or to where no packet begins; tells how far it came.
std::size_t TransportReader::walk(Bytes packets) {
    std::size_t at = 0;
    for (; packets.size() - at >= PacketSize; at += PacketSize) {
        const std::uint8_t* bytes = packets.data() + at;
        lost_ = bytes[0] != SyncByte;
        if (lost_) break;
        if (takePlain(bytes)) {
            position_ += PacketSize;
            continue;
        }
        TransportPacket packet;
        if (TransportPacket::parse(bytes, packet) && !take(packet)) break;
        position_ += PacketSize;
    }
    return at;
}

/// Nearly every packet holds the next bytes of the present frame and nothing else. False for any other one.
bool TransportReader::takePlain(const std::uint8_t* bytes) {
    const std::uint8_t next = (counter_ + 1) & 0x0F;
    const bool own = (bytes[1] & 0xDF) == frame_.pid >> 8 && bytes[2] == (frame_.pid & 0xFF);
    if (!collecting_ || !own || bytes[3] != (0x10 | next)) return false;
    if (!unit_.append({bytes + 4, PacketSize - 4})) return false;
    counter_ = next;
    lastPayload_ = PacketSize - 4;
    return true;
}

/// False when the packet ends the frame that is being put together; it then comes again.
bool TransportReader::take(const TransportPacket& packet) {
    const bool own = collecting_ && packet.pid == frame_.pid;
    if (own && (packet.payload.empty() || repeats(packet))) return true;
    const bool next = packet.counter == ((counter_ + 1) & 0x0F);
    if (own && next && !packet.unitStart) {
        counter_ = packet.counter;
        lastPayload_ = packet.payload.size();
        if (unit_.append(packet.payload)) return true;
    }
    if (!own && (packet.pid == 0 || packet.pid == programs_.getProgramMapPID())) {
        takeTable(packet);
        return true;
    }
    const bool starts = packet.unitStart && PesHeader::isStart(packet.payload) &&
                        (takesUnnamed_ || program_.findStream(packet.pid) != nullptr);
    if (collecting_ && (own || starts)) {
        cut_ = own && !(packet.unitStart && (next || packet.discontinuity()));
        collecting_ = false;
        ended_ = true;
        return false;
    }
    if (starts) begin(packet);
    return true;
}

/// A packet may come twice in a row. One with the same number and other bytes comes after fifteen that are lost.
bool TransportReader::repeats(const TransportPacket& packet) const {
    if (packet.counter != counter_) return false;
    const Bytes last = unit_.bytes().last(lastPayload_);
    return std::equal(last.begin(), last.end(), packet.payload.begin(), packet.payload.end());
}

void TransportReader::takeTable(const TransportPacket& packet) {
    if (packet.pid == 0) {
        if (packet.unitStart && !tables_) tables_ = position_;
        programsSections_.take(packet.payload, packet.unitStart, packet.counter,
                               [this](Bytes section) { programs_.parse(section); });
        return;
    }
    programSections_.take(packet.payload, packet.unitStart, packet.counter, [this](Bytes section) {
        std::string text;
        if (program_.parse(section)) {
            knowsProgram_ = true;
        } else if (TSPrivateTextSection::parse(section, text)) {
            text_ = std::move(text);
        }
    });
}

void TransportReader::begin(const TransportPacket& packet) {
    const Bytes data = packet.privateData();
    privateData_.assign(data.begin(), data.end());
    clock_ = packet.clock().value_or(0);
    frame_ = TransportFrame();
    frame_.pid = packet.pid;
    frame_.begin = tables_.value_or(position_);
    frame_.randomAccess = packet.randomAccess();
    frame_.discontinuity = packet.discontinuity();
    counter_ = packet.counter;
    lastPayload_ = packet.payload.size();
    unit_.clear();
    collecting_ = unit_.append(packet.payload);
    tables_.reset();
}

/// False for a frame that isn't whole.
bool TransportReader::finish(TransportFrame& frame) {
    PesHeader header;
    const Bytes unit = unit_.bytes();
    if (!PesHeader::parse(unit, header)) return false;
    if (header.packetLength == 0 ? cut_ : header.packetLength != unit.size() - 6) return false;
    frame = frame_;
    frame.streamId = header.streamId;
    if (const ES_PID_Map* stream = program_.findStream(frame.pid)) frame.streamType = stream->stream_type;
    frame.time = header.decoding.value_or(header.presentation.value_or(clock_));
    frame.end = tables_.value_or(position_);
    frame.bytes = unit.subspan(header.length);
    frame.privateData = bytesOf(privateData_.data(), privateData_.size());
    return true;
}

}  // namespace vexcore
