#pragma once

#include <cstdint>
#include <cstring>

namespace vexcore {

/// What is known about a media frame besides its bytes; every frame record has it.
class AVDescription {
public:
    static constexpr int ElementaryStream = 1, TransportStream = 2, ProgramStream = 4;  ///< stream formats
    static constexpr int Video = 1, Audio = 2;                                          ///< kinds of elementary streams
    static constexpr int IFrame = 1, PFrame = 2;                                        ///< frame types

    /// As the application gave it; without one, the first ten characters of what the device tells.
    const char* getDeviceId() const { return deviceId_; }
    /// False for none or one of more than 32 characters; the old one then stays.
    bool setDeviceId(const char* id) {
        if (id == nullptr || ::strnlen(id, sizeof deviceId_) == sizeof deviceId_) return false;
        std::memcpy(deviceId_, id, std::strlen(id) + 1);
        return true;
    }

    int getStreamFormat() const { return streamFormat_; }
    void setStreamFormat(int format) { streamFormat_ = format; }
    int getESStreamType() const { return esStreamType_; }
    void setESStreamType(int type) { esStreamType_ = type; }
    /// A value of EncoderType::ES_STREAM_TYPE.
    int getEncoderType() const { return encoderType_; }
    void setEncoderType(int type) { encoderType_ = type; }
    int getCameraNo() const { return cameraNo_; }
    void setCameraNo(int number) { cameraNo_ = number; }
    std::uint32_t getSequenceId() const { return sequenceId_; }
    void setSequenceId(std::uint32_t id) { sequenceId_ = id; }
    int getFrameType() const { return frameType_; }
    void setFrameType(int type) { frameType_ = type; }
    /// In microseconds; in 90 kHz ticks beside the packers and unpackers of transport streams.
    std::int64_t getTimeStamp() const { return timeStamp_; }
    void setTimeStamp(std::int64_t time) { timeStamp_ = time; }
    int getFrameRate() const { return frameRate_; }
    void setFrameRate(int rate) { frameRate_ = rate; }
    int getBitRate() const { return bitRate_; }
    void setBitRate(int rate) { bitRate_ = rate; }
    int getImageFormatId() const { return imageFormatId_; }
    void setImageFormatId(int id) { imageFormatId_ = id; }
    int getImageWidth() const { return imageWidth_; }
    void setImageWidth(int width) { imageWidth_ = width; }
    int getImageHeight() const { return imageHeight_; }
    void setImageHeight(int height) { imageHeight_ = height; }
    int getVideoSystem() const { return videoSystem_; }
    void setVideoSystem(int system) { videoSystem_ = system; }
    int getStreamId() const { return streamId_; }
    void setStreamId(int id) { streamId_ = id; }
    int getTimeZone() const { return timeZone_; }
    void setTimeZone(int zone) { timeZone_ = zone; }
    int getDaylightSavingTime() const { return daylightSavingTime_; }
    void setDaylightSavingTime(int time) { daylightSavingTime_ = time; }

    bool isVideo() const { return esStreamType_ == Video; }
    bool isKeyFrame() const { return isVideo() && frameType_ == IFrame; }

    const AVDescription& getDescription() const { return *this; }
    /// Takes over everything but the bytes.
    void setDescription(const AVDescription& other) { *this = other; }

protected:
    explicit AVDescription(int encoderType) : encoderType_(encoderType) {}
    AVDescription(const AVDescription&) = default;
    AVDescription& operator=(const AVDescription&) = default;
    ~AVDescription() = default;

private:
    char deviceId_[33] = "";
    int streamFormat_ = 0;
    int esStreamType_ = 0;
    int encoderType_;
    int cameraNo_ = 0;
    std::uint32_t sequenceId_ = 0;
    int frameType_ = 0;
    std::int64_t timeStamp_ = 0;
    int frameRate_ = 0;
    int bitRate_ = 0;
    int imageFormatId_ = 1;
    int imageWidth_ = 0;
    int imageHeight_ = 0;
    int videoSystem_ = 1;
    int streamId_ = 0;
    int timeZone_ = 0;
    int daylightSavingTime_ = 0;
};

/// What goes along inside the library besides: marks and bytes for the stream that a frame is packed into.
class AVStreamDescription : public AVDescription {
public:
    /// The frame doesn't continue the one before it.
    bool getDiscontinuityIndicator() const { return discontinuity_; }
    void setDiscontinuityIndicator(bool discontinuity) { discontinuity_ = discontinuity; }

    /// Bytes that travel beside the frame's own; always borrowed.
    char* getPrivateData() const { return privateData_; }
    unsigned char getPrivateDataLen() const { return privateDataLength_; }
    void setPrivateData(const char* bytes, unsigned char length) {
        privateData_ = const_cast<char*>(bytes);
        privateDataLength_ = bytes == nullptr ? 0 : length;
    }

protected:
    using AVDescription::AVDescription;
    AVStreamDescription(const AVStreamDescription&) = default;
    AVStreamDescription& operator=(const AVStreamDescription&) = default;
    ~AVStreamDescription() = default;

private:
    bool discontinuity_ = false;
    unsigned char privateDataLength_ = 0;
    char* privateData_ = nullptr;
};

}  // namespace vexcore
