#include "vexcore/recording/StreamWatch.h"

#include <utility>

#include "base/time/DateTime.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/archive/StorageParams.h"

namespace vexcore {
namespace {

using quenor::MicrosecondsPerDay;
using quenor::Second;

constexpr std::int64_t LongestWait = 10 * Second;  // a picture that comes later can't build on the group
constexpr std::int64_t NightBreak = 60 * Second;
constexpr std::size_t MostNotes = 100;

std::string textOf(std::int64_t time) { return quenor::secondsToString(static_cast<std::uint32_t>(time / Second)); }
std::string preciseText(std::int64_t time) { return textOf(time) + " " + std::to_string(time % Second); }
std::string sizeText(const AVDescription& picture) {
    return std::to_string(picture.getImageWidth()) + "*" + std::to_string(picture.getImageHeight());
}
std::int64_t reportInterval() { return StorageParams::instance().printInterval * Second; }

}  // namespace

StreamWatch::StreamWatch() : nextReport_(quenor::Clock::steady() + reportInterval()) {}

bool StreamWatch::admits(const AVDescription& frame, std::int64_t groupBegin) {
    const bool hasBegun = last_.isVideo();
    if (!frame.isVideo()) return hasBegun;
    count(frame);
    const bool isKey = frame.isKeyFrame();
    const bool canFollow = gate_.isOpen() && frame.getTimeStamp() - groupBegin <= LongestWait;
    if ((!isKey && !canFollow) || (hasBegun && findBreak(frame) && !isKey)) {
        ++losses_.followers;
        lose(frame);
        return false;
    }
    gate_.lets(frame);
    last_.setDescription(frame);
    return true;
}

/// What was changed with a picture that can't stand alone is found again with the next one that can.
bool StreamWatch::findBreak(const AVDescription& picture) {
    const std::int64_t time = picture.getTimeStamp(), last = last_.getTimeStamp();
    std::vector<std::string> found;
    if (picture.getEncoderType() != last_.getEncoderType()) {
        found.push_back("video encoder change (Last:" + std::to_string(last_.getEncoderType()) +
                        ",Curr:" + std::to_string(picture.getEncoderType()) + ")");
    }
    // Some cameras stamp key pictures a little too early.
    if (time < last && (!picture.isKeyFrame() || last - time >= Second)) {
        found.push_back("time stamp rollback " + preciseText(time) + "<-- " + preciseText(last) +
                        ",frametype=" + std::to_string(picture.getFrameType()) +
                        ",LastFrameType=" + std::to_string(last_.getFrameType()) + ",");
    }
    if (!ignoresJumps_ && time - last >= LongestWait)
        found.push_back("time stamp jump " + textOf(last) + "->" + textOf(time));
    if (time / MicrosecondsPerDay > last / MicrosecondsPerDay && time - last > NightBreak)
        found.push_back("date switch " + textOf(last) + "->" + textOf(time));
    if (picture.getImageWidth() != last_.getImageWidth() || picture.getImageHeight() != last_.getImageHeight())
        found.push_back("Image change time:" + textOf(time) + " " + sizeText(last_) + "->" + sizeText(picture));
    if (found.empty() || !picture.isKeyFrame()) return !found.empty();
    for (const std::string& text : found) note(text);
    isBroken_ = true;
    return true;
}

void StreamWatch::count(const AVDescription& picture) {
    const std::int64_t time = picture.getTimeStamp();
    const std::uint32_t number = picture.getSequenceId();
    const auto step = static_cast<std::int32_t>(number - std::exchange(lastNumber_, number));
    if (lastTime_ >= 0 && step > 1) losses_.source += step - 1;
    if (lastTime_ >= 0 && step == 1 && time / Second - lastTime_ / Second > 3)
        note("time stamp " + textOf(lastTime_) + "->" + textOf(time));
    lastTime_ = time;
    if (quenor::Clock::steady() > nextReport_) report();
}

void StreamWatch::report() {
    nextReport_ = quenor::Clock::steady() + reportInterval();
    const Losses lost = std::exchange(losses_, {});
    if (lost.pictures == 0 && lost.source == 0) return;
    note("DataSourceLostFrame:" + std::to_string(lost.source) + ",FramQueueLost:" + std::to_string(lost.pictures) +
         ",IFrameLost:" + std::to_string(lost.keys) + ",FrameQueueDiscard:" + std::to_string(lost.dropped) +
         ",IFrameDiscard:" + std::to_string(lost.droppedKeys) + ", ValidLostPFrame:" + std::to_string(lost.followers));
}

void StreamWatch::lose(const AVDescription& frame) {
    if (!frame.isVideo()) return;
    gate_.close();
    ++losses_.pictures;
    if (frame.isKeyFrame()) ++losses_.keys;
}

void StreamWatch::countDropped(int pictures, int keys) {
    losses_.pictures += pictures;
    losses_.keys += keys;
    losses_.dropped += pictures;
    losses_.droppedKeys += keys;
}

/// Where the log can't be written for long, the newest notes are left out.
void StreamWatch::note(const std::string& text) {
    if (notes_.size() < MostNotes) notes_.push_back(text);
}

std::vector<std::string> StreamWatch::takeNotes() { return std::exchange(notes_, {}); }

}  // namespace vexcore
