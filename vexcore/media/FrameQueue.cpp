/*
 * Keeps frames between whoever inserts them and the application that takes them in the same order,
 * under one mutex. insert makes its own copy of the bytes; next copies them into the caller's
 * memory and then removes the frame.
 */
#include "vexcore/media/FrameQueue.h"

#include <algorithm>
#include <utility>

#include "vexcore/Results.h"

namespace vexcore {

void FrameQueue::insert(const VEXC_STRUCT::tagAVFrameData& frame) {
    Entry entry{frame, {}};
    if (frame.Data != nullptr && frame.DataLength > 0) {
        entry.bytes.assign(frame.Data, static_cast<std::size_t>(frame.DataLength));
    }
    // Locked after the bytes are copied, so a big frame doesn't hold up the other side.
    const std::lock_guard guard(mutex_);
    frames_.push_back(std::move(entry));
}

int FrameQueue::next(VEXC_STRUCT::tagAVFrameData* frame) {
    const std::lock_guard guard(mutex_);
    if (frames_.empty()) return Result::QueueEmpty;
    if (frame == nullptr || frame->Data == nullptr) return Result::NullPointer;
    const Entry& oldest = frames_.front();
    const std::uint32_t room = frame->FrameBufLen;
    // A FrameBufLen of 0 means that the room isn't known; Data must then hold the whole frame.
    if (room != 0 && room < oldest.bytes.size()) return Result::NoRoom;
    // The record is overwritten whole, so the caller's own pointer is saved here and put back with
    // its room.
    char* const data = std::exchange(*frame, oldest.frame).Data;
    frame->Data = data;
    frame->FrameBufLen = room;
    std::copy(oldest.bytes.begin(), oldest.bytes.end(), data);
    frames_.pop_front();
    return 0;
}

void FrameQueue::clear() {
    const std::lock_guard guard(mutex_);
    frames_.clear();
}

std::size_t FrameQueue::size() {
    const std::lock_guard guard(mutex_);
    return frames_.size();
}

}  // namespace vexcore
