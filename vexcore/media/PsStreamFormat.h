#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "vexcore/EncoderType.h"

namespace vexcore {

/// What a program stream tells about one of the streams in it.
struct PsStreamFormat {
    enum Category { Unknown = 0, Video = 1, Audio = 2, Caption = 3 };
    static constexpr std::uint8_t PrivateStream = 0xBD;
    static constexpr int NoType = -1;

    std::string_view codec = {};  ///< four characters, as the table in PsStreamFormat.cpp has them
    std::uint16_t streamId = 0;   ///< of its packets; 0xBD00 and a number for a part of the private stream
    std::string language = {};    ///< three letters as in ISO 639, or none
    int bitRate = 0;
    // These follow from the codec.
    Category category = Unknown;
    int type = NoType;  ///< as the map of the streams announces it
    int encoderType =
        EncoderType::NoEncoder;  ///< of a frame, a value of EncoderType; NoEncoder for codecs that only others send

    bool isVideo() const { return packetId() >= 0xE0; }
    bool isPrivate() const { return streamId >> 8 == PrivateStream; }
    /// What its packets begin with.
    std::uint8_t packetId() const { return isPrivate() ? PrivateStream : static_cast<std::uint8_t>(streamId); }
    /// What comes before the payload in packets of the private stream: the number of the part, with three more bytes
    /// for some.
    std::size_t privateHeadLength() const;

    /// Fills in what follows from the codec, and the lowest free id where none is given. False when there is none.
    bool complete(const std::function<bool(std::uint16_t)>& isFree);

    /// The codec of frames with that encoder type; empty for what program streams have no place for.
    static std::string_view findCodec(int encoderType);
    /// The stream that has this id and that type in the map. Unknown when nobody here knows it.
    static PsStreamFormat find(std::uint16_t streamId, int type);
};

}  // namespace vexcore
