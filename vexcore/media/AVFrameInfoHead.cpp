#include "vexcore/media/AVFrameInfoHead.h"

#include "base/text/Buffer.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/AVDescription.h"

namespace vexcore {

namespace {
constexpr std::size_t IdLength = 10, Reserved = 8;
}

AVFrameInfoHead::AVFrameInfoHead(const AVDescription& frame, std::uint32_t length)
    : sequenceId(frame.getSequenceId()),
      timeStamp(frame.getTimeStamp()),
      videoSystem(static_cast<std::uint8_t>(frame.getVideoSystem())),
      streamId(static_cast<std::uint8_t>(frame.getStreamId())),
      imageHeight(static_cast<std::uint16_t>(frame.getImageHeight())),
      imageWidth(static_cast<std::uint16_t>(frame.getImageWidth())),
      streamFormat(static_cast<std::uint8_t>(frame.getStreamFormat())),
      esStreamType(static_cast<std::uint8_t>(frame.getESStreamType())),
      encoderType(static_cast<std::uint8_t>(frame.getEncoderType())),
      bitRate(static_cast<std::uint16_t>(frame.getBitRate())),
      frameRate(static_cast<std::uint8_t>(frame.getFrameRate())),
      frameType(static_cast<std::uint8_t>(frame.getFrameType())),
      timeZone(static_cast<std::uint8_t>(frame.getTimeZone())),
      daylightSavingTime(static_cast<std::uint8_t>(frame.getDaylightSavingTime())),
      dataLength(length),
      deviceId(frame.getDeviceId()) {}

void AVFrameInfoHead::describe(AVDescription& frame) const {
    frame.setSequenceId(sequenceId);
    frame.setTimeStamp(timeStamp);
    frame.setVideoSystem(videoSystem);
    frame.setStreamId(streamId);
    frame.setImageHeight(imageHeight);
    frame.setImageWidth(imageWidth);
    frame.setStreamFormat(streamFormat);
    frame.setESStreamType(esStreamType);
    frame.setEncoderType(encoderType);
    frame.setBitRate(bitRate);
    frame.setFrameRate(frameRate);
    frame.setFrameType(frameType);
    frame.setTimeZone(timeZone);
    frame.setDaylightSavingTime(daylightSavingTime);
    frame.setDeviceId(deviceId.c_str());
}

bool AVFrameInfoHead::write(quenor::Buffer& out) const {
    quenor::ByteWriter head;
    head.write(sequenceId).write(timeStamp).write(videoSystem).write(streamId).write(imageHeight).write(imageWidth);
    head.write(streamFormat).write(esStreamType).write(encoderType).write(bitRate).write(frameRate).write(frameType);
    head.write(timeZone).write(daylightSavingTime).write(dataLength).write<std::uint8_t>(0);
    head.writeText(deviceId, IdLength).writeBytes(std::string(Reserved, '\0'));
    return out.append(head.bytes().data(), static_cast<int>(Length));
}

bool AVFrameInfoHead::read(Bytes bytes) {
    if (bytes.size() < Length) return false;
    quenor::ByteReader in({reinterpret_cast<const char*>(bytes.data()), Length});
    std::uint8_t reserved = 0;
    return in.read(sequenceId) && in.read(timeStamp) && in.read(videoSystem) && in.read(streamId) &&
           in.read(imageHeight) && in.read(imageWidth) && in.read(streamFormat) && in.read(esStreamType) &&
           in.read(encoderType) && in.read(bitRate) && in.read(frameRate) && in.read(frameType) && in.read(timeZone) &&
           in.read(daylightSavingTime) && in.read(dataLength) && in.read(reserved) && in.readText(IdLength, deviceId);
}

}  // namespace vexcore
