/*
 * Cuts a received byte stream into packets within one buffer, where begin_ to end_ is what waits.
 * The caller writes into room(), reports it with received() and asks next() or nextPicture().
 * Those leave in wanted_ how long the packet will be, by which room() enlarges the buffer.
 */
#include "vexcore/media/MediaPacketReader.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/media/AVFrameInfoHead.h"

namespace vexcore {

// Holds at least a packet head, since no length is known before that is read.
MediaPacketReader::MediaPacketReader(std::size_t room)
    : bytes_(std::make_unique_for_overwrite<char[]>(std::max(room, AVPacketHead::Length))),
      capacity_(std::max(room, AVPacketHead::Length)) {}

// After NothingReceived there is always some space: fewer bytes wait than a head or wanted_ needs,
// and the buffer is made to hold either. Moving the bytes to the front is what ends the use of
// earlier bodies.
std::span<char> MediaPacketReader::room() {
    const std::size_t waiting = end_ - begin_;
    if (wanted_ > capacity_) {
        auto larger = std::make_unique_for_overwrite<char[]>(wanted_);
        std::memcpy(larger.get(), bytes_.get() + begin_, waiting);
        bytes_ = std::move(larger);
        capacity_ = wanted_;
    } else if (begin_ > 0) {
        // The ranges can overlap, hence memmove.
        std::memmove(bytes_.get(), bytes_.get() + begin_, waiting);
    }
    begin_ = 0;
    end_ = waiting;
    return {bytes_.get() + end_, capacity_ - end_};
}

int MediaPacketReader::next(AVPacketHead& head, Bytes& body) {
    const Bytes left = bytesOf(bytes_.get() + begin_, end_ - begin_);
    if (left.size() < AVPacketHead::Length) return Result::NothingReceived;
    // The limit is checked before wanted_ is set, so a damaged length never sizes the buffer.
    // Nothing is skipped on failure.
    if (head.read(left) != 0 || head.mark != AVPacketHead::Mark || head.length > GrowingBytes::Limit)
        return Result::DamagedHead;
    wanted_ = AVPacketHead::Length + head.length;
    if (left.size() < wanted_) return Result::NothingReceived;
    body = left.subspan(AVPacketHead::Length, head.length);
    // Steps over the packet and forgets its length for the next one.
    begin_ += std::exchange(wanted_, 0);
    return 0;
}

int MediaPacketReader::next(AVData& frame) {
    constexpr std::size_t Heads = AVPacketHead::Length + AVFrameInfoHead::Length;
    const Bytes left = bytesOf(bytes_.get() + begin_, end_ - begin_);
    // Checked from the first byte on, without waiting for both heads.
    if (!left.empty() && left[0] != AVPacketHead::Mark) return Result::DamagedHead;
    wanted_ = Heads;
    if (left.size() < wanted_) return Result::NothingReceived;
    AVFrameInfoHead head;
    if (!head.read(left.subspan(AVPacketHead::Length)) || head.dataLength > GrowingBytes::Limit)
        return Result::DamagedHead;
    // The second step: first both heads were wanted, now the data that the inner head announces as
    // well.
    wanted_ += head.dataLength;
    if (left.size() < wanted_) return Result::NothingReceived;
    head.describe(frame);
    frame.setData(reinterpret_cast<const char*>(left.data()) + Heads, static_cast<int>(head.dataLength));
    begin_ += std::exchange(wanted_, 0);
    return 0;
}

int MediaPacketReader::nextPicture(AVData& picture) {
    AVPacketHead packet;
    Bytes data;
    if (const int result = next(packet, data)) return result;
    AVFrameInfoHead head;
    // The packet has been stepped over by now, so a later call goes on behind it.
    if (!head.read(data)) return Result::DamagedHead;
    data = data.subspan(AVFrameInfoHead::Length);
    head.describe(picture);
    picture.setData(reinterpret_cast<const char*>(data.data()), static_cast<int>(data.size()));
    return 0;
}

}  // namespace vexcore
