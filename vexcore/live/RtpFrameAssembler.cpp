#include "vexcore/live/RtpFrameAssembler.h"

#include <algorithm>

#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/media/AVFrameInfoHead.h"

namespace vexcore {
namespace {

constexpr std::uint16_t headsInExtension = 100;
constexpr std::size_t mostOpen = 32;  // of 16 senders, each with a picture and sound

Bytes bytesOf(std::string_view text) { return vexcore::bytesOf(text.data(), text.size()); }

}  // namespace

int RtpFrameAssembler::take(const quenor::RtpPacket& piece, AVPacketHead& head, Bytes& body) {
    Frame* frame = find(piece);
    // Too much for it: a piece was lost, and another one of the same time has begun.
    if (frame && frame->body.size() + piece.payload.size() > frame->head.length) frame->isOpen = false;
    if (!frame || !frame->isOpen) {
        frame = begin(piece);
        if (!frame) return Result::NothingReceived;
    } else if (!frame->body.append(bytesOf(piece.payload))) {
        return Result::NothingReceived;
    }
    frame->lastPiece = ++pieces_;
    frame->isOpen = frame->body.size() < frame->head.length;
    if (frame->isOpen) return Result::NothingReceived;
    head = frame->head;
    body = frame->body.bytes();
    return 0;
}

RtpFrameAssembler::Frame* RtpFrameAssembler::find(const quenor::RtpPacket& piece) {
    const auto found = std::ranges::find_if(frames_, [&](const Frame& frame) {
        return frame.isOpen && frame.source == piece.source && frame.timestamp == piece.timestamp;
    });
    return found == frames_.end() ? nullptr : &*found;
}

/// Null when the piece begins nothing: what came before it is lost.
RtpFrameAssembler::Frame* RtpFrameAssembler::begin(const quenor::RtpPacket& piece) {
    const bool isApart = piece.extensionId == headsInExtension && piece.extension.size() >= AVPacketHead::Length;
    Bytes heads = bytesOf(isApart ? piece.extension : piece.payload);
    AVPacketHead head;
    if (head.read(heads) != 0 || head.mark != AVPacketHead::Mark || head.length > GrowingBytes::Limit) return nullptr;
    const bool isDescribed = head.streamFormat == AVData::ElementaryStream;
    if (head.length < (isDescribed ? AVFrameInfoHead::Length : 1)) return nullptr;
    heads = heads.subspan(AVPacketHead::Length);

    Frame& frame = findRoom();
    frame.body.clear();
    if (!isApart) {
        frame.body.append(heads);
    } else {
        if (isDescribed && heads.size() >= AVFrameInfoHead::Length) {
            frame.body.append(heads.first(AVFrameInfoHead::Length));
        }
        frame.body.append(bytesOf(piece.payload));
    }
    if (frame.body.size() > head.length) return nullptr;
    frame.head = head;
    frame.source = piece.source;
    frame.timestamp = piece.timestamp;
    return &frame;
}

/// The place of one that is complete, or else of the one that has waited longest for its next piece.
RtpFrameAssembler::Frame& RtpFrameAssembler::findRoom() {
    const auto free = std::ranges::find(frames_, false, &Frame::isOpen);
    if (free != frames_.end()) return *free;
    if (frames_.size() < mostOpen) return frames_.emplace_back();
    Frame& oldest = *std::ranges::min_element(frames_, {}, &Frame::lastPiece);
    oldest.isOpen = false;
    return oldest;
}

}  // namespace vexcore
