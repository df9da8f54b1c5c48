#include "vexcore/files/PlayedFrames.h"

#include "vexcore/Results.h"
#include "vexcore/files/IRetriever.h"

namespace vexcore {
namespace {

constexpr std::size_t mostKept = 8 << 20;
constexpr std::size_t longestWay = 64 << 20;

}  // namespace

PlayedFrames::PlayedFrames(IRetriever& source) : source_(source) { setMostBytes(mostKept); }

int PlayedFrames::goTo(const FramePlace& place) {
    for (std::size_t passed = 0; passed < longestWay;) {
        AVData* frame = nullptr;
        if (const int result = nextFrame(frame)) return result == Result::EndOfFile ? Result::NoSuchPlace : result;
        if (last() == place) return 0;
        passed += static_cast<std::size_t>(frame->getDataLength());
    }
    return Result::NoSuchPlace;
}

int PlayedFrames::parseMore() {
    AVData frame;
    if (const int result = readMore(frame)) return result;
    if (!append(frame)) return Result::NoRoom;
    FramePlace place{frame.getTimeStamp(), frame.getSequenceId(), 0};
    if (!frame.isKeyFrame() && isStarted()) {
        place = last();
        ++place.behind;
    }
    places_.push_back(place);
    while (places_.size() > static_cast<std::size_t>(count())) places_.pop_front();
    return 0;
}

int PlayedFrames::readMore(AVData& frame) {
    while (!take(piece_, frame)) {
        if (isOver_) return Result::EndOfFile;
        char* data = nullptr;
        const int length = source_.read(&data);
        if (length < 0) return length;
        piece_ = bytesOf(data, static_cast<std::size_t>(length));
        isOver_ = length == 0;
        if (isOver_) return takeLast(frame) ? 0 : Result::EndOfFile;
    }
    return 0;
}

}  // namespace vexcore
