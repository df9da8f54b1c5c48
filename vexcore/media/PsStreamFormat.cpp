#include "vexcore/media/PsStreamFormat.h"

#include "vexcore/media/StreamTypes.h"

namespace vexcore {

namespace {

struct Codec {
    std::string_view name;
    PsStreamFormat::Category category;
    std::uint16_t firstId, lastId;
    int type;
    int encoderType = EncoderType::NoEncoder;
};

constexpr int AnyType = PsStreamFormat::NoType;
constexpr Codec Codecs[] = {
    {"h264", PsStreamFormat::Video, 0xE0, 0xEF, 0x1B, EncoderType::H264},
    {"h265", PsStreamFormat::Video, 0xE0, 0xEF, 0x24, EncoderType::H265},
    {"mp4v", PsStreamFormat::Video, 0xE0, 0xEF, 0x10, EncoderType::MPEG4},
    {"mpgv", PsStreamFormat::Video, 0xE0, 0xEF, 0x02},
    {"mp4a", PsStreamFormat::Audio, 0xC0, 0xDF, 0x0F},
    {"mpga", PsStreamFormat::Audio, 0xC0, 0xDF, 0x03},
    {"G711", PsStreamFormat::Audio, 0xC0, 0xDF, 0x90, EncoderType::G711A},
    {"cvd ", PsStreamFormat::Caption, 0xBD00, 0xBD03, AnyType},
    {"spu ", PsStreamFormat::Caption, 0xBD20, 0xBD3F, AnyType},
    {"ogt ", PsStreamFormat::Caption, 0xBD70, 0xBD70, AnyType},
    {"a52 ", PsStreamFormat::Audio, 0xBD80, 0xBD87, AnyType},
    {"dts ", PsStreamFormat::Audio, 0xBD88, 0xBD8F, AnyType},
    {"7231", PsStreamFormat::Audio, 0xBD90, 0xBD98, AnyType, EncoderType::G7231},
    {"lpcm", PsStreamFormat::Audio, 0xBDA0, 0xBDAF, AnyType},
    {"G711", PsStreamFormat::Audio, 0xBDC0, 0xBDCF, AnyType, EncoderType::G711A},
};

}  // namespace

std::size_t PsStreamFormat::privateHeadLength() const {
    if (!isPrivate()) return 0;
    return (streamId & 0xF0) == 0x80 ? 4 : 1;
}

bool PsStreamFormat::complete(const std::function<bool(std::uint16_t)>& isFree) {
    for (const Codec& each : Codecs) {
        if (each.name != codec) continue;
        std::uint16_t id = streamId == 0 ? each.firstId : streamId;
        while (streamId == 0 && id <= each.lastId && !isFree(id)) ++id;
        if (id < each.firstId || id > each.lastId || !isFree(id)) continue;
        streamId = id;
        category = each.category;
        type = each.type;
        encoderType = each.encoderType;
        return true;
    }
    return false;
}

std::string_view PsStreamFormat::findCodec(int encoderType) {
    if (encoderType == EncoderType::NoEncoder) return {};
    for (const Codec& each : Codecs) {
        if (each.encoderType == usualEncoderType(encoderType)) return each.name;
    }
    return {};
}

PsStreamFormat PsStreamFormat::find(std::uint16_t streamId, int type) {
    PsStreamFormat format;
    format.streamId = streamId;
    format.type = type;
    for (const Codec& each : Codecs) {
        if (streamId < each.firstId || streamId > each.lastId || (each.type != AnyType && each.type != type)) continue;
        format.codec = each.name;
        format.category = each.category;
        format.encoderType = each.encoderType;
        break;
    }
    return format;
}

}  // namespace vexcore
