/*
 * Checks the facade classes by calling them on a simulated device and comparing the requests that
 * arrive there with a written row. The fixture opens one RemoteSystem; expect() compares what was
 * asked since it was last called, so the calls between two of them belong together and appear in
 * their order, joined by a plus sign. The results seen here are -8 for values that are refused
 * before anything is sent, -505 for what the device refuses or for opening twice, and -503 for use
 * without an open session. Which facades can be copied is settled when the test is compiled.
 */
#include <gtest/gtest.h>

#include <array>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/log/DebugPrinter.h"
#include "tests/vexcore/configure/OperationWalk.h"
#include "vexcore/CWMPParam.h"
#include "vexcore/DeviceSecurityParam.h"
#include "vexcore/DeviceSummaryInfo.h"
#include "vexcore/DiskAlarmParamV2.h"
#include "vexcore/IPFilterParam.h"
#include "vexcore/NTPParam.h"
#include "vexcore/NVRRemoteSystem.h"
#include "vexcore/NetworkAlarmParam.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/RemoteDeviceConfigure.h"
#include "vexcore/RemoteDeviceMcuInfo.h"
#include "vexcore/RemoteProtocolConfig.h"
#include "vexcore/RemoteSecurity.h"
#include "vexcore/RemoteSystem.h"
#include "vexcore/RemoteTextFile.h"
#include "vexcore/RemoteUserDefineParamConfigure.h"
#include "vexcore/RemoteYRBProtocolConfigure.h"
#include "vexcore/SMTPParam.h"

namespace vexcore {
namespace {

template <class... Classes>
constexpr bool canAllBeCopied = (std::is_copy_constructible_v<Classes> && ...) &&
                                (std::is_copy_assignable_v<Classes> && ...);
// Stricter than the opposite of canAllBeCopied: with one class that can be copied and one that
// can't, both constants are false, so either assertion would fail.
template <class... Classes>
constexpr bool canNoneBeCopied =
    !(std::is_copy_constructible_v<Classes> || ...) && !(std::is_copy_assignable_v<Classes> || ...);

static_assert(canAllBeCopied<RemoteDeviceCtrl, RemoteHardwareConfigure, RemoteLogManager, RemoteRecordConfigure,
                             RemoteAlarmlinksConfigure, RemoteSnapshotConfigure, RemoteSnapshotTriggerConfigure,
                             RemoteBlindAreaConfigure, RemoteRecordFileManager, RemoteSnapshotFileManager,
                             RemoteDeviceConfigure, RemoteYRBProtocolConfigure>);
static_assert(canNoneBeCopied<RemoteSystem, NVRRemoteSystem, RemoteProtocolConfig, RemoteDeviceMcuInfo, RemoteSecurity,
                              RemoteUserDefineParamConfigure>);

/// A row of requests behind each of which stands a call of a facade.
class Facades : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(system_.open(), 0);
        // Opening must leave nothing that counts as a request, so each test starts with an empty
        // row.
        walk_.expect("");
    }
    // Declared before the facade, which takes its account from it and is destroyed while the
    // device still runs.
    OperationWalk walk_;
    RemoteSystem system_{walk_.getAccount()};
};

TEST_F(Facades, GiveCalendarTimesAsSeconds) {
    EXPECT_EQ(system_.setDeviceTime(2024, 2, 29, 23, 59, 58), 0);
    std::uint16_t year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    EXPECT_EQ(system_.getDeviceTime(year, month, day, hour, minute, second), 0);
    // The 1st of March 2024 begins at second 1709251200 in UTC, and two seconds earlier gives
    // 1709251198. That fits into the low part, so the high part is 0.
    walk_.expect("401/27 1 <DeviceTime High=\"0\" Low=\"1709251198\"/> + 401/27 2");
    EXPECT_EQ(std::tuple(year, month, day, hour, minute, second), std::tuple(2024, 2, 29, 23, 59, 58));
}

