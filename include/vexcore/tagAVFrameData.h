#pragma once

#include <cstdint>

namespace vexcore::VEXC_STRUCT {

/// A media frame as the unpackagers hand it out.
struct tagAVFrameData {
    std::int32_t StreamFormat = 0;
    std::int32_t ESStreamType = 0;
    std::int32_t EncoderType = 0;
    std::int32_t CameraNo = 0;
    std::int32_t SequenceId = 0;
    std::int32_t FrameType = 0;
    std::int64_t TimeStamp = 0;  // microseconds
    char* Data = nullptr;
    std::int32_t DataLength = 0;
    std::int32_t FrameRate = 0;
    std::int32_t BitRate = 0;
    std::int32_t ImageFormatId = 0;
    std::int32_t ImageWidth = 0;
    std::int32_t ImageHeight = 0;
    std::int32_t VideoSystem = 0;
    std::uint32_t FrameBufLen = 0;  ///< the room at Data, which the caller sets; 0 trusts that it holds every frame
    std::int32_t StreamId = 0;
    std::int32_t TimeZone = 0;
    std::int32_t DaylightSavingTime = 0;
};

/// Gets a frame, which is valid during the call, between the two values that were given with it. The result isn't used.
using UnpackageCallBack = long (*)(long value, tagAVFrameData* frame, void* user);

}  // namespace vexcore::VEXC_STRUCT
