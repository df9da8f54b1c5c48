#pragma once

#include <gtest/gtest.h>

#include <string>

#include "vexcore/AVData.h"
#include "vexcore/media/ESToTSPackager.h"
#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/storage/RecordStorage.h"

namespace vexcore {

/// A camera that sends five pictures a second, the first of each second a key picture, packed as recordings are.
class TestCamera {
public:
    explicit TestCamera(std::int64_t time, int pictureSize = 1000) : time_(time), pictureSize_(pictureSize) {
        packager_.setVideoType(EncoderType::H264);
    }

    struct Second {
        std::string packets;
        RecordStretch stretch;
        Bytes bytes() const { return bytesOf(packets.data(), packets.size()); }
        /// What a storage takes. It borrows the packets.
        RecordBlock block() const {
            RecordBlock block;
            block.packets = bytes();
            block.time = stretch.time * 1'000'000;
            block.seconds = stretch.seconds;
            block.isKey = stretch.isKey;
            return block;
        }
    };

    Second next(bool hasKey = true) {
        Second second;
        for (int i = 0; i < 5; ++i) second.packets += pack(i, hasKey && i == 0);
        second.stretch.time = time_++;
        second.stretch.seconds = 1;
        second.stretch.size = static_cast<std::int64_t>(second.packets.size());
        second.stretch.isKey = hasKey;
        return second;
    }

    std::int64_t time() const { return time_; }
    void setTime(std::int64_t time) { time_ = time; }

private:
    std::string pack(int number, bool isKey) {
        const std::string picture(isKey ? 4 * pictureSize_ : pictureSize_, static_cast<char>('a' + time_ % 26));
        AVData frame;
        frame.setESStreamType(AVData::Video);
        frame.setEncoderType(EncoderType::H264);
        frame.setFrameType(isKey ? AVData::IFrame : AVData::PFrame);
        frame.setSequenceId(++sequence_);
        frame.setTimeStamp(time_ * 1'000'000 + number * 200'000);
        frame.setImageWidth(640);
        frame.setImageHeight(480);
        frame.setData(picture.data(), static_cast<int>(picture.size()));
        char head[FrameInfoHead::Length];
        attachFrameInfoHead(frame, head);
        std::string packed(packager_.getPackedLength(&frame), '\0');
        packager_.packageAVData(&frame, reinterpret_cast<unsigned char*>(packed.data()),
                                static_cast<int>(packed.size()));
        EXPECT_FALSE(packed.empty());
        return packed;
    }

    ESToTSPackager packager_;
    std::int64_t time_;
    const int pictureSize_;
    std::uint32_t sequence_ = 0;
};

}  // namespace vexcore