TEST_F(Facades, RefuseTimesThatDontExist) {
    using Time = std::array<std::uint16_t, 6>;
    const auto set = [this](const Time& time) {
        // Spreads the six entries of the array over the six parameters, in the order year, month,
        // day, hour, minute, second.
        return std::apply([this](auto... each) { return system_.setDeviceTime(each...); }, time);
    };
    // Each of the first eight has one field out of range, leap years and short months included.
    // The last two are one second before 1970 and second 4294967296, the first that needs more
    // than 32 bits.
    for (const Time& time :
         {Time{2026, 13, 1, 0, 0, 0}, Time{2026, 0, 1, 0, 0, 0}, Time{2026, 2, 29, 0, 0, 0}, Time{2026, 4, 31, 0, 0, 0},
          Time{2026, 1, 0, 0, 0, 0}, Time{2026, 1, 1, 24, 0, 0}, Time{2026, 1, 1, 0, 60, 0}, Time{2026, 1, 1, 0, 0, 60},
          Time{1969, 12, 31, 23, 59, 59}, Time{2106, 2, 7, 6, 28, 16}}) {
        EXPECT_EQ(set(time), -8) << testing::PrintToString(time);
    }
    walk_.expect("");
    // Second 0, the leap day of a year divisible by 400, and 4294967295, the last second that 32
    // bits hold.
    for (const Time& time : {Time{1970, 1, 1, 0, 0, 0}, Time{2000, 2, 29, 0, 0, 0}, Time{2106, 2, 7, 6, 28, 15}}) {
        EXPECT_EQ(set(time), 0) << testing::PrintToString(time);
    }
}

TEST_F(Facades, TellWhatADeviceRefused) {
    // Static because the sink captures nothing and can still reach it.
    static std::string told;
    auto& print = quenor::DebugPrintSettings::instance();
    print.setLevel(1);
    print.setSink([](const char* text) { told += text; });
    walk_.tell("401/14 result=-505");
    NTPParam ntp;
    EXPECT_EQ(system_.getNTPParam(1, ntp), -505);
    // The same rule without a result lifts the refusal.
    walk_.tell("401/14");
    EXPECT_EQ(system_.getNTPParam(1, ntp), 0);
    // The print settings belong to the process, so later tests would otherwise print into this
    // text.
    print.setSink(nullptr);
    print.setLevel(0);
    // One line only: the call that succeeded has printed nothing.
    EXPECT_EQ(told, "NTPParam: -505\n");
}

