#include "vexcore/files/QNRecordRetriever.h"

#include <algorithm>

#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/files/CacheRecordRetriever.h"
#include "vexcore/files/RemoteRecordReader.h"
#include "vexcore/files/RemoteRecordRetriever.h"

namespace vexcore {
namespace {

using quenor::Second;

enum class Way { asItIs, openedAnew, fromItsBegin };

bool isBroken(int result) {
    return result != 0 && result != Result::EndOfFile && result != Result::NotReady && result != Result::TookTooLong;
}

std::unique_ptr<IRetriever> retrieverOf(const DeviceInfoEx& device, bool readsAhead) {
    if (!readsAhead) return std::make_unique<RemoteRecordRetriever>(device);
    return std::make_unique<CacheRecordRetriever>(std::make_unique<RemoteRecordReader>(device));
}

}  // namespace

QNRecordRetriever::QNRecordRetriever(std::unique_ptr<IRetriever> source) : source_(std::move(source)) {}
QNRecordRetriever::~QNRecordRetriever() { close(); }

int QNRecordRetriever::open(const RecordInfo& record, bool flag) {
    record_ = record;
    flag_ = flag;
    const int result = openSource();
    if (result == 0) frames_ = std::make_unique<PlayedFrames>(*source_);
    return result;
}

void QNRecordRetriever::close() {
    isClosed_ = true;
    source_->close();
}

int QNRecordRetriever::openSource() {
    const int result = isClosed_ ? Result::NotOpen : source_->open(record_, flag_);
    if (isClosed_) source_->close();  // it may have been about to open
    return isClosed_ ? Result::NotOpen : result;
}

int QNRecordRetriever::prepare() {
    if (!frames_) return Result::NotOpen;
    return lost_ ? returnTo(*lost_) : 0;
}

int QNRecordRetriever::forwards(int (IFrameReader::*move)(AVData*&), AVData& frame) {
    if (const int result = prepare()) return result;
    AVData* found = nullptr;
    int result = (frames_.get()->*move)(found);
    if (isBroken(result) && frames_->isStarted() && returnTo(frames_->last()) == 0) {
        result = (frames_.get()->*move)(found);
    }
    if (result == 0) frame = *found;
    return result;
}

int QNRecordRetriever::backwards(const Move& move, AVData& frame) {
    if (const int result = prepare()) return result;
    AVData* found = nullptr;
    while (frames_->isStarted()) {
        if (move(*frames_, found) == 0) {
            frame = *found;
            return 0;
        }
        const FramePlace first = frames_->first();
        if (const int result = returnTo(first)) return result;
        if (frames_->first() == first) break;
    }
    return Result::EndOfFile;
}

int QNRecordRetriever::previousFrame(AVData& frame) {
    return backwards([](IFrameReader& frames, AVData*& found) { return frames.previousFrame(found); }, frame);
}
int QNRecordRetriever::previousVideoIFrame(AVData& frame, bool includeCurrent) {
    return backwards([=](IFrameReader& frames, AVData*& found) { return frames.previousIFrame(found, includeCurrent); },
                     frame);
}

/// Plays up to a frame anew, from a second or more before it if there is so much: what came before it is then there
/// too. After a failure the next call tries again.
int QNRecordRetriever::returnTo(FramePlace place) {
    lost_ = place;
    const auto before = static_cast<unsigned long>(std::max<std::int64_t>(place.keyTime / Second - 1, 1));
    int result = 0;
    for (const Way way : {Way::asItIs, Way::openedAnew, Way::fromItsBegin}) {
        if (way != Way::asItIs && (result = openSource()) != 0) return result;
        if (way != Way::fromItsBegin && (result = source_->locatePreIFrame(before)) != 0) continue;
        frames_ = std::make_unique<PlayedFrames>(*source_);
        if ((result = frames_->goTo(place)) != 0) continue;
        lost_.reset();
        return 0;
    }
    return result;
}

int QNRecordRetriever::locate(int (IRetriever::*way)(unsigned long), std::uint32_t time, AVData& frame) {
    if (!frames_) return Result::NotOpen;
    const int result = (source_.get()->*way)(time);
    if (result == Result::RecordReadEnd || result == Result::RecordNoData) return Result::EndOfFile;
    if (result != 0) return result;
    lost_.reset();
    frames_ = std::make_unique<PlayedFrames>(*source_);
    return nextIFrame(frame);
}

int QNRecordRetriever::locateFrame(std::uint32_t time, AVData& frame) {
    return locate(&IRetriever::locateTime, time, frame);
}
int QNRecordRetriever::locatePreIFrame(std::uint32_t time, AVData& frame) {
    return locate(&IRetriever::locatePreIFrame, time, frame);
}

QNRemoteRecordRetriever::QNRemoteRecordRetriever(const DeviceInfoEx& device, bool readsAhead)
    : QNRecordRetriever(retrieverOf(device, readsAhead)) {}

}  // namespace vexcore
