#include "vexcore/storage/LockedDays.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "tests/vexcore/storage/RecordTree.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;

/// Cameras wait for the answer, and each look at a day may take the disk ten milliseconds.
TEST(LockedDays, LookAtAFewAtATimeAndMissNone) {
    struct CountingDisk : LocalDisk {
        using LocalDisk::LocalDisk;
        using LocalDisk::presenceOf;
        Presence presenceOf(const std::string& path, quenor::FileState& state) override {
            ++questions;
            return LocalDisk::presenceOf(path, state);
        }
        int questions = 0;
    };
    const auto changeBefore = [](const RecordDay& day, int hours) {
        const auto now = std::filesystem::file_time_type::clock::now();
        std::filesystem::last_write_time(day.index(), now - std::chrono::hours(hours));
    };
    const TempFolder folder;
    CountingDisk disk(folder / "");
    LockedDays locked;
    std::vector<RecordDay> days;
    for (int camera = 1; camera <= 200; ++camera) {
        const RecordDay& day = days.emplace_back(disk.root(), "gate_10.0.0.5_" + std::to_string(camera), "2024-01-01");
        std::filesystem::create_directories(day.folder());
        std::ofstream(day.index()).put('x');
        std::ofstream(day.lockMark()).put('x');
        changeBefore(day, 2);
        locked.add(disk, day);
    }
    for (const int changed : {199, 0, 100}) {
        changeBefore(days[changed], 1);
        std::vector<RecordDay> found;
        int looks = 0;
        for (; found.empty() && looks < 100; ++looks) {
            disk.questions = 0;
            found = locked.takeChanged(disk);
            EXPECT_LE(disk.questions, 150);
        }
        EXPECT_EQ(found, std::vector{days[changed]}) << looks;
    }
}
