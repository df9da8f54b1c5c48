#include "vexcore/live/ChunkUnpacker.h"

#include "vexcore/Results.h"
#include "vexcore/media/PesHeader.h"

namespace vexcore {

void ChunkUnpacker::take(const AVData& chunk) {
    chunk_ = chunk;
    rest_ = bytesOf(chunk.getData(), static_cast<std::size_t>(chunk.getDataLength()));
}

void ChunkUnpacker::clear(bool isNewStream) {
    rest_ = {};
    if (!isNewStream) return;
    unpackager_ = nullptr;
    begun_.setStreamFormat(0);
    head_.reset();
}

/// Only key pictures have one, which describes those up to the next, too.
void ChunkUnpacker::takeHead(const AVData& found, AVData& frame) {
    FrameInfoHead head;
    if (readFrameInfoHead(bytesOf(found.getPrivateData(), found.getPrivateDataLen()), head)) {
        head_ = head;
    } else if (head_) {
        ++head_->sequenceId;
    }
    if (head_) head_->describe(frame);
}

int ChunkUnpacker::next(AVData& frame) {
    if (!unpackager_) unpackager_ = std::make_unique<MPEG_TS::MPEG_TS_Unpackager>();
    int consumed = 0;
    AVData found;
    const bool isFrame = unpackager_->parsePackets(rest_.data(), static_cast<int>(rest_.size()), consumed, found) != 0;
    rest_ = isFrame ? rest_.subspan(static_cast<std::size_t>(consumed)) : Bytes();
    if (isFrame) {
        frame = found;
        frame.setDescription(begun_);
        frame.setStreamFormat(found.getStreamFormat());
        frame.setESStreamType(found.getESStreamType());
        frame.setEncoderType(found.getEncoderType());
        frame.setFrameType(found.getFrameType());
        frame.setTimeStamp(ticksToMicroseconds(found.getTimeStamp()));
        if (frame.isVideo()) takeHead(found, frame);
    }
    if (isFrame || begun_.getStreamFormat() == 0) begun_.setDescription(chunk_);
    return isFrame ? 0 : Result::NothingReceived;
}

}  // namespace vexcore
