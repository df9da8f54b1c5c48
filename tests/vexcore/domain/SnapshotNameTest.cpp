/*
 * Checks the file names of snapshots, which join device ID, address, camera, time and policy type
 * by underscores. parse() gives the parts or nothing, and toString() joins them again.
 */
#include "vexcore/domain/SnapshotName.h"

#include <gtest/gtest.h>

namespace vexcore {
namespace {

TEST(SnapshotName, IsReadFromItsEnd) {
    // The device ID may hold underscores itself, so the last four parts are split off from the end
    // and the rest, "my_door", is the ID.
    const auto name = SnapshotName::parse("my_door_10.0.0.7_2_20240131235959089_6.jpg");
    ASSERT_TRUE(name);
    EXPECT_EQ(name->deviceId, "my_door");
    EXPECT_EQ(name->deviceIp, "10.0.0.7");
    EXPECT_EQ(name->camera, 2);
    // Milliseconds since 1970, with the digits taken as UTC: 2024-01-31 23:59:59.089 is 911 ms
    // before 1'706'745'600'000.
    EXPECT_EQ(name->time, 1'706'745'599'089);
    EXPECT_EQ(name->policyType, 6);
    EXPECT_TRUE(SnapshotName::parse("my_door_10.0.0.7_2_20240131235959089_6.png"));
    EXPECT_EQ(name->toString(), "my_door_10.0.0.7_2_20240131235959089_6.jpg");
}

TEST(SnapshotName, HasNoOtherForm) {
    // The time must have exactly 17 digits, so 16, 18 and a letter at the end all fail. The camera
    // 4294967298 is 2^32 + 2 and must be refused, not wrapped round to 2.
    for (const char* name :
         {"", "holiday.jpg", "10.0.0.7_2_20240131235959089_1.jpg", "_10.0.0.7_2_20240131235959089_1.jpg",
          "gate_10.0.0.7_-2_20240131235959089_1.jpg", "gate_10.0.0.7_2_2024013123595908_1.jpg",
          "gate_10.0.0.7_2_202401312359590890_1.jpg", "gate_10.0.0.7_2_2024013123595908x_1.jpg",
          "gate_10.0.0.7_2_20240131235959089_.jpg", "gate_10.0.0.7_4294967298_20240131235959089_1.jpg"})
        EXPECT_FALSE(SnapshotName::parse(name)) << name;
}

}  // namespace
}  // namespace vexcore
