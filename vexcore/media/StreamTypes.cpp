#include "vexcore/media/StreamTypes.h"

#include <algorithm>
#include <iterator>

#include "vexcore/EncoderType.h"

namespace vexcore {

namespace {

constexpr StreamType Types[] = {
    {EncoderType::MPEG4, 0xE0, 0x10}, {EncoderType::MJPEG, 0xE0, 0xE0}, {EncoderType::H264, 0xE0, 0x1B},
    {EncoderType::SVC, 0xE0, 0xE1},   {EncoderType::G7231, 0xC0, 0xF0}, {EncoderType::G711A, 0xC0, 0xF1},
    {EncoderType::G711U, 0xC0, 0xF2}, {EncoderType::G722, 0xC0, 0xF3},  {EncoderType::G726, 0xC0, 0xF4},
    {EncoderType::G729, 0xC0, 0xF5},  {EncoderType::AMR, 0xC0, 0xF6},   {EncoderType::RAW_PCM, 0xC0, 0xF7},
};

}  // namespace

const StreamType* findStreamType(int encoderType) {
    const auto* found = std::find_if(std::begin(Types), std::end(Types),
                                     [&](const StreamType& row) { return row.encoderType == encoderType; });
    return found == std::end(Types) ? nullptr : found;
}

int findEncoderType(std::uint8_t type) {
    const auto* found =
        std::find_if(std::begin(Types), std::end(Types), [&](const StreamType& row) { return row.type == type; });
    return found == std::end(Types) ? EncoderType::NoEncoder : found->encoderType;
}

const char* streamName(int encoderType) {
    switch (encoderType) {
        case 0:
            return "Mpeg4";
        case 1:
        case 4:
        case 5:
            return "H.264";
        case 2:
            return "MJpeg";
        case 3:
            return "Svc";
        case 7:
        case 8:
        case 9:
            return "H.265";
        case 101:
            return "G7231";
        case 102:
            return "G711A";
        case 103:
            return "G711U";
        case 104:
            return "G722";
        case 105:
            return "G726";
        case 106:
            return "G729";
        case 107:
            return "AMR";
        case 108:
            return "RAW_PCM";
        case 109:
            return "NONE";
        default:
            return "UNKNOWN";
    }
}

}  // namespace vexcore
