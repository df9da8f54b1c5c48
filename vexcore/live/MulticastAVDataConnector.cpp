#include "vexcore/live/MulticastAVDataConnector.h"

#include "base/net/AccessAddress.h"
#include "platform/Clock.h"
#include "platform/Poll.h"
#include "platform/TimeUnits.h"
#include "vexcore/AVData.h"
#include "vexcore/Results.h"
#include "vexcore/live/StreamPackets.h"
#include "vexcore/messages/VideoStreamCtrlCommand.h"
#include "vexcore/protocol/Timeouts.h"

namespace vexcore {
namespace {

constexpr std::uint32_t clockRate = 90000;
constexpr std::int64_t keepAliveInterval = 30 * quenor::Second;
constexpr std::int64_t longestSilence = 50 * quenor::Second;
constexpr std::size_t toldOfAnId = 10;  // characters, in the head of a frame

}  // namespace

MulticastAVDataConnector::MulticastAVDataConnector(const DeviceInfoEx& device, int cameraId, int streamId)
    : AVDataConnector(device, cameraId, streamId, Timeouts::answer), device_(device) {}

int MulticastAVDataConnector::open(DataChannel::Wish wish) {
    const int result = channel_.open(DataChannel::Kind::none, wish, [this] { return join(); });
    const std::lock_guard turn(keeping_);
    if (result == 0 && !isClosed_) keeper_.start("MulticastKeeper", [this] { keepAlive(); });
    return result;
}

int MulticastAVDataConnector::join() {
    quenor::Endpoint group;
    constexpr int byGroup = -2;
    const int result = request(byGroup, group);
    lastOurs_ = quenor::Clock::steady();
    silence_.hear();
    if (result != 0) return result;
    return group_.join(group, channel_.getLocalIp(), clockRate, quenor::toEndpoint(quenor::accessAddressOf(device_)));
}

void MulticastAVDataConnector::close() {
    isClosed_ = true;
    group_.close();
    channel_.close();
    waker_.wake();
    const std::lock_guard turn(keeping_);
    keeper_.join();
}

/// The device stops a stream for which nobody asks any more.
void MulticastAVDataConnector::keepAlive() {
    VideoStreamCtrlCommand command;
    command.setCtrlType(static_cast<int>(Control::keepAlive));
    command.setCameraId(cameraId_);
    command.setStreamId(streamId_);
    command.setConsumerId(consumerId_);
    while (!waker_.sleep(keepAliveInterval) && !isClosed_) channel_.tell(channel_.write(224, command));
}

/// Several devices may send to one group. What a head doesn't tell is no reason to refuse it.
bool MulticastAVDataConnector::isOurs(const AVPacketHead& head, const AVData& frame) const {
    if (head.channel != 0 && head.channel != cameraId_) return false;
    if (head.streamFormat != AVData::ElementaryStream) return true;
    const std::string sender = frame.getDeviceId(), wanted = std::string(device_.getDeviceID()).substr(0, toldOfAnId);
    return (sender.empty() || wanted.empty() || sender == wanted) && frame.getStreamId() == streamId_;
}

int MulticastAVDataConnector::read(AVData& frame, bool noWait, bool, int timeoutMs) {
    quenor::PollDeadline deadline(noWait ? 0 : timeoutMs);
    do {
        AVPacketHead head;
        Bytes body;
        if (const int result = group_.receive(head, body, deadline.left())) {
            return result == Result::NothingReceived && silence_.isForgotten() ? Result::ConnectionLost : result;
        }
        if (const int result = readStreamFrame(head, body, frame)) return result;
        const std::int64_t now = quenor::Clock::steady();
        if (isOurs(head, frame)) {
            lastOurs_ = now;
            silence_.hear();
            group_.keepSender();
            channel_.nameSource(frame, cameraId_);
            return 0;
        }
        if (now - lastOurs_ > longestSilence || silence_.isForgotten()) return Result::ConnectionLost;
    } while (deadline.allowsAnother());
    return Result::NothingReceived;
}

}  // namespace vexcore
