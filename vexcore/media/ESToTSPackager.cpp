/*
 * Turns single frames of a recording into whole transport stream packets under the one program
 * that the constructor adds. setAudioType and setVideoType add the streams and keep their ids, so
 * they have to come before the frames; pidOf then picks the stream of a frame. Both public packing
 * methods end in one template, which asks getPackedLength for the size, refuses what doesn't fit
 * and hands the packager a copy with its time in ticks.
 */
#include "vexcore/media/ESToTSPackager.h"

#include "vexcore/AVData.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/media/StreamTypes.h"
#include "vexcore/media/TransportPacket.h"

namespace vexcore {

namespace {
constexpr std::uint16_t StreamId = 256, ProgramNumber = 4096;
constexpr int Packet = static_cast<int>(PacketSize);
}  // namespace

ESToTSPackager::ESToTSPackager() : packager_(StreamId) { packager_.addProgram(ProgramNumber, "TS stream"); }

/// Some devices leave the coding of their sound at 0, which is one of pictures.
void ESToTSPackager::setAudioType(int type) {
    const StreamType* const known = findStreamType(type);
    if (known != nullptr && known->isVideo()) type = EncoderType::G7231;
    audioPid_ = packager_.addStreamEx(ProgramNumber, static_cast<EncoderType::ES_STREAM_TYPE>(type));
}

void ESToTSPackager::setVideoType(int type) {
    videoPid_ = packager_.addStreamEx(ProgramNumber, static_cast<EncoderType::ES_STREAM_TYPE>(type));
}

int ESToTSPackager::pidOf(const AVData& frame) const {
    if (frame.getESStreamType() == AVData::Audio) return audioPid_;
    return frame.isVideo() ? videoPid_ : MPEG_TS::MPEG_TS_Packager::NoStream;
}

int ESToTSPackager::pidOf(const AVDataEX& frame) const {
    return frame.isVideo() ? videoPid_ : MPEG_TS::MPEG_TS_Packager::NoStream;
}

int ESToTSPackager::getPackedLength(const AVDataEX* frame) {
    return frame == nullptr ? 0 : packager_.countPackets(pidOf(*frame), frame) * Packet;
}
int ESToTSPackager::getPackedLength(const AVData* frame) {
    return frame == nullptr ? 0 : packager_.countPackets(pidOf(*frame), frame) * Packet;
}

template <typename Frame>
int ESToTSPackager::package(const Frame* frame, unsigned char* out, int outSize) {
    const int length = getPackedLength(frame);
    // A null frame has length 0 as well, so it is turned away before the copy below reads it.
    if (length == 0 || length > outSize) return 0;
    Frame packed;
    packed = *frame;
    // Microseconds become 90 kHz ticks: 1,000,040 gives 10,000 and then 90,000. Dividing first
    // keeps the product small and drops what is below 100 microseconds. The copy takes the new
    // time, since the caller's frame is const.
    packed.setTimeStamp(frame->getTimeStamp() / 100 * 9);
    return packager_.EStoTS_Packet(pidOf(*frame), out, &packed) * Packet;
}

int ESToTSPackager::packageAVDataEX(const AVDataEX* frame, unsigned char* out, int outSize) {
    return package(frame, out, outSize);
}
int ESToTSPackager::packageAVData(const AVData* frame, unsigned char* out, int outSize) {
    return package(frame, out, outSize);
}

}  // namespace vexcore
