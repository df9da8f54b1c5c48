/*
 * Packs frames one at a time into a program stream. pack passes over what can't go in, has follow
 * announce the coding if it changed, lets the multiplexer cut the frame into blocks and copies
 * those out once they are known to fit.
 */
#include "vexcore/media/PSPacker.h"

#include <algorithm>

#include "vexcore/AVData.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr int PictureStream = 1, SoundStream = 2;  // in the order in which they are announced

}  // namespace

// Both streams are announced anew even if one changed, because PictureStream and SoundStream rely
// on the order: pictures 1, sound 2.
void PSPacker::announce() {
    multiplexer_.clear();
    multiplexer_.addStream({.codec = pictures_});
    multiplexer_.addStream({.codec = sound_});
}

/// Has the stream say how the frame is coded; false when it can't.
bool PSPacker::follow(const AVData& frame) {
    const std::string_view codec = PsStreamFormat::findCodec(frame.getEncoderType());
    std::string_view& announced = frame.isVideo() ? pictures_ : sound_;
    // Answers two cases at once: false for a coding that has no name here, true for the one
    // already announced.
    if (codec.empty() || codec == announced) return !codec.empty();
    announced = codec;
    announce();
    videoStarted_ = videoStarted_ && !frame.isVideo();  // other pictures begin with a key frame, too
    return true;
}

int PSPacker::pack(const AVData& frame, char* out, int outCapacity, int& written) {
    if (out == nullptr) return Result::NullPointer;
    // A first check before any state changes; the heads add to this, so the sum is checked again
    // below.
    if (outCapacity < frame.getDataLength()) return Result::NoRoom;
    const bool video = frame.isVideo(), key = frame.isKeyFrame();
    if (!video && frame.getESStreamType() != AVData::Audio) return 0;
    if (!follow(frame)) return video ? Result::WrongEnvironment : 0;
    if (video && !key && !videoStarted_) return 0;

    // A copy takes the step and becomes clock_ after writing, so a frame refused for lack of room
    // doesn't advance the clock.
    ProgramClock clock = clock_;
    PsFrame packed;
    packed.payload = bytesOf(frame.getData(), static_cast<std::size_t>(frame.getDataLength()));
    packed.key = key;
    packed.pts = packed.dts = static_cast<std::uint64_t>(clock.timeOf(frame)) * 27;
    packed.time = frame.getTimeStamp();
    packed.bitRate = frame.getBitRate();
    packed.frameRate = static_cast<std::uint8_t>(frame.getFrameRate());
    std::vector<PsBlock> blocks;
    multiplexer_.pushFrame(video ? PictureStream : SoundStream, packed);
    multiplexer_.mux(blocks);

    // Adds up all blocks before the first byte is copied, so nothing is written in part.
    std::size_t total = 0;
    for (const PsBlock& block : blocks) total += block.header.size() + block.payload.size();
    if (total > static_cast<std::size_t>(outCapacity)) return Result::NoRoom;
    for (const PsBlock& block : blocks) {
        out = std::copy(block.header.begin(), block.header.end(), out);
        out = std::copy(block.payload.begin(), block.payload.end(), out);
    }
    clock_ = clock;
    videoStarted_ = videoStarted_ || key;
    written += static_cast<int>(total);
    return 0;
}

}  // namespace vexcore
