#include "vexcore/archive/DayIndex.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/TempFolder.h"
#include "vexcore/disks/LocalDisk.h"

using namespace vexcore;

/// What was deleted looks like the empty room behind all entries.
TEST(DayIndex, KnowsItsFilesHoweverMuchWasDeletedBetweenThem) {
    const TempFolder folder;
    const std::string path = folder / "day.index";
    std::string bytes = encodeIndexHead({.fileName = "first"});
    for (const auto& [name, place] : {std::pair{"second", 100'000}, std::pair{"third", 450'000}}) {
        bytes.resize(place, '\xFF');
        bytes += encodeIndexHead({.fileName = name});
    }
    bytes.resize(DayIndex::FreshLength, '\xFF');
    std::ofstream(path) << bytes;
    DayIndex index(std::make_shared<LocalDisk>(folder / ""), path);
    EXPECT_LT(index.read({"first"})->size(), 3);
    EXPECT_EQ(index.read({"first", "second"})->at(1).head.fileName, "second");
    EXPECT_EQ(index.read({"first", "third"})->size(), 3);
    EXPECT_EQ(index.read({"first", "missing"})->size(), 3);
    EXPECT_EQ(index.read()->size(), 3);
}
