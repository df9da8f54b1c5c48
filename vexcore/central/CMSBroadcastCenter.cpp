#include "vexcore/CMSBroadcastCenter.h"

#include <atomic>
#include <string>

#include "base/net/DatagramTransfer.h"
#include "platform/Poll.h"
#include "vexcore/DeviceAccessParam.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/InetAddr.h"
#include "vexcore/Results.h"
#include "vexcore/central/Announcement.h"
#include "vexcore/live/Opened.h"
#include "vexcore/protocol/CommandDatagram.h"

namespace vexcore {
namespace {

constexpr std::uint16_t usualPort = 30003;
constexpr int waitMs = 3000;

class BroadcastSocket {
public:
    explicit BroadcastSocket(quenor::IPVersion version) : version_(version), transfer_(version) {}

    int open(std::uint16_t port) {
        if (const int result = transfer_.open()) return result;
        transfer_.getSocket().setReuseAddress(true);
        return transfer_.bind(quenor::Endpoint::any(version_, port));
    }
    void close() {
        isClosed_ = true;
        transfer_.interrupt();
    }

    /// Anybody may send to this port. Whatever is no announcement is passed over.
    int receive(Announcement& announcement, quenor::Endpoint& from) {
        quenor::PollDeadline deadline(waitMs);
        do {
            std::string datagram;
            const int result = transfer_.receiveCommand(datagram, deadline.left(), from);
            if (isClosed_) return Result::NotOpen;
            if (result == Result::NothingReceived) return result;
            const auto read = CommandDatagram::read(datagram);
            if (read && announcement.read(read->command) == 0 && announcement.getSummary()) return 0;
        } while (deadline.allowsAnother());
        return Result::NothingReceived;
    }

private:
    const quenor::IPVersion version_;
    quenor::DatagramTransfer transfer_;
    std::atomic<bool> isClosed_{false};
};

DeviceSummaryInfo toSummary(const DeviceSummary& told) {
    DeviceSummaryInfo device;
    device.setDeviceId(told.getDeviceId());
    device.setManufacturerId(told.getManufacturerId());
    device.setManufacturerName(told.getManufacturerName());
    device.setDeviceType(told.getDeviceType());
    device.setCameraNum(told.getCameraNum());
    device.setAlarmInNum(told.getAlarmInNum());
    device.setAlarmOutNum(told.getAlarmOutNum());
    device.setRS485Num(told.getRS485Num());
    device.setRS232Num(told.getRS232Num());
    device.setVideoSystem(told.getVideoSystem());
    Version version;
    version.setHardwareVer(told.getHardwareVer());
    version.setSoftwareVer(told.getSoftwareVer());
    device.setVersion(version);
    return device;
}

}  // namespace

struct CMSBroadcastCenter::State {
    Opened<BroadcastSocket> socket;
};

CMSBroadcastCenter::CMSBroadcastCenter() : state_(std::make_unique<State>()) {}
CMSBroadcastCenter::~CMSBroadcastCenter() { close(); }

int CMSBroadcastCenter::open(const InetAddr& listen) {
    const bool hasPort = listen.getPORT() != 0 && listen.getPORT() != InetAddr().getPORT();
    const std::uint16_t port = hasPort ? listen.getPORT() : usualPort;
    const auto make = [&] { return std::make_shared<BroadcastSocket>(quenor::ipVersionOf(listen.getIPProtoVer())); };
    return state_->socket.open(make, [=](BroadcastSocket& socket) { return socket.open(port); });
}

int CMSBroadcastCenter::recvBroadcast(DeviceSummaryInfo& device, DeviceAccessParam& access) {
    const auto socket = state_->socket.get();
    if (!socket) return Result::NotOpen;
    Announcement announcement;
    quenor::Endpoint from;
    if (const int result = socket->receive(announcement, from)) return result;
    const DeviceSummary& told = *announcement.getSummary();
    device = toSummary(told);
    access = DeviceAccessParam();
    access.setLocalIp(from.address.c_str());
    access.setControlPort(told.getControlPort());
    access.setHttpPort(told.getHttpPort());
    return 0;
}

void CMSBroadcastCenter::close() { state_->socket.close(); }

}  // namespace vexcore
