/*
 * Pulls frames from a source and converts them to the form that the caller wants. next fetches one
 * and takes a transport stream apart if another form is wanted; lets holds back frames until the
 * gate opens; then the frame is packed if need be, and give copies or lends it. A stream that
 * already has the wanted container skips both gate and packer. The unpacker, the gate and the
 * packers keep state between calls, so one reader serves one stream at a time.
 */
#include "vexcore/live/StreamReader.h"

#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr int waitMs = 500;

}  // namespace

int StreamReader::next(const std::shared_ptr<FrameSource>& stream, int wantedFormat, const Way& way, AVData& frame) {
    // Another source has nothing to do with the former one: leftovers of its transport stream and
    // the state of the PS packer would spoil the new frames. Holding the pointer also keeps the
    // source alive while its bytes are lent.
    if (stream != lender_) {
        lender_ = stream;
        unpacker_.clear(true);
        psPacker_ = PSPacker();
        if (begin_ == Begin::withKeyFrame) gate_.close();
    }
    const bool unpacks = wantedFormat != AVData::TransportStream;
    // One chunk can yield several frames; those are handed out before the source is read again.
    if (unpacks && !unpacker_.isEmpty()) return unpacker_.next(frame);
    unpacker_.clear(false);
    if (const int result = stream->read(frame, way.noWait, way.allowReceive, waitMs)) return result;
    if (!unpacks || frame.getStreamFormat() != AVData::TransportStream) return 0;
    unpacker_.take(frame);
    return unpacker_.next(frame);
}

bool StreamReader::lets(AVData& frame) {
    // Asked beforehand, because lets may open the gate. The first frame through is marked as a
    // discontinuity, for the frames before it are missing.
    const bool begins = !gate_.isOpen();
    if (!gate_.lets(frame)) return false;
    if (begins) frame.setDiscontinuityIndicator(true);
    return true;
}

int StreamReader::give(const AVData& frame, AVFrameData& out, const Way& way) {
    if (!way.copies) {
        out.setDataEx(frame.getData(), frame.getDataLength());
    } else if (!out.setData(frame.getData(), frame.getDataLength())) {
        // Later frames build on the lost key frame, so the gate holds them back until the next
        // one. Losing any other frame leaves it as it is.
        if (frame.isKeyFrame()) gate_.close();
        return Result::NoRoom;
    }
    out.setDescription(frame);
    return 0;
}

int StreamReader::readFrame(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way) {
    AVData frame;
    if (const int result = next(stream, AVData::ElementaryStream, way, frame)) return result;
    return lets(frame) ? give(frame, out, way) : Result::NothingReceived;
}

int StreamReader::readTS(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way) {
    AVData frame;
    if (const int result = next(stream, AVData::TransportStream, way, frame)) return result;
    if (frame.getStreamFormat() == AVData::TransportStream) {
        frame.setFrameType(0);
        return give(frame, out, way);
    }
    if (!lets(frame)) return Result::NothingReceived;
    const int result = tsPacker_.pack(frame);
    // Sound that doesn't fit into the transport stream is left out quietly when there are
    // pictures, which go on without it. Without pictures, the caller gets the code.
    const bool isLeftOut = result == Result::WrongEnvironment && !frame.isVideo() && tsPacker_.hasPictures();
    return result == 0 ? give(frame, out, way) : isLeftOut ? Result::NothingReceived : result;
}

int StreamReader::readPS(const std::shared_ptr<FrameSource>& stream, AVFrameData& out, const Way& way) {
    AVData frame;
    if (const int result = next(stream, AVData::ProgramStream, way, frame)) return result;
    if (frame.getStreamFormat() == AVData::ProgramStream) return give(frame, out, way);
    if (!lets(frame)) return Result::NothingReceived;
    const int result = packPS(frame);
    return result == 0 ? give(frame, out, way) : result;
}

int StreamReader::packPS(AVData& frame) {
    constexpr std::size_t headers = 256, perPacket = 16;
    const auto length = static_cast<std::size_t>(frame.getDataLength());
    // A frame shorter than LongestPayload gets 256 bytes beyond its own length; one of three times
    // LongestPayload gets 256 + 3 * 16 = 304.
    const std::size_t room = length + headers + length / PSPacker::LongestPayload * perPacket;
    // It never shrinks, so that frames no longer than earlier ones need no new memory.
    if (packed_.size() < room) packed_.resize(room);
    int written = 0;
    const int result = psPacker_.pack(frame, reinterpret_cast<char*>(packed_.data()), static_cast<int>(room), written);
    if (result != 0) return result;
    // The packer took the frame but wrote nothing, which is no error: the caller just reads on.
    if (written == 0) return Result::NothingReceived;
    frame.setData(reinterpret_cast<const char*>(packed_.data()), written);
    frame.setStreamFormat(AVData::ProgramStream);
    return 0;
}

}  // namespace vexcore
