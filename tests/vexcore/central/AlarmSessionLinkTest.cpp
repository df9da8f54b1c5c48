#include "vexcore/central/AlarmSessionLink.h"

#include <gtest/gtest.h>

#include "tests/Await.h"
#include "tests/vexcore/central/AlarmPeers.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/TransferFrame.h"

namespace vexcore {
namespace {

/// The device's side of a connection.
class AlarmSessionLinkTest : public testing::Test {
protected:
    AlarmSessionLinkTest() {
        listener_.open();
        EXPECT_TRUE(listener_.bind({"127.0.0.1", 0}) && listener_.listen(2));
        InetAddr address;
        address.setIP("127.0.0.1");
        address.setPORT(listener_.getLocalAddress()->port);
        DeviceInfoEx device;
        device.setDeviceAddr(address);
        connection_ = std::make_unique<DeviceConnection>(device);
        quenor::Thread accepting;
        accepting.start("accept", [this] {  // an old device, which knows no question for the mode
            listener_.accept(device_, -1);
            sendAnswer(415, -1, -401);
            listener_.accept(device_, -1);
        });
        EXPECT_EQ(connection_->open(), 0);
    }

    void send(const std::string& bytes) { device_.send(bytes.data(), int(bytes.size()), 1000); }
    void sendAnswer(int command, int state, int code) {
        send(AlarmPeers::frame(ResponseCommand::commandId, ResponseCommand{command, state, code}.write(), 1));
    }

    quenor::QNSocket listener_{quenor::IPVersion::v4, quenor::SocketType::stream};
    quenor::QNSocket device_{quenor::IPVersion::v4, quenor::SocketType::stream};
    std::unique_ptr<DeviceConnection> connection_;
    AlarmInfo alarm_;
    std::vector<AlarmInfoEx> list_{3};
    int kind_ = 0;
};

TEST_F(AlarmSessionLinkTest, LosesNoAlarmThatComesBeforeAnAnswer) {
    AlarmSessionLink link(*connection_);
    send(AlarmPeers::alarm(0, 1) + AlarmPeers::alarms(0, {2}));
    sendAnswer(552, 0, 0);
    EXPECT_EQ(link.openAlarmChannel(1, 2), 0);
    EXPECT_EQ(link.receive(alarm_, list_, kind_), 0);
    EXPECT_EQ(kind_, 551);
    EXPECT_EQ(alarm_.getAlarmData().getAlarmCode(), 1);
    EXPECT_EQ(link.receive(alarm_, list_, kind_), 0);
    EXPECT_EQ(kind_, 554);
    ASSERT_EQ(list_.size(), 1u);
    EXPECT_EQ(list_[0].getMinorType(), 2);
    EXPECT_EQ(link.receive(alarm_, list_, kind_, 0), -213);

    const struct {
        int command, state, code, result;
    } answers[] = {{552, -1, -12, -12}, {552, -1, 0, -501}, {553, 0, 0, -501}, {552, 0, 5, 0}};
    for (const auto& [command, state, code, result] : answers) {
        sendAnswer(command, state, code);
        EXPECT_EQ(link.openAlarmChannel(1, 2), result) << command << ' ' << state << ' ' << code;
    }
}

TEST_F(AlarmSessionLinkTest, ReadsListsWithBothTimes) {
    AlarmSessionLink link(*connection_);
    const auto receive = [&](const std::string& list) {
        send(AlarmPeers::frame(554, list + '\0'));
        return link.receive(alarm_, list_, kind_);
    };
    EXPECT_EQ(receive("<AlarmInfoExList></AlarmInfoExList>"), 0);
    EXPECT_TRUE(list_.empty());  // or old alarms would come twice
    ASSERT_EQ(receive("<AlarmInfoExList><AlarmInfoEx AlarmTime=\"-294967296\"/><Other/><AlarmInfoEx AlarmTime=\"0\">"
                      "<AlarmTimeStruct Year=\"2010\" Month=\"5\" Day=\"6\" Hour=\"10\" Minute=\"20\" Second=\"30\"/>"
                      "</AlarmInfoEx></AlarmInfoExList>"),
              0);
    ASSERT_EQ(list_.size(), 2u);
    EXPECT_EQ(list_[0].getAlarmTime(), 4'000'000'000u);
    EXPECT_EQ(list_[0].getStructAlarmTime().getYear(), 2096);
    EXPECT_EQ(list_[1].getAlarmTime(), 1'273'141'230u);
    EXPECT_EQ(list_[1].getMinorType(), 1);

    EXPECT_EQ(receive("<AlarmInfoEx/>"), -404);
    EXPECT_EQ(list_.size(), 2u);
    kind_ = 0;
    send(AlarmPeers::frame(10, "a heartbeat"));
    EXPECT_EQ(link.receive(alarm_, list_, kind_), -401);
    EXPECT_EQ(kind_, 0);
}

TEST_F(AlarmSessionLinkTest, LeavesALongListPackedForWhoeverHasTheTime) {
    AlarmSessionLink link(*connection_);
    std::string list = "<AlarmInfoExList>";
    for (int i = 0; i < 10'000; ++i) list += "<AlarmInfoEx/>";
    const std::string command = buildCommand(554, list + "</AlarmInfoExList>" + '\0');
    const std::string packed = writeTransferFrame({}, command, true);
    ASSERT_LT(packed.size(), 10'000U);
    send(packed);
    std::string heard;
    await("a long part", [&] {
        EXPECT_EQ(link.hear(heard, 0), -213);
        return link.hasLongPart();
    });
    EXPECT_EQ(link.hear(heard, 0), 0);
    EXPECT_TRUE(heard == command);
    EXPECT_FALSE(link.hasLongPart());
}

}  // namespace
}  // namespace vexcore
