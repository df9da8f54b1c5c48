#include "vexcore/central/AlarmConnections.h"

#include <gmock/gmock.h>

#include "tests/Await.h"
#include "tests/vexcore/central/AlarmPeers.h"

namespace vexcore {
namespace {

/// The device loses its power as soon as its first alarm is read.
class Receiver : public AlarmReceiver {
public:
    explicit Receiver(AlarmPeers& peers) : peers_(peers) {}

    void takeAlarm(Device, const AlarmInfo& alarm) override {
        if (codes.empty()) peers_.set(0, AlarmPeers::Manner::absent);
        codes.push_back(alarm.getAlarmData().getAlarmCode());
    }
    void takeAlarm(Device, const AlarmInfoEx&) override {}
    void takeState(Device, const DeviceInfoEx&, int code) override {
        if (code != 0) lost.set_value();
    }

    std::vector<int> codes;  // the serving thread's, until the device is lost
    std::promise<void> lost;

private:
    AlarmPeers& peers_;
};

TEST(AlarmConnections, TellWhatADeviceHadSaidBeforeItLeft) {
    AlarmPeers peers(1);
    Receiver receiver(peers);
    Reception reception("Alarms", 100);
    AlarmConnections connections(reception, receiver);
    std::string alarms;
    for (int code = 1; code <= 5; ++code) alarms += AlarmPeers::alarm(0, code);
    peers.send(0, alarms);
    ASSERT_EQ(connections.add(peers.account(0)), 0);
    ASSERT_EQ(reception.open([] { return 0; }, [&] { connections.serve(); }), 0);
    await("the loss of the device", receiver.lost.get_future());
    reception.close();
    EXPECT_THAT(receiver.codes, testing::ElementsAre(1, 2, 3, 4, 5));
}

}  // namespace
}  // namespace vexcore
