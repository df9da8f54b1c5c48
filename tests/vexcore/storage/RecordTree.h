#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <sstream>

#include "tests/TempFolder.h"
#include "tests/TestFolder.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/storage/RecordWriter.h"

namespace vexcore {

/// What the independent reader of recordings says about a tree.
inline std::string runRecords(const std::string& command, const std::string& root) {
    const std::string line =
        "python3 -B '" + testFolder() + "/vexcore/storage/records.py' " + command + " '" + root + "'";
    std::string output;
    char part[4096];
    FILE* reader = popen(line.c_str(), "r");
    for (std::size_t n; (n = std::fread(part, 1, sizeof part, reader)) > 0;) output.append(part, n);
    EXPECT_TRUE(pclose(reader) == 0 || command == "check") << output;
    return output;
}

/// A disk of its own with a camera that is recorded onto it. The independent reader checks it at the end.
class RecordTree : public testing::Test {
protected:
    static constexpr std::int64_t Noon = 1'704'110'400;  // 2024-01-01 12:00:00

    RecordTree() { EXPECT_EQ(disk_->check(), Disk::Usable); }
    void TearDown() override { EXPECT_EQ(runRecords("check", disk_->root()), "\n"); }

    RecordPlace place(std::int64_t time, int number = -1) const {
        RecordPlace place{disk_, {disk_->root(), source_, dayName(time)}, {}, 8 << 20, true, {}};
        place.head = {recordFileName(source_, time, number), time, 8, 0, 640, 480, 1, 3};
        return place;
    }
    /// A file that waits to be recorded into, as a pool gives it.
    RecordPlace prepared(std::int64_t time) const {
        RecordPlace next = place(time);
        EXPECT_TRUE(disk_->makeFolder(next.day.folder()) && disk_->clear(next.path(), next.sizeLimit));
        EXPECT_TRUE(DayIndex::of(disk_, next.day)->create());
        return next;
    }

    const TempFolder folder_;
    const std::shared_ptr<LocalDisk> disk_ = std::make_shared<LocalDisk>(folder_ / "");
    const std::string source_ = "dev_1_10.0.0.5_3";
};

}  // namespace vexcore
