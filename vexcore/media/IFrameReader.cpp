/*
 * Holds the parsed frames in a list with a cursor and moves it by steps or by searches for a
 * number or a time. Steps forward call parseMore when the list ends, while steps back and searches
 * stay within the list. append copies each frame and drops the oldest ones once mostBytes_ is
 * exceeded, shifting the positions along. The frames handed out still belong to the list, so a
 * pointer lasts until its frame is dropped or reset is called.
 */
#include "vexcore/media/IFrameReader.h"

#include <algorithm>

namespace vexcore {

namespace {

bool isAny(const AVData&) { return true; }
bool isVideo(const AVData& frame) { return frame.isVideo(); }
bool isIFrame(const AVData& frame) { return frame.isKeyFrame(); }

// -1 stands for no frame, which the searches below test for.
std::int64_t sequenceOf(const AVData* frame) { return frame == nullptr ? -1 : std::int64_t{frame->getSequenceId()}; }
std::int64_t timeOf(const AVData* frame) { return frame == nullptr ? -1 : frame->getTimeStamp(); }

}  // namespace

void IFrameReader::reset() {
    frames_.clear();
    bytes_ = 0;
    cursor_ = -1;
    saved_ = 0;
}

bool IFrameReader::append(const AVData& frame) {
    auto copy = std::make_unique<AVData>();
    copy->setDescription(frame);
    copy->setDiscontinuityIndicator(frame.getDiscontinuityIndicator());
    const int length = frame.getDataLength();
    // A copy that fails leaves the list and the byte count as they were.
    if (length > 0 && !(copy->alloc(static_cast<unsigned>(length)) && copy->copyData(frame.getData(), length)))
        return false;
    frames_.push_back(std::move(copy));
    bytes_ += static_cast<std::size_t>(length);
    // The newest frame stays even if it alone exceeds the limit.
    while (bytes_ > mostBytes_ && count() > 1) {
        bytes_ -= static_cast<std::size_t>(frames_.front()->getDataLength());
        frames_.erase(frames_.begin());
        // Keeps the cursor on its frame: after two drops 5 becomes 3. If that frame itself goes,
        // -1 puts the cursor before the first one.
        cursor_ = std::max(cursor_ - 1, -1);
        saved_ = std::max(saved_ - 1, -1);
    }
    return true;
}

bool IFrameReader::restorePosition() {
    if (cursor_ < 0) return false;
    // Undoes the last step, forward or backward, as both save the cursor before they search.
    cursor_ = saved_;
    return true;
}

int IFrameReader::give(AVData*& frame, int index) {
    cursor_ = index;
    frame = frames_[static_cast<std::size_t>(index)].get();
    return 0;
}

int IFrameReader::forward(AVData*& frame, Kind wanted) {
    saved_ = cursor_;
    for (int index = std::min(cursor_ + 1, count());; ++index) {
        if (index == count()) {
            // The cursor isn't moved to another frame when parsing fails or ends, so a later call
            // tries again from there.
            if (const int result = parseMore()) return result;
            // parseMore must have appended a frame when it returns 0. The new one is looked up
            // from the end, since append may have dropped others: with three frames, one added and
            // one dropped, it lies at 2 and not at 3.
            index = count() - 1;
        }
        if (wanted(*frames_[static_cast<std::size_t>(index)])) return give(frame, index);
    }
}

int IFrameReader::backward(AVData*& frame, Kind wanted, int start) {
    saved_ = cursor_;
    for (int index = std::min(start, count() - 1); index >= 0; --index) {
        if (wanted(*frames_[static_cast<std::size_t>(index)])) return give(frame, index);
    }
    // The cursor stays where it was; previousFrame alone then moves it.
    return -1;
}

int IFrameReader::nextFrame(AVData*& frame) { return forward(frame, isAny); }
int IFrameReader::nextVideoFrame(AVData*& frame) { return forward(frame, isVideo); }
int IFrameReader::nextIFrame(AVData*& frame) { return forward(frame, isIFrame); }

int IFrameReader::previousFrame(AVData*& frame) {
    const int result = backward(frame, isAny, cursor_ - 1);
    // Before the first frame, so that nextFrame gives the first one again.
    if (result != 0) cursor_ = -1;
    return result;
}

int IFrameReader::previousVideoFrame(AVData*& frame) { return backward(frame, isVideo, cursor_ - 1); }

int IFrameReader::previousIFrame(AVData*& frame, bool includeCurrent) {
    return backward(frame, isIFrame, includeCurrent ? cursor_ : cursor_ - 1);
}

const AVData* IFrameReader::first(Kind wanted) const {
    const auto found = std::find_if(frames_.begin(), frames_.end(), [&](const auto& frame) { return wanted(*frame); });
    return found == frames_.end() ? nullptr : found->get();
}

const AVData* IFrameReader::last(Kind wanted) const {
    const auto found =
        std::find_if(frames_.rbegin(), frames_.rend(), [&](const auto& frame) { return wanted(*frame); });
    return found == frames_.rend() ? nullptr : found->get();
}

int IFrameReader::findBySequence(std::int64_t sequence, AVData*& frame, int direction, Kind wanted) {
    const std::int64_t begin = getFirstVideoSequenceId(), end = getLastVideoSequenceId();
    if (begin == -1 || end == -1) return -1;
    const bool wraps = begin > end;  // the numbers began anew inside the list
    // If the list runs from 100 up and then from 0 to 5, 50 lies in the gap and is refused, while
    // 102 and 3 are looked for.
    if (wraps ? sequence > end && sequence < begin : begin < end && (sequence < begin || sequence > end)) return -1;

    const bool forwards = direction == 1;
    for (int i = 0; i < count(); ++i) {
        const int index = forwards ? i : count() - 1 - i;
        const AVData& each = *frames_[static_cast<std::size_t>(index)];
        const std::int64_t number = each.getSequenceId();
        // Compares numbers within the same run. Otherwise a search forwards for 3 would stop at
        // 100, which is larger but older.
        const bool samePart = !wraps || (number >= begin) == (sequence >= begin);
        // Forwards this is the first wanted frame at or after the number, otherwise the last one
        // at or before it.
        if (wanted(each) && samePart && (forwards ? number >= sequence : number <= sequence)) return give(frame, index);
    }
    // The number lies in range, but no wanted frame does on that side, such as a key frame after
    // the last one.
    return -2;
}

int IFrameReader::findIFrameBySequence(std::int64_t sequence, AVData*& frame, int direction) {
    return findBySequence(sequence, frame, direction, isIFrame);
}

int IFrameReader::findVideoFrameBySequence(std::int64_t sequence, AVData*& frame, int direction) {
    const std::int64_t begin = getFirstVideoSequenceId();
    // findBySequence checks no range when the first and last numbers are equal, so a single video
    // frame is matched exactly here.
    if (begin == getLastVideoSequenceId() && sequence != begin) return -1;
    return findBySequence(sequence, frame, direction, isVideo);
}

int IFrameReader::findVideoFrameByTime(std::int64_t time, AVData*& frame, int direction) {
    const std::int64_t begin = getFirstVideoTimeStamp(), end = getLastVideoTimeStamp();
    if (begin == -1 || end == -1 || time < begin || time > end) return -1;
    const bool forwards = direction == 1;
    for (int i = 0; i < count(); ++i) {
        const int index = forwards ? i : count() - 1 - i;
        const AVData& each = *frames_[static_cast<std::size_t>(index)];
        if (!each.isVideo()) continue;
        // With frames at 0, 40,000 and 80,000, a time of 50,000 gives the third one forwards and
        // the second one otherwise.
        if (forwards ? each.getTimeStamp() >= time : each.getTimeStamp() <= time) return give(frame, index);
    }
    return -2;
}

std::int64_t IFrameReader::getFirstSequenceId() const { return sequenceOf(first(isAny)); }
std::int64_t IFrameReader::getLastSequenceId() const { return sequenceOf(last(isAny)); }
std::int64_t IFrameReader::getFirstTimeStamp() const { return timeOf(first(isAny)); }
std::int64_t IFrameReader::getLastTimeStamp() const { return timeOf(last(isAny)); }
std::int64_t IFrameReader::getFirstVideoSequenceId() const { return sequenceOf(first(isVideo)); }
std::int64_t IFrameReader::getLastVideoSequenceId() const { return sequenceOf(last(isVideo)); }
std::int64_t IFrameReader::getFirstVideoTimeStamp() const { return timeOf(first(isVideo)); }
std::int64_t IFrameReader::getLastVideoTimeStamp() const { return timeOf(last(isVideo)); }

std::int64_t IFrameReader::getVideoFrameCount() const {
    // An empty list gives -1, one that holds just sound gives 0.
    if (frames_.empty()) return -1;
    return std::count_if(frames_.begin(), frames_.end(), [](const auto& frame) { return frame->isVideo(); });
}

}  // namespace vexcore
