#pragma once

namespace vexcore::EncoderType {

/// How an elementary stream is coded: the encoder type of a frame.
enum ES_STREAM_TYPE : int {
    MPEG4 = 0,
    H264 = 1,  ///< some cameras say 4 or 5; recordings and streams that are packed here, 1
    MJPEG = 2,
    SVC = 3,
    H265 = 7,  ///< in the same way 8 or 9
    G7231 = 101,
    G711A = 102,
    G711U = 103,
    G722 = 104,
    G726 = 105,
    G729 = 106,
    AMR = 107,
    RAW_PCM = 108,
    NoEncoder = 255,
};

}  // namespace vexcore::EncoderType
