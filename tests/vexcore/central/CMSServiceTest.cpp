/*
 * Talks to a CMSService over loopback datagrams and compares its answers byte for byte. The
 * fixture opens the service on a free port; a Device sends one request and returns the answer as
 * its command number, a colon and the body, while a Listener decides by its result whether a
 * request is accepted. The service outlives listeners that are local to a test, so those tests
 * take them off again before they return.
 */
#include "vexcore/CMSService.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <memory>

#include "base/net/DatagramTransfer.h"
#include "dictionary/engine/ByteFields.h"
#include "platform/NetSocket.h"
#include "tests/Await.h"
#include "vexcore/DeviceAccessParam.h"
#include "vexcore/DeviceInfo.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DeviceWorkState.h"
#include "vexcore/InetAddr.h"
#include "vexcore/protocol/CommandDatagram.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"

namespace vexcore {
namespace {

constexpr const char* deviceId = "CAM-7";

// The body has 32 + 32 + 416 + 48 + 2 + 6 = 536 bytes. The address written into it is not the
// sender's, which lets the listener check that the service goes by where the datagram came from.
std::string registration() {
    quenor::ByteWriter out;
    out.writeText("Gate", 32).writeText(deviceId, 32).writeText("", 416);
    out.writeText("10.9.9.9", 48).write(std::uint16_t(30001)).writeText("", 6);
    return buildCommand(8, out.bytes());
}

// The fixed part has 32 + 4 + 10 = 46 bytes, with 5 as the device type that the listener expects.
// The tests show that a state of 0 or 100 bytes is taken and one of 3 bytes is not.
std::string heartbeat(std::size_t stateBytes) {
    quenor::ByteWriter out;
    out.writeText(deviceId, 32).write(std::uint32_t(5)).writeText("", 10).writeText("", stateBytes);
    return buildCommand(10, out.bytes());
}

/// A device that sends datagrams and hears the answers.
class Device {
public:
    explicit Device(std::uint16_t port) : service_{"127.0.0.1", port} { transfer_.open(); }

    /// An answer's body behind its number; empty when none came.
    std::string ask(const std::string& datagram, int timeoutMs = 10'000) {
        // With a timeout of 0 this hardly does more than send: an answer that comes later stays in
        // the socket and is read by the next ask().
        transfer_.sendCommand(datagram, service_, 0);
        quenor::Endpoint from;
        std::string received;
        if (transfer_.receiveCommand(received, timeoutMs, from) != 0) return {};
        const auto answer = CommandDatagram::read(received);
        CommandHead head;
        if (!answer || !head.read(answer->command)) return "no command";
        // An answer has a head only if the request had one. The sequence is the request's number
        // as the answer acknowledges it, and both fields keep their old values when no answer
        // comes.
        hasHead = answer->head.has_value();
        sequence = hasHead ? answer->head->ack : 0;
        return std::to_string(head.commandId) + ':' + answer->command.substr(CommandHead::length);
    }

    bool hasHead = false;
    std::uint32_t sequence = 0;

private:
    const quenor::Endpoint service_;
    quenor::DatagramTransfer transfer_{quenor::IPVersion::v4};
};

// Refusals are command 5 and name the command they refuse. The code is the service's own, such as
// -4 without a register listener, or whatever nonzero result the listener returned.
std::string refusal(int command, int code) { return "5:" + ResponseCommand{command, -1, code}.write(); }

struct Listener : IRegisterListener, IHeartbeatListener {
    int onRegister(const DeviceSummaryInfo& device, const DeviceAccessParam& access) override {
        EXPECT_STREQ(device.getDeviceId(), deviceId);
        EXPECT_STREQ(access.getLocalIp(), "127.0.0.1");  // not what it says
        EXPECT_EQ(access.getControlPort(), 30001);
        within();
        return result;
    }
    int onHeartbeat(const DeviceInfo& device, const DeviceWorkState&) override {
        EXPECT_STREQ(device.getDeviceID(), deviceId);
        EXPECT_STREQ(device.getDeviceAddr().getIP(), "127.0.0.1");
        EXPECT_EQ(device.getDeviceType(), 5);
        return result;
    }
    // Returned by both calls, 0 meaning accepted. It is atomic because a test changes it while the
    // service may be calling from another thread.
    std::atomic<int> result{0};
    // Runs inside onRegister(), which lets a test close, open or destroy the service in the middle
    // of a call.
    std::function<void()> within = [] {};
};

class CMSServiceTest : public testing::Test {
protected:
    CMSServiceTest() {
        quenor::DatagramTransfer free(quenor::IPVersion::v4);
        free.open();
        free.bind(quenor::Endpoint::any(quenor::IPVersion::v4));
        port_ = free.getSocket().getLocalAddress()->port;
        // The socket served only to find a free port and must let go of it before the service
        // opens there.
        free.close();
        InetAddr address;
        address.setIP("0.0.0.0");
        address.setPORT(port_);
        service_->setListenAddr(address);
        EXPECT_EQ(service_->open(), 0);
    }

