#include "vexcore/media/TSFrameReader.h"

namespace vexcore {

namespace {

constexpr std::size_t ShortestInput = 2 * PacketSize;

Bytes wholePackets(Bytes data) { return data.first(data.size() / PacketSize * PacketSize); }

}  // namespace

void TSFrameReader::reset() {
    IFrameReader::reset();
    input_ = {};
    frameCount_ = inputLength_ = trailingBytes_ = lastGroupLength_ = 0;
    imageHeight_ = imageWidth_ = imageFormatId_ = 0;
}

bool TSFrameReader::take(Bytes& input, AVData& frame, FrameClock::Gaps gaps) {
    while (reader_.read(input, found_)) {
        if (finish(frame, gaps)) return true;
    }
    return false;
}

/// Describes the frame that was found. False for one that nobody gets.
bool TSFrameReader::finish(AVData& frame, FrameClock::Gaps gaps) {
    if (skipBefore_ && ticksToMicroseconds(static_cast<std::int64_t>(found_.time)) < *skipBefore_) return false;
    skipBefore_.reset();
    ++frameCount_;
    found_.describe(frame);
    const bool started = clock_.apply(frame, gaps);
    if (frame.isKeyFrame() && frame.getPrivateDataLen() > 0) {
        if (imageHeight_ == 0 || imageWidth_ == 0) {
            imageHeight_ = frame.getImageHeight();
            imageWidth_ = frame.getImageWidth();
        }
        imageFormatId_ = frame.getImageFormatId();
    }
    return started;
}

int TSFrameReader::parseMore() {
    AVData frame;
    if (!take(input_, frame, FrameClock::Gaps::Closed)) return -1;
    return append(frame) ? 0 : -1;
}

int TSFrameReader::inputData(Bytes data, bool whole) {
    if (whole) return parseAll(data);
    if (isAllSeen()) reset();
    input_ = wholePackets(data);
    trailingBytes_ = static_cast<int>(data.size() - input_.size());
    int result = 0;
    do result = parseMore();
    while (result == 0 && !lastIsVideo());
    return result;
}

int TSFrameReader::parseAll(Bytes data) {
    reset();
    reader_.restart();
    inputLength_ = static_cast<int>(data.size());
    if (data.size() < ShortestInput) return -1;
    Bytes left = wholePackets(data);
    trailingBytes_ = static_cast<int>(data.size() - left.size());
    AVData frame;
    while (take(left, frame, FrameClock::Gaps::Kept)) append(frame);
    lastGroupLength_ = static_cast<int>(reader_.unfinished());
    reader_.restart();
    seekToBegin();
    return isEmpty() ? -1 : 0;
}

int TSFrameReader::scanIndex(Bytes data, std::vector<KeyFramePlace>& places) {
    AVData frame;
    for (Bytes left = data; take(left, frame, FrameClock::Gaps::Kept);) {
        FrameInfoHead head;
        if (frame.isKeyFrame() && readFrameInfoHead(found_.privateData, head)) {
            places.push_back({found_.begin, head.getTime(), head.sequenceId});
        }
    }
    return data.size() < ShortestInput ? -1 : 0;
}

}  // namespace vexcore
