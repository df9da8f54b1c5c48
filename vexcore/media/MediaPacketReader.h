#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "vexcore/Results.h"
#include "vexcore/media/AVPacketHead.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

class AVData;

/// Puts packets together that come in pieces: a head that tells the length, and that many bytes. Whoever receives
/// writes straight to where they are read:
///     while ((result = packets.next(head, body)) == Result::NothingReceived) { room = packets.room();
///     packets.received(recv(room)); }
class MediaPacketReader {
public:
    static constexpr std::size_t FirstRoom = 1 << 20;

    explicit MediaPacketReader(std::size_t room = FirstRoom);

    /// Where the next bytes belong; more than the present packet may fit. Ends the use of the last body.
    std::span<char> room();
    void received(std::size_t length) { end_ += length; }

    /// The next packet: 0, or Result::NothingReceived while it isn't whole. Result::DamagedHead when no head stands
    /// where one should or when it announces more than any frame has; the stream can't be read on then. The body is
    /// valid until room() is called.
    int next(AVPacketHead& head, Bytes& body);
    /// The next packet, one that holds a frame behind a head of its own, which alone tells its length: some cameras
    /// leave the packet's at 0. The record borrows the bytes.
    int next(AVData& frame);
    /// The next packet, a single picture, which has all bytes behind that head, whatever length it tells.
    int nextPicture(AVData& picture);

    /// What has come and wasn't given yet.
    std::string_view waiting() const { return {bytes_.get() + begin_, end_ - begin_}; }
    void clear() { begin_ = end_ = wanted_ = 0; }

private:
    std::unique_ptr<char[]> bytes_;
    std::size_t capacity_;
    std::size_t begin_ = 0, end_ = 0;  // of what wasn't given yet
    std::size_t wanted_ = 0;           // by the packet that is under way
};

}  // namespace vexcore
