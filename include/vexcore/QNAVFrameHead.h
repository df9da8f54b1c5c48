#pragma once

#include <cstdint>

#include "platform/Export.h"

namespace vexcore {

/// A head of 40 bytes that an application may put in front of each frame in a stream of its own.
class VEXCORE_API QNAVFrameHead {
public:
    static int getFrameHeadLength() { return Length; }
    /// The ten characters with which it begins; no zero ends them.
    static const char* getStartCode();

    /// Writes the head. False, and nothing is written, when length is less than 40; it becomes 40.
    bool getFrameHead(char* buffer, int& length) const;
    bool toByteFrameHead(char* buffer, int capacity, int& length) const;
    /// False, and nothing changes, for bytes that don't begin with a head.
    bool parseFrameHead(const char* buffer, int length);

    std::uint32_t getSequenceId() const { return sequenceId_; }
    void setSequenceId(std::uint32_t value) { sequenceId_ = value; }
    std::int64_t getTimeStamp() const { return timeStamp_; }
    void setTimeStamp(std::int64_t value) { timeStamp_ = value; }
    std::int32_t getFrameLength() const { return frameLength_; }
    void setFrameLength(std::int32_t value) { frameLength_ = value; }
    std::uint16_t getBitRate() const { return bitRate_; }
    void setBitRate(std::uint16_t value) { bitRate_ = value; }
    std::uint8_t getFrameType() const { return frameType_; }
    void setFrameType(std::uint8_t value) { frameType_ = value; }
    std::uint8_t getImageFormatId() const { return imageFormatId_; }
    void setImageFormatId(std::uint8_t value) { imageFormatId_ = value; }
    std::uint8_t getVideoSystem() const { return videoSystem_; }
    void setVideoSystem(std::uint8_t value) { videoSystem_ = value; }
    std::uint8_t getStreamFormat() const { return streamFormat_; }
    void setStreamFormat(std::uint8_t value) { streamFormat_ = value; }
    std::uint8_t getESStreamType() const { return esStreamType_; }
    void setESStreamType(std::uint8_t value) { esStreamType_ = value; }
    std::uint8_t getEncodeType() const { return encodeType_; }
    void setEncodeType(std::uint8_t value) { encodeType_ = value; }
    std::uint8_t getFrameRate() const { return frameRate_; }
    void setFrameRate(std::uint8_t value) { frameRate_ = value; }
    std::uint8_t getTimezone() const { return timezone_; }
    void setTimezone(std::uint8_t value) { timezone_ = value; }
    std::uint16_t getDaylightSavingTime() const { return daylightSavingTime_; }
    void setDaylightSavingTime(std::uint16_t value) { daylightSavingTime_ = value; }
    std::uint16_t getCheckNum() const { return checkNum_; }
    void setCheckNum(std::uint16_t value) { checkNum_ = value; }

private:
    static constexpr int Length = 40;

    std::uint32_t sequenceId_ = 0;
    std::int64_t timeStamp_ = 0;
    std::int32_t frameLength_ = 0;
    std::uint16_t bitRate_ = 0;
    std::uint8_t frameType_ = 0;
    std::uint8_t imageFormatId_ = 0;
    std::uint8_t videoSystem_ = 0;
    std::uint8_t streamFormat_ = 0;
    std::uint8_t esStreamType_ = 0;
    std::uint8_t encodeType_ = 0;
    std::uint8_t frameRate_ = 0;
    std::uint8_t timezone_ = 0;
    std::uint16_t daylightSavingTime_ = 0;
    std::uint16_t checkNum_ = 0;
};

}  // namespace vexcore
