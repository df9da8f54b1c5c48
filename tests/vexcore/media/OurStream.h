/*
 * Builds numbered test frames and packs each into its piece of a transport stream. One packager
 * and one counter serve all calls, so the pieces have to be joined in the order in which they were
 * packed.
 */
#pragma once

#include <cstdint>
#include <string>

#include "vexcore/AVData.h"
#include "vexcore/media/ESToTSPackager.h"
#include "vexcore/media/FrameInfoHead.h"

namespace vexcore {

/// Packs a transport stream as a recording holds it.
class OurStream {
public:
    static constexpr std::int64_t Start = 1'700'000'000'000'000;

    explicit OurStream(std::int64_t start = Start) : start_(start) {
        packager_.setVideoType(EncoderType::H264);
        packager_.setAudioType(EncoderType::G711A);
    }

    /// The next frame; its bytes begin with its number.
    std::string pack(bool key, int length, int esStreamType = AVData::Video) {
        std::string bytes(static_cast<std::size_t>(length), static_cast<char>('a' + number_ % 26));
        AVData frame;
        frame.setESStreamType(esStreamType);
        frame.setFrameType(key ? AVData::IFrame : AVData::PFrame);
        frame.setSequenceId(static_cast<std::uint32_t>(100 + number_));
        // The counter steps here, after the letter and the sequence id were taken from it. Sound
        // takes a slot too: the sixth frame, whatever its kind, gets id 105 and start_ + 200,000
        // microseconds.
        frame.setTimeStamp(start_ + number_++ * 40'000);
        frame.setImageWidth(1920);
        frame.setImageHeight(1080);
        frame.setFrameRate(25);
        frame.setBitRate(4000);
        frame.setData(bytes.data(), length);
        char head[FrameInfoHead::Length];
        // The head goes on before the length is asked for, so that both calls to the packager see
        // the same frame.
        attachFrameInfoHead(frame, head);
        std::string packed(static_cast<std::size_t>(packager_.getPackedLength(&frame)), '\0');
        packager_.packageAVData(&frame, reinterpret_cast<unsigned char*>(packed.data()),
                                static_cast<int>(packed.size()));
        return packed;
    }

private:
    const std::int64_t start_;
    ESToTSPackager packager_;
    int number_ = 0;
};

}  // namespace vexcore
