#include "vexcore/live/DecoderConsumer.h"

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/domain/RecordXml.h"
#include "vexcore/live/StreamPackets.h"
#include "vexcore/messages/VideoStreamCtrlCommand.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/session/DeviceConnection.h"

namespace vexcore {
namespace {

constexpr int controlCommand = 224;
constexpr std::int64_t longestPause = 300 * quenor::Second;
constexpr int mostRefusals = 300;

}  // namespace

int DecoderConsumer::fail() {
    hasFailed_ = true;
    return -1;
}

/// The last thing that it has asked for since the frame before.
DecoderConsumer::Wish DecoderConsumer::hear() {
    Wish last = none;
    int result = 0;
    for (std::string command; (result = connection_.hear(command)) == 0;) {
        CommandHead head;
        if (!head.read(command) || head.commandId != controlCommand) continue;
        const std::string text = command.substr(CommandHead::length);
        VideoStreamCtrlCommand wish;
        if (!parseXmlString(text.substr(0, text.find('\0')), wish)) continue;
        last = static_cast<Wish>(wish.getCtrlType());
        if (last == pause) pausedSince_ = quenor::Clock::steady();
        if (last == resume) {
            pausedSince_ = 0;
            gate_.close();
        }
        if (last == stopPFrames) sendsPFrames_ = false;
        if (last == resumePFrames) {
            sendsPFrames_ = true;
            gate_.close();
        }
    }
    if (result != Result::NothingReceived) fail();
    return last;
}

bool DecoderConsumer::wants(const AVData& frame) {
    if (!frame.isVideo()) return true;
    return gate_.lets(frame) && (sendsPFrames_ || frame.isKeyFrame());
}

int DecoderConsumer::consume(AVData* frame) {
    if (hasFailed_ || frame == nullptr) return -1;
    if (hear() == resume) return 1;
    if (hasFailed_) return -1;
    const bool isFlushed = flush();
    if (hasFailed_) return -1;
    if (pausedSince_ != 0) return quenor::Clock::steady() - pausedSince_ > longestPause ? fail() : 0;
    if (!isFlushed) {
        if (frame->isVideo()) gate_.close();
        return ++refusals_ > mostRefusals ? fail() : 0;
    }
    refusals_ = 0;
    return wants(*frame) ? send(*frame) : 0;
}

/// Whether nothing of the frame before is left.
bool DecoderConsumer::flush() {
    if (connection_.sendRest(unsent_) != 0) fail();
    return unsent_.empty();
}

int DecoderConsumer::send(const AVData& frame) {
    ++sent_;
    unsent_ = writeStreamFrame(frame, sent_, frame.getSequenceId());
    flush();
    return hasFailed_ ? -1 : 0;
}

}  // namespace vexcore
