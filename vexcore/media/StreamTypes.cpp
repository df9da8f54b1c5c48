#include "vexcore/media/StreamTypes.h"

#include <algorithm>
#include <iterator>

#include "vexcore/EncoderType.h"

namespace vexcore {

namespace {

/// Cameras have several numbers for H.264 and H.265. The first row of a type tells what is read back.
constexpr StreamType Types[] = {
    {EncoderType::MPEG4, 0xE0, 0x10, "Mpeg4"},
    {EncoderType::H264, 0xE0, 0x1B, "H.264"},
    {4, 0xE0, 0x1B, "H.264"},
    {5, 0xE0, 0x1B, "H.264"},
    {EncoderType::MJPEG, 0xE0, 0xE0, "MJpeg"},
    {EncoderType::SVC, 0xE0, 0xE1, "Svc"},
    {EncoderType::H265, 0xE0, 0x24, "H.265"},
    {8, 0xE0, 0x24, "H.265"},
    {9, 0xE0, 0x24, "H.265"},
    {EncoderType::G7231, 0xC0, 0xF0, "G7231"},
    {EncoderType::G711A, 0xC0, 0xF1, "G711A"},
    {EncoderType::G711U, 0xC0, 0xF2, "G711U"},
    {EncoderType::G722, 0xC0, 0xF3, "G722"},
    {EncoderType::G726, 0xC0, 0xF4, "G726"},
    {EncoderType::G729, 0xC0, 0xF5, "G729"},
    {EncoderType::AMR, 0xC0, 0xF6, "AMR"},
    {EncoderType::RAW_PCM, 0xC0, 0xF7, "RAW_PCM"},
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

int usualEncoderType(int encoderType) {
    const StreamType* type = findStreamType(encoderType);
    return type == nullptr ? encoderType : findEncoderType(type->type);
}

const char* streamName(int encoderType) {
    constexpr int None = 109;
    const StreamType* type = findStreamType(encoderType);
    return type != nullptr ? type->name : encoderType == None ? "NONE" : "UNKNOWN";
}

}  // namespace vexcore