    std::uint16_t port_ = 0;
    std::unique_ptr<CMSService> service_ = std::make_unique<CMSService>();
};

TEST_F(CMSServiceTest, TellsARegisteredDeviceWhereToReport) {
    Device device(port_);
    EXPECT_EQ(device.ask(registration()), refusal(8, -4));
    Listener listener;
    service_->setRegisterListener(&listener);
    // The answer names the loopback address although the service was opened on the wildcard
    // address, which would be of no use to a device.
    const auto expected = [&](int interval) {
        quenor::ByteWriter out;
        out.writeText(deviceId, 32).writeText("127.0.0.1", 48).write(port_);
        out.write(std::uint32_t(interval)).write(std::uint32_t(5)).write(std::uint32_t(5)).writeText("", 46);
        return "9:" + out.bytes();
    };
    EXPECT_EQ(device.ask(registration()), expected(10));
    EXPECT_FALSE(device.hasHead);
    service_->setHeartbeatInterval(30);
    UdpCommandHead head;
    head.sequence = 77;
    head.bodyLength = std::uint32_t(registration().size());
    // A request with a head is answered with one that acknowledges its number, here 77; the bare
    // request before it got a bare answer.
    EXPECT_EQ(device.ask(head.write() + registration()), expected(30));
    EXPECT_TRUE(device.hasHead);
    EXPECT_EQ(device.sequence, 77u);
    listener.result = 12;
    EXPECT_EQ(device.ask(registration()), refusal(8, 12));
    service_->setRegisterListener(nullptr);
}

TEST_F(CMSServiceTest, LeavesThePortOfTheOtherIPVersionFree) {
    CMSService other;
    InetAddr address;
    address.setIP("::");
    address.setPORT(port_);
    other.setListenAddr(address);
    // Would fail if the IPv6 socket claimed the IPv4 side of the port too, as a dual-stack
    // wildcard socket does.
    EXPECT_EQ(other.open(), 0);
}

TEST_F(CMSServiceTest, AnswersHeartbeats) {
    Device device(port_);
    const auto expected = [](int interval) {
        return "11:" + quenor::ByteWriter().writeText("", 50).write(std::uint32_t(interval)).writeText("", 8).bytes();
    };
    // Heartbeats are answered even without a listener. Until an interval is set, the answer says 5
    // here, whereas the one to a registration says 10.
    EXPECT_EQ(device.ask(heartbeat(0)), expected(5));
    Listener listener;
    service_->setHeartbeatListener(&listener);
    service_->setHeartbeatInterval(20);
    EXPECT_EQ(device.ask(heartbeat(100)), expected(20));
    listener.result = 1;
    service_->setRegisterListener(&listener);
    device.ask(heartbeat(0), 0);  // refused, so the next answer belongs to the next question
    EXPECT_EQ(device.ask(registration()), refusal(8, 1));
    service_->setHeartbeatListener(nullptr);
    service_->setRegisterListener(nullptr);
}

TEST_F(CMSServiceTest, PassesOverWhatIsNoRequest) {
    Device device(port_);
    const std::string good = registration();
    std::string wrongLength = good;
    wrongLength[CommandHead::length - 1] ^= 1;
    // One byte short of the 536 that a registration has. Unlike the datagrams below, this one is
    // answered, with -404.
    EXPECT_EQ(device.ask(buildCommand(8, std::string(535, 'x'))), refusal(8, -404));
    const std::string lists = heartbeat(0) + std::string(100, '\xFF');  // counts beyond all bounds
    for (const std::string& datagram :
         {wrongLength, std::string("\xFF"), std::string(5, '\0'), good.substr(0, 75), heartbeat(3),
          buildCommand(10, "CAM"), buildCommand(10, lists.substr(CommandHead::length)), buildCommand(20, ""),
          UdpCommandHead().write() + "x"}) {
        device.ask(datagram, 0);
    }
    EXPECT_EQ(device.ask(registration()), refusal(8, -4));  // none of them was answered
}

TEST_F(CMSServiceTest, StaysClosedWhenACallOpensItMeanwhile) {
    Listener listener;
    std::promise<void> called;
    listener.within = [&] {
        called.set_value();
        // While the test's thread is closing the service, open() must refuse this call. Were it to
        // succeed each time, the loop would go on and the service would be open again behind the
        // other thread's back.
        do {
            service_->close();
        } while (service_->open() == 0);  // until the other thread closes it too
    };
    service_->setRegisterListener(&listener);
    Device(port_).ask(registration(), 0);
    await("the call", called.get_future());
    service_->close();
    EXPECT_EQ(service_->open(), 0);
    service_->setRegisterListener(nullptr);
}

TEST_F(CMSServiceTest, MayEndWithinACall) {
    static Listener listener;  // its call goes on behind the service's end
    // The static listener keeps the lambda, and with it a share of the promise, beyond the end of
    // the test.
    const auto ended = std::make_shared<std::promise<void>>();
    listener.within = [this, ended] {
        service_->close();
        EXPECT_EQ(service_->open(), 0);  // the address is free already
        // Destroys the service from within its own call. Nothing after this line may touch it, and
        // the test waits for the promise because the lambda uses the fixture until here.
        service_.reset();
        ended->set_value();
    };
    service_->setRegisterListener(&listener);
    Device(port_).ask(registration(), 0);
    await("the end of the call", ended->get_future());
}

}  // namespace
}  // namespace vexcore
