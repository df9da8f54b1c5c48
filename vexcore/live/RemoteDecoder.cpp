/*
 * Sends frames to a window of a decoder over a data channel. open() makes a new
 * DecoderTCPConnector from the stored device and window, which requests the window and then sets
 * up a consumer on the channel's media connection. decode() repacks each frame as AVData and gives
 * it to that consumer. Changed settings count from the next open().
 */
#include "vexcore/RemoteDecoder.h"

#include <mutex>
#include <optional>

#include "vexcore/AVData.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"
#include "vexcore/live/DataChannel.h"
#include "vexcore/live/DecoderConsumer.h"
#include "vexcore/live/Opened.h"
#include "vexcore/messages/DecoderCloseCommand.h"
#include "vexcore/messages/DecoderRequestCommand.h"
#include "vexcore/messages/DecoderResponseCommand.h"

namespace vexcore {
namespace {

constexpr int sendBufferSize = 1 << 20;

/// A stream towards a window. It is opened once.
class DecoderTCPConnector {
public:
    DecoderTCPConnector(const DeviceInfoEx& device, int windowId) : channel_(device), windowId_(windowId) {}

    // The order matters: media() is used once the channel is open, and the consumer is built on it
    // last. decode() dereferences the consumer without a check, so it needs an open() that
    // returned 0.
    int open() {
        const int result = channel_.open(DataChannel::Kind::video, [this] { return request(); });
        if (result != 0) return result;
        channel_.media()->setSendBuffer(sendBufferSize);
        consumer_.emplace(*channel_.media());
        return 0;
    }
    void close() { channel_.close(); }
    int decode(AVData& frame) { return consumer_->consume(&frame); }

private:
    int request() {
        DecoderRequestCommand request;
        request.setWindowId(windowId_);
        DecoderResponseCommand answer;
        return channel_.request({274, 276, 275}, request, answer, DecoderCloseCommand());
    }

    // Declared before the consumer and so destroyed after it, because the consumer is built on
    // this channel's media.
    DataChannel channel_;
    const int windowId_;
    std::optional<DecoderConsumer> consumer_;
};

}  // namespace

// The mutex covers decode() alone. The device and window number have no lock, so they must not be
// changed while another thread is in open().
struct RemoteDecoder::State {
    DeviceInfoEx device;
    int windowId = 0;
    Opened<DecoderTCPConnector> window;
    std::mutex decoding;  // a turn; close() needs none
};

RemoteDecoder::RemoteDecoder() : state_(std::make_unique<State>()) {}
RemoteDecoder::RemoteDecoder(const DeviceInfoEx& device, int windowId) : RemoteDecoder() {
    state_->device = device;
    state_->windowId = windowId;
}
// A copy takes the settings but not the connection, so it starts closed.
RemoteDecoder::RemoteDecoder(const RemoteDecoder& other)
    : RemoteDecoder(other.state_->device, other.state_->windowId) {}
RemoteDecoder::~RemoteDecoder() { close(); }

RemoteDecoder& RemoteDecoder::operator=(const RemoteDecoder& other) {
    // Without this check, assigning an object to itself would close its connection.
    if (this == &other) return *this;
    // The connection belongs to the former window. The object stays closed afterwards, and the
    // caller has to open it again.
    close();
    state_->device = other.state_->device;
    state_->windowId = other.state_->windowId;
    return *this;
}

void RemoteDecoder::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemoteDecoder::setWindowID(int windowId) { state_->windowId = windowId; }

int RemoteDecoder::open() {
    // Zero, the initial value, means that no window has been chosen.
    if (state_->windowId == 0) return Result::InvalidParameter;
    const auto make = [this] { return std::make_shared<DecoderTCPConnector>(state_->device, state_->windowId); };
    return state_->window.open(make, [](DecoderTCPConnector& window) { return window.open(); });
}
void RemoteDecoder::close() { state_->window.close(); }

int RemoteDecoder::decode(AVFrameData& frame) {
    const std::lock_guard turn(state_->decoding);
    const auto window = state_->window.get();
    // A closed decoder gives InvalidHandle, not the NotOpen that the cameras and microphones give,
    // so callers must test for this code.
    if (!window) return Result::InvalidHandle;
    AVData data;
    data.setDescription(frame);
    data.setData(frame.getData(), frame.getDataLen());
    return window->decode(data);
}

}  // namespace vexcore
