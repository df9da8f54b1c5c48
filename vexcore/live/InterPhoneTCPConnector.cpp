#include "vexcore/live/InterPhoneTCPConnector.h"

#include "vexcore/Results.h"
#include "vexcore/live/StreamPackets.h"
#include "vexcore/messages/InterPhoneCloseCommand.h"
#include "vexcore/messages/InterPhoneRequestCommand.h"
#include "vexcore/messages/InterPhoneResponseCommand.h"

namespace vexcore {
namespace {

constexpr int sendMs = 100;
constexpr int mostTimeouts = 5;

}  // namespace

InterPhoneTCPConnector::InterPhoneTCPConnector(const DeviceInfoEx& device, int encodeType)
    : channel_(device), encodeType_(encodeType) {}

int InterPhoneTCPConnector::open() {
    return channel_.open(DataChannel::Kind::sound, [this] {
        InterPhoneRequestCommand request;
        request.setDecodeType(encodeType_);
        InterPhoneResponseCommand answer;
        return channel_.request({333, 334, 335}, request, answer, InterPhoneCloseCommand());
    });
}

int InterPhoneTCPConnector::write(const AVData& frame) {
    if (frame.getData() == nullptr) return Result::NullPointer;
    ++sent_;
    DeviceConnection& connection = *channel_.media();
    if (const int result = connection.sendRest(unsent_, sendMs)) return result;
    if (unsent_.empty()) {
        unsent_ = writeStreamFrame(frame, sent_, sent_ + 1);
        if (const int result = connection.sendRest(unsent_, sendMs)) return result;
    }
    if (unsent_.empty()) return 0;
    return ++timeouts_ > mostTimeouts ? Result::CannotSend : 0;
}

}  // namespace vexcore
