#include <gtest/gtest.h>

#include <string>

#include "tests/vexcore/configure/OperationWalk.h"
#include "vexcore/RecordPolicy.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/RemoteRecordConfigure.h"
#include "vexcore/RemoteRecordFileManager.h"
#include "vexcore/RemoteSecurity.h"
#include "vexcore/RemoteSnapshotFileManager.h"

namespace vexcore {
namespace {

/// A name that is cut would be another file's.
TEST(RefusedNames, NothingIsAskedOrDeletedByThem) {
    OperationWalk walk;
    RemoteRecordFileManager records(walk.getAccount());
    ASSERT_EQ(records.open(), 0);
    RemoteSnapshotFileManager pictures(walk.getAccount());
    pictures.setTransfer(records);
    RemoteRecordConfigure settings(walk.getAccount());
    settings.setTransfer(records);
    RemoteHardwareConfigure hardware(walk.getAccount());
    hardware.setTransfer(records);
    RemoteSecurity security(walk.getAccount());
    security.setTransfer(records);
    walk.expect("");

    EXPECT_EQ(records.deleteRecordFile(std::string(513, 'a').c_str()), -10);
    EXPECT_EQ(records.deleteRecordFile(nullptr), -4);
    EXPECT_EQ(records.deleteFtpRecordFile({"gate-1.ts", std::string(513, 'a')}), -10);
    EXPECT_EQ(records.deleteFtpRecordFile({}), -4);
    EXPECT_EQ(pictures.deleteSnapshotFileList({}), -4);
    EXPECT_EQ(pictures.deleteSnapshotFile(nullptr), -4);
    EXPECT_EQ(pictures.deleteSnapshotFile(std::string(100'000, 'a')), -8);
    EXPECT_EQ(settings.setRecordFileHead(std::string(129, 'a').c_str()), -10);
    EXPECT_EQ(settings.setRecordPolicy(std::string(33, 'a').c_str(), 1, RecordPolicy()), -10);
    EXPECT_EQ(settings.setRecordPolicy(nullptr, 1, RecordPolicy()), -4);
    EXPECT_EQ(hardware.setDeviceId(std::string(33, 'a').c_str()), -10);
    EXPECT_EQ(security.changePassword("secret", std::string(21, 'a').c_str()), -10);
    walk.expect("");

    EXPECT_EQ(settings.setRecordFileHead(std::string(128, 'a').c_str()), 0);
    EXPECT_LT(records.deleteRecordFile(std::string(512, 'a').c_str()), 0);  // it has no such file
    walk.expect("401/49 1 <RecordFileHead Text=\"" + std::string(128, 'a') + "\"/> + 664 <CheckFileValidity Name=\"" +
                std::string(512, 'a') + "\"/>");
}

/// One that says nothing of its picture doesn't keep the others of its list from being deleted.
TEST(RefusedNames, PicturesMayHaveAnyName) {
    OperationWalk walk;
    RemoteSnapshotFileManager pictures(walk.getAccount());
    EXPECT_EQ(pictures.deleteSnapshotFile("holiday.jpg"), -4);
    ASSERT_EQ(pictures.open(), 0);
    walk.expect("");
    const std::string usual = "my_door_192.0.2.10_2_20240517134530250_1.jpg";
    EXPECT_EQ(pictures.deleteSnapshotFileList({"holiday.jpg", usual}), 0);
    walk.expect(
        "729 <SnapshotFileList><DeviceInfo deviceId=\"\" deviceIp=\"\" CameraId=\"0\"><SnapshotFile/></DeviceInfo>"
        "<DeviceInfo deviceId=\"my_door\" deviceIp=\"192.0.2.10\" CameraId=\"2\">"
        "<SnapshotFile snapshotPolicyType=\"1\"/></DeviceInfo></SnapshotFileList>");
}

}  // namespace
}  // namespace vexcore
