#include "vexcore/live/TSFramePacker.h"

#include "vexcore/Results.h"

namespace vexcore {

int TSFramePacker::pack(AVData& frame) {
    if (frame.getStreamFormat() == AVData::TransportStream) return 0;
    if (frame.getStreamFormat() != AVData::ElementaryStream) return Result::WrongEnvironment;
    if (frame.isVideo()) {
        packager_.setVideoType(frame.getEncoderType());
    } else {
        packager_.setAudioType(frame.getEncoderType());
    }
    attachFrameInfoHead(frame, infoHead_);
    hasPictures_ = hasPictures_ || frame.isVideo();
    const int frameType = frame.getFrameType();
    if (!hasPictures_)
        frame.setFrameType(AVData::IFrame);  // the tables go before these, and sound alone needs them too
    const int length = packager_.getPackedLength(&frame);
    if (length == 0) return Result::WrongEnvironment;
    if (packed_.size() < static_cast<std::size_t>(length)) packed_.resize(static_cast<std::size_t>(length));
    packager_.packageAVData(&frame, packed_.data(), length);
    frame.setFrameType(frameType);
    frame.setData(reinterpret_cast<const char*>(packed_.data()), length);
    frame.setStreamFormat(AVData::TransportStream);
    return 0;
}

}  // namespace vexcore
