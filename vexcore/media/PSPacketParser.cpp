/*
 * Finds the frames in a program stream that comes in pieces of any size. read moves input into
 * input_, parse walks its packets, and takeMedia gathers payload per stream until a frame ends.
 * at_ is the next packet within input_, media_ the end of the last media packet taken, and
 * position_ the place of input_'s first byte in the whole stream. A frame is lent out of these
 * buffers, so its bytes are dropped at the start of the next read or finish.
 */
#include "vexcore/media/PSPacketParser.h"

#include <algorithm>
#include <utility>

#include "vexcore/media/PsMultiplexer.h"
#include "vexcore/media/Section.h"

namespace vexcore {

namespace {

constexpr unsigned EndCode = 0xB9, PackHeader = 0xBA, SystemHeader = 0xBB, StreamMap = 0xBC;
constexpr std::size_t PackLength = 14, OldPackLength = 12;
constexpr std::size_t MostStreams = 16;
constexpr std::size_t Portion = 64 << 10;  // what is taken at once, so that little moves when a frame leaves

bool isMedia(unsigned code) { return (code >= 0xC0 && code <= 0xEF) || code == PsStreamFormat::PrivateStream; }

/// How long the packet is that begins here; 0 while too little of it has come.
std::size_t lengthOf(Bytes left, unsigned code) {
    // The end code has no length field; the other packets tell in bytes 4 and 5 what follows the
    // first six.
    if (code == EndCode) return 4;
    if (code != PackHeader) return left.size() < 6 ? 0 : 6u + readWord(left, 4);
    if (left.size() < PackLength) return 0;
    // The low three bits of byte 13 count stuffing: 0xFB there makes 14 + 3 = 17 bytes. The older
    // pack head has a fixed length.
    return (left[4] & 0xC0) == 0x40 ? PackLength + (left[13] & 7) : OldPackLength;
}

/// How pictures are told apart, by the type that the map has for them.
constexpr struct {
    int type;
    AccessUnits::Coding coding;
} Pictures[] = {{0x1B, AccessUnits::Coding::H264},
                {0x24, AccessUnits::Coding::H265},
                {0x10, AccessUnits::Coding::Mpeg4},
                {0x02, AccessUnits::Coding::Mpeg2}};

AccessUnits::Coding codingOf(const PsStreamFormat& stream) {
    for (const auto& each : Pictures) {
        if (each.type == stream.type) return each.coding;
    }
    return AccessUnits::Coding::Unknown;
}

// The first byte is the highest: 01 02 gives 258.
std::uint64_t readNumber(Bytes bytes) {
    std::uint64_t value = 0;
    for (const std::uint8_t byte : bytes) value = value << 8 | byte;
    return value;
}

}  // namespace

// Returns at each frame, perhaps with input left; the caller repeats it until false. New input is
// taken only when parse can't go on, 150 KiB as 64, 64 and 22.
bool PSPacketParser::read(Bytes& input, ProgramFrame& frame) {
    dropGiven();
    while (!parse(frame)) {
        if (input.empty()) return false;
        const Bytes portion = input.first(std::min(input.size(), Portion));
        if (!input_.append(portion)) {
            dropAll();
            // input hasn't moved, so the same portion is tried again with an empty buffer.
            continue;
        }
        input = input.subspan(portion.size());
    }
    return true;
}

// Gives one stream's last frame a call, so it too is repeated until false.
bool PSPacketParser::finish(ProgramFrame& frame) {
    dropGiven();
    if (parse(frame)) return true;
    const Bytes cut = input_.bytes().subspan(at_);
    for (Stream& stream : streams_) {
        // If the unfinished packet at the end belongs to this stream, its frame lacks bytes and
        // isn't given.
        const bool whole = cut.size() < 4 || cut[3] != stream.frame.stream.packetId();
        if (!stream.collecting || !whole) continue;
        stream.collecting = false;
        if (stream.units.areKnown()) stream.frame.key = stream.units.isKey();
        return give(stream, stream.bytes.size(), frame);
    }
    return false;
}

/// Goes on in what has come, up to the end of a frame.
bool PSPacketParser::parse(ProgramFrame& frame) {
    // Asks for a picture before each packet, because one payload can complete several.
    while (!givePicture(frame)) {
        const Bytes left = input_.bytes().subspan(at_);
        if (left.size() < 4) return false;
        const unsigned code = PesHeader::isStart(left) ? left[3] : 0;
        if (code < EndCode) {
            if (!findStart()) return false;
            continue;
        }
        const std::size_t length = lengthOf(left, code);
        // The packet isn't whole yet; at_ stays, and it is read again when more has come.
        if (length == 0 || length > left.size()) return false;
        if (!isMedia(code)) {
            // These packets mark the next frame as a key frame: begin takes the flag over, and the
            // next readable media packet clears it.
            described_ = described_ || code == SystemHeader || code == StreamMap;
            if (code == StreamMap) map_.read(left.first(length));
            at_ += length;
        } else if (takeMedia(left.first(length), frame)) {
            return true;
        }
    }
    return true;
}

/// No packet begins where one should: what was begun is lost, and the next packet is looked for.
bool PSPacketParser::findStart() {
    for (Stream& stream : streams_) stream.collecting = false;
    const Bytes all = input_.bytes();
    std::size_t place = at_;
    for (; place + 4 <= all.size(); ++place) {
        const Bytes code = all.subspan(place, 4);
        if (PesHeader::isStart(code) && (code[3] == PackHeader || (code[3] & 0xE0) == 0xC0)) break;
    }
    // Without a find three bytes stay, as a start code may be split between two inputs. Four or
    // more are left exactly when one was found.
    input_.consume(place);
    position_ += place;
    at_ = media_ = 0;
    return input_.size() >= 4;
}

PSPacketParser::Stream* PSPacketParser::find(std::uint16_t id) {
    for (Stream& stream : streams_) {
        if (stream.id == id) return &stream;
    }
    // Packets of further streams are passed over.
    if (streams_.size() == MostStreams) return nullptr;
    streams_.emplace_back().id = id;
    return &streams_.back();
}

/// The stream that the packet belongs to; null for one that can't be read.
PSPacketParser::Stream* PSPacketParser::readHeader(Bytes packet, PesHeader& header, Bytes& payload) {
    // The top bits 10 in byte 6 tell an MPEG-2 head from an MPEG-1 one.
    const bool mpeg2 = packet.size() > 6 && (packet[6] & 0xC0) == 0x80;
    if (!(mpeg2 ? PesHeader::parse(packet, header) : PesHeader::parseMpeg1(packet, header))) return nullptr;
    payload = packet.subspan(header.length);
    PsStreamFormat stream;
    stream.streamId = packet[3];
    if (packet[3] == PsStreamFormat::PrivateStream) {
        if (payload.empty()) return nullptr;
        // Private streams share one packet id and differ in their first payload byte: 0x80 there
        // makes 0xBD80.
        stream.streamId = static_cast<std::uint16_t>(PsStreamFormat::PrivateStream << 8 | payload[0]);
        const bool known = PsStreamFormat::find(stream.streamId, PsStreamFormat::NoType).category != 0;
        if (!known || payload.size() < stream.privateHeadLength()) return nullptr;
        payload = payload.subspan(stream.privateHeadLength());
    }
    return find(stream.streamId);
}

/// True when the packet ends a frame. If it also begins the next one it comes again.
bool PSPacketParser::takeMedia(Bytes packet, ProgramFrame& frame) {
    PesHeader header;
    Bytes payload;
    Stream* const stream = readHeader(packet, header, payload);
    if (stream == nullptr) {
        at_ += packet.size();
        return false;
    }
    // Where pictures can't be told apart by their bytes, a packet with a time is the sign that a
    // new frame begins.
    if (!stream->collecting || (header.presentation && !stream->units.areKnown())) {
        for (Stream& each : streams_) {
            // A frame with private data whose last packet was full shows no end of its own, so the
            // start of a frame in any stream ends it. at_ hasn't moved, so this packet is read
            // again after each frame given, until none is left to end.
            if (!each.collecting || each.units.areKnown() || !(each.own || &each == stream)) continue;
            each.collecting = false;
            return give(each, each.bytes.size(), frame);
        }
        begin(*stream, header, payload);
    } else if (header.presentation) {
        // The time belongs to a picture that begins in this payload, not to the one under way, so
        // it waits with the place where the payload starts.
        stream->nextTime = ticksToMicroseconds(static_cast<std::int64_t>(*header.presentation));
        stream->nextFrom = stream->bytes.size();
    }
    described_ = false;
    at_ += packet.size();
    // Heads read after this point stay in input_ and count as part of the next frame's packets.
    media_ = at_;
    if (!stream->bytes.append(payload)) stream->collecting = false;
    // A packet shorter than the longest ends such a frame at once; a full one may have a
    // successor.
    if (!stream->collecting || !stream->own || payload.size() == PsMultiplexer::LongestPayload) return false;
    stream->collecting = false;
    return give(*stream, stream->bytes.size(), frame);
}

void PSPacketParser::begin(Stream& stream, const PesHeader& header, Bytes payload) {
    stream.frame = ProgramFrame();
    stream.frame.stream = map_.find(stream.id);
    stream.frame.key = described_;
    // The first byte behind the packets given last, so the heads before the frame are included.
    stream.frame.begin = position_;
    stream.bytes.clear();
    stream.units.restart();
    stream.collecting = true;
    stream.own = header.privateData.size() == 16;
    if (!header.isVideo() || stream.own) {
        // Sound, and frames that end by packet length, aren't searched for pictures.
        stream.units = AccessUnits();
    } else if (!stream.units.areKnown()) {
        stream.units = AccessUnits(AccessUnits::recognise(payload, codingOf(stream.frame.stream)));
    }
    for (const auto& each : Pictures) {
        // When the map names no coding, the one recognised in the bytes describes the stream.
        const bool recognised = stream.units.getCoding() == each.coding && stream.frame.stream.codec.empty();
        if (recognised) stream.frame.stream = PsStreamFormat::find(stream.id, each.type);
    }
    // The private data hold the time in eight bytes, the bit rate in four and the frame rate in
    // one; the time is taken as it stands, without conversion from ticks.
    if (stream.own) {
        stream.frame.time = static_cast<std::int64_t>(readNumber(header.privateData.first(8)));
        stream.frame.bitRate = static_cast<std::uint32_t>(readNumber(header.privateData.subspan(8, 4)));
        stream.frame.frameRate = header.privateData[12];
    } else {
        stream.frame.time = ticksToMicroseconds(static_cast<std::int64_t>(header.presentation.value_or(0)));
    }
}

/// Gives a picture behind which the next one begins.
bool PSPacketParser::givePicture(ProgramFrame& frame) {
    for (Stream& stream : streams_) {
        if (!stream.collecting || !stream.units.areKnown()) continue;
        const std::optional<std::size_t> next = stream.units.findNext(stream.bytes.bytes());
        if (!next) continue;
        stream.frame.key = stream.units.isKey();
        // Must come before the changes below, since it copies stream.frame, which then turns into
        // the next picture's.
        give(stream, *next, frame);
        // If the timed payload began at 4800 and the picture at 5000, the time is its own. Had the
        // payload begun at 6000, the time would wait for a later picture, and this one gets 0.
        const bool timed = stream.nextTime != 0 && stream.nextFrom <= *next;
        stream.frame.time = timed ? std::exchange(stream.nextTime, 0) : 0;
        // Where input_ will begin once dropGiven has run.
        stream.frame.begin = position_ + media_;
        // dropGiven takes *next bytes off the front, so the place moves along: 6000 becomes 1000
        // for 5000 bytes.
        stream.nextFrom -= std::min(stream.nextFrom, *next);
        return true;
    }
    return false;
}

// Lends views and copies no payload; what to drop is noted for dropGiven.
bool PSPacketParser::give(Stream& stream, std::size_t length, ProgramFrame& frame) {
    frame = stream.frame;
    frame.bytes = stream.bytes.bytes().first(length);
    frame.packets = input_.bytes().first(media_);
    given_ = &stream;
    givenBytes_ = length;
    return true;
}

void PSPacketParser::dropGiven() {
    if (given_ == nullptr) return;
    given_->bytes.consume(givenBytes_);
    // The bytes now start elsewhere, so the search for pictures starts over.
    given_->units.restart();
    given_ = nullptr;
    input_.consume(media_);
    position_ += media_;
    // position_ + at_ stays the same: with at_ 5100 and media_ 5000, at_ becomes 100 and position_
    // grows by 5000.
    at_ -= media_;
    media_ = 0;
}

/// More came than any frame holds.
void PSPacketParser::dropAll() {
    // Lost bytes still count, so the places of later frames stay right.
    position_ += input_.size();
    input_.clear();
    at_ = media_ = 0;
    for (Stream& stream : streams_) stream.collecting = false;
}

}  // namespace vexcore
