#include <gtest/gtest.h>

#include <string>

#include "tests/vexcore/configure/OperationWalk.h"
#include "vexcore/RecordPolicy.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/RemoteRecordConfigure.h"
#include "vexcore/RemoteRecordFileManager.h"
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
    walk.expect("");

    EXPECT_EQ(records.deleteRecordFile(std::string(513, 'a').c_str()), -10);
    EXPECT_EQ(records.deleteRecordFile(nullptr), -4);
    EXPECT_EQ(records.deleteFtpRecordFile({"gate-1.ts", std::string(513, 'a')}), -10);
    EXPECT_EQ(records.deleteFtpRecordFile({}), -4);
    EXPECT_EQ(pictures.deleteSnapshotFileList({}), -4);
    EXPECT_EQ(pictures.deleteSnapshotFile("holiday.jpg"), -8);
    EXPECT_EQ(pictures.deleteSnapshotFile(std::string(40, 'a') + "_192.0.2.10_2_20240517134530250_1.jpg"), -8);
    EXPECT_EQ(settings.setRecordFileHead(std::string(129, 'a').c_str()), -10);
    EXPECT_EQ(settings.setRecordPolicy(std::string(33, 'a').c_str(), 1, RecordPolicy()), -10);
    EXPECT_EQ(settings.setRecordPolicy(nullptr, 1, RecordPolicy()), -4);
    EXPECT_EQ(hardware.setDeviceId(std::string(33, 'a').c_str()), -10);
    walk.expect("");

    EXPECT_EQ(settings.setRecordFileHead(std::string(128, 'a').c_str()), 0);
    EXPECT_LT(records.deleteRecordFile(std::string(512, 'a').c_str()), 0);  // it has no such file
    walk.expect("401/49 1 <RecordFileHead Text=\"" + std::string(128, 'a') + "\"/> + 664 <CheckFileValidity Name=\"" +
                std::string(512, 'a') + "\"/>");
}

}  // namespace
}  // namespace vexcore
