#include "vexcore/media/ProgramFrame.h"

#include "vexcore/AVData.h"

namespace vexcore {

void ProgramFrame::describe(AVData& out) const {
    const bool video = stream.isVideo();
    const int unannounced = video ? EncoderType::H264 : EncoderType::G711A;  // what most devices send
    out.setStreamFormat(AVData::ElementaryStream);
    out.setESStreamType(video ? AVData::Video : stream.category == PsStreamFormat::Caption ? 0 : AVData::Audio);
    out.setEncoderType(stream.codec.empty() ? unannounced : stream.encoderType);
    out.setFrameType(!video ? 0 : key ? AVData::IFrame : AVData::PFrame);
    out.setTimeStamp(time);
    out.setBitRate(static_cast<int>(bitRate));
    out.setFrameRate(frameRate);
    out.setData(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size()));
}

}  // namespace vexcore