TEST_F(Facades, RefuseWhatNoDeviceTakes) {
    DiskAlarmParamV2 disk;
    NetworkAlarmParam network;
    // The values just outside the accepted range of 10 to 86,400; its two ends are tried below.
    for (const int interval : {9, 86'401}) {
        disk.setInterval(interval);
        network.setInterval(interval);
        EXPECT_EQ(system_.setDiskAlarmParamV2(disk), -8);
        EXPECT_EQ(system_.setNetworkAlarmParam(network), -8);
    }
    IPFilterParam filter;
    filter.setFilterType(3);
    EXPECT_EQ(system_.setIPFilterParam(filter), -8);
    // A parameter in which nothing was set is refused as well.
    EXPECT_EQ(system_.setDeviceSecurityParam(DeviceSecurityParam()), -8);
    walk_.expect("");
    for (const int interval : {10, 86'400}) {
        disk.setInterval(interval);
        EXPECT_EQ(system_.setDiskAlarmParamV2(disk), 0);
    }
}

TEST_F(Facades, LockAndUnlock) {
    RecordInfo record;
    record.setCameraId(1);
    EXPECT_EQ(system_.lockRecord(record), 0);
    EXPECT_EQ(system_.unlockRecord(record), 0);
    // Both operations use the same command and differ only in the flag, which the facade sets and
    // the caller doesn't.
    walk_.expect(
        "737 <RecordInfoList><RecordInfo LockFile=\"true\"/></RecordInfoList> + "
        "737 <RecordInfoList><RecordInfo LockFile=\"false\"/></RecordInfoList>");
}

TEST_F(Facades, SpeakToRecordersInTheirForm) {
    NVRRemoteSystem recorder(walk_.getAccount());
    ASSERT_EQ(recorder.open(), 0);
    NTPParam ntp;
    EXPECT_EQ(system_.getNTPParam(1, ntp), 0);
    EXPECT_EQ(recorder.getNTPParam(1, ntp), 0);
    EXPECT_EQ(system_.formatDiskEx("SDCard"), 0);
    EXPECT_EQ(recorder.formatDiskEx("SDCard"), 0);
    // The same two calls give different requests: the recorder asks with xml in its question and
    // formats with file system type 4 instead of 1.
    walk_.expect(
        "401/14 2 IPProtoVer=1 + 401/14 2 xml IPProtoVer=1 + 609 <DiskFormatCommand DiskFileSystemType=\"1\"/> + "
        "609 <DiskFormatCommand DiskFileSystemType=\"4\"/>");
}

TEST_F(Facades, OpenAgainAfterClosing) {
    // A second opening is refused; closing has to come first.
    EXPECT_EQ(system_.open(), -505);
    system_.close();
    NTPParam ntp;
    EXPECT_EQ(system_.getNTPParam(1, ntp), -503);
    DeviceSummaryInfo info;
    EXPECT_EQ(system_.getSystemInfo(info), 0);  // anybody may ask
    EXPECT_STREQ(info.getDeviceId(), "SIM-0001");
    EXPECT_EQ(system_.open(), 0);
    EXPECT_EQ(system_.getNTPParam(1, ntp), 0);
}

TEST_F(Facades, StayOpenWhereTheyAreMovedTo) {
    // No room is reserved, so the vectors move their open elements to new memory while they grow
    // to five. No session may be lost by that.
    std::vector<RemoteSystem> systems;
    std::vector<RemoteHardwareConfigure> parts;
    for (int i = 0; i < 5; ++i) {
        RemoteSystem system(walk_.getAccount());
        EXPECT_EQ(system.open(), 0);
        systems.push_back(std::move(system));
        EXPECT_EQ(parts.emplace_back(walk_.getAccount()).open(), 0);
    }
    NTPParam ntp;
    for (RemoteSystem& system : systems) EXPECT_EQ(system.getNTPParam(1, ntp), 0);
    for (RemoteHardwareConfigure& part : parts) EXPECT_EQ(part.getNTPParam(1, ntp), 0);

    RemoteSystem last = std::move(systems.front());
    // What was moved from behaves like a closed facade instead of sharing the session with its
    // successor.
    EXPECT_EQ(systems.front().getNTPParam(1, ntp), -503);
    EXPECT_EQ(last.getNTPParam(1, ntp), 0);
}

TEST_F(Facades, TakeAnotherDeviceWhenTheyOpenAgain) {
    DeviceInfoEx other = walk_.getAccount();
    other.setDeviceID("SIM-0002");
    // The session that is already open has to outlive this; the new account counts from the next
    // opening.
    system_.setDeviceInfo(other);
    NTPParam ntp;
    EXPECT_EQ(system_.getNTPParam(1, ntp), 0);
    walk_.expect("401/14 2 IPProtoVer=1");  // with the id of the device that it is open for
}

TEST_F(Facades, WaitLongerForWhatTakesLong) {
    // A third of the delay set below, so these calls succeed only if they wait longer than the
    // general limit.
    system_.setTimeout(200);
    for (const char* rule : {"413 delay=600", "603 delay=600", "609 delay=600"}) walk_.tell(rule);
    int state = 0;
    EXPECT_EQ(system_.testSMTP(SMTPParam(), state), 0);
    EXPECT_EQ(system_.formatDisk(), 0);
    EXPECT_EQ(system_.formatDiskEx("SDCard"), 0);
}

TEST_F(Facades, FillAnEmptyProtocolFile) {
    RemoteTextFile file(walk_.getAccount());
    ASSERT_EQ(file.open("ThirdProtocolConfigure.xml"), 0);
    RemoteYRBProtocolConfigure protocols(walk_.getAccount());
    CWMPParam param;
    // Neither text has a root element. Reading one fails with -513, but writing into it must
    // produce a file that can be read again.
    for (const char* text : {"\n", "\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"}) {
        ASSERT_EQ(file.write(text), 0);
        EXPECT_EQ(protocols.getCWMPParam(param), -513) << text;
        EXPECT_EQ(protocols.setCWMPParam(param), 0) << text;
        EXPECT_EQ(protocols.getCWMPParam(param), 0) << text;
    }
    ASSERT_EQ(file.write("<?xml version=\"1.0\"?><Third"), 0);
    EXPECT_EQ(protocols.setCWMPParam(param), -502) << "what is damaged isn't written over";
}

TEST_F(Facades, AskOlderDevicesInTheOlderWay) {
    // Once this request is refused, the summary must still be obtained in another way, and the
    // caller sees no error.
    walk_.tell("401/106 result=-401");
    DeviceSummaryInfo info;
    EXPECT_EQ(system_.getSystemInfo(info), 0);
    EXPECT_STREQ(info.getDeviceId(), "SIM-0001");
}

}  // namespace
}  // namespace vexcore
