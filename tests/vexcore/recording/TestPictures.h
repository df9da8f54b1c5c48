#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVData.h"
#include "vexcore/EncoderType.h"

namespace vexcore {

/// What a camera sends: 25 pictures a second, a key picture each second. Each tells its number, so that recordings show
/// what they hold.
class TestPictures {
public:
    explicit TestPictures(std::int64_t time, int bytesPerSecond = 20'000, int keyInterval = 25)
        : pictureSize_(bytesPerSecond / 30), keyInterval_(keyInterval) {
        frame_.setTimeStamp(time * 1'000'000);
        frame_.setESStreamType(AVData::Video);
        frame_.setEncoderType(EncoderType::H264);
        frame_.setImageWidth(640);
        frame_.setImageHeight(480);
    }

    /// The next picture, whose bytes are valid until the one after it. What a test changes of it stays.
    AVData& next() {
        const bool isKey = number_ % keyInterval_ == 0;
        char mark[24];
        std::snprintf(mark, sizeof mark, "<picture %07d>", number_);
        bytes_.assign(isKey ? 6 * pictureSize_ : pictureSize_, 'x');
        bytes_.replace(0, sizeof mark - 8, mark, sizeof mark - 8);
        frame_.setData(bytes_.data(), static_cast<int>(bytes_.size()));
        frame_.setFrameType(isKey ? AVData::IFrame : AVData::PFrame);
        frame_.setSequenceId(++number_);
        frame_.setTimeStamp(frame_.getTimeStamp() + 40'000);
        return frame_;
    }
    int count() const { return number_; }
    /// The camera sends nothing for so many seconds.
    void wait(std::int64_t seconds) { frame_.setTimeStamp(frame_.getTimeStamp() + seconds * 1'000'000); }

private:
    const int pictureSize_, keyInterval_;
    int number_ = 0;
    std::string bytes_;
    AVData frame_;
};

/// Time as it passes while a camera takes its pictures, however long a test takes over them. They come a little late,
/// so that none lies right at the edge of a second.
class PictureClock {
public:
    void next() { wait(40'400); }
    void wait(std::int64_t duration) {
        now_ += duration;
        shift_.advance(now_ - quenor::Clock::steady());
    }

private:
    quenor::ClockShift shift_;
    std::int64_t now_ = quenor::Clock::steady();
};

/// When pictures may come that midnight mustn't divide: each day has files of its own.
inline std::int64_t noonOfToday() {
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second;
    return now - now % quenor::SecondsPerDay + quenor::SecondsPerDay / 2;
}

/// The numbers of the pictures in packets, in their order.
inline std::vector<int> picturesIn(const std::string& packets) {
    std::vector<int> numbers;
    const std::string mark = "<picture ";
    for (std::size_t at = packets.find(mark); at != std::string::npos; at = packets.find(mark, at + 1))
        numbers.push_back(std::stoi(packets.substr(at + mark.size(), 7)));
    return numbers;
}

/// From the first number to before the second one.
inline std::vector<int> range(int begin, int end) {
    std::vector<int> numbers;
    for (int i = begin; i < end; ++i) numbers.push_back(i);
    return numbers;
}

}  // namespace vexcore
