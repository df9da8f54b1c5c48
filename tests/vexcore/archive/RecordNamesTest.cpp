#include "vexcore/archive/RecordNames.h"

#include <gtest/gtest.h>

using namespace vexcore;

TEST(RecordNames, LeadToTheSourceAndBack) {
    for (const RecordSource& source : {RecordSource{"dev1", "10.0.0.5", 3},
                                       {"gate_2,north", "", 1},
                                       {"12345-x", "::1", 9},
                                       {"gate_move", "10.0.0.5", 1},
                                       {std::string(32, 'x'), std::string(39, 'f'), 255}}) {
        const std::string folder = sourceFolderName(source);
        RecordSource expected = source;
        std::replace(expected.deviceIp.begin(), expected.deviceIp.end(), ':', '-');
        EXPECT_EQ(parseSourceFolder(folder), expected) << folder;
        for (const int number : {-1, 0, 12, 123456}) {
            const std::string name = recordFileName(folder, 1'704'086'880, number);
            const auto parsed = parseRecordFileName(name, folder);
            ASSERT_TRUE(parsed) << name;
            EXPECT_EQ(parsed->source, expected) << name;
            EXPECT_EQ(parsed->beginTime, 1'704'086'880) << name;
            EXPECT_EQ(parsed->number, number) << name;
        }
    }
    EXPECT_EQ(recordFileName("dev1_10.0.0.5_1", 1'704'086'880, 1), "00001-dev1_10.0.0.5_1_20240101052800.ts");
}

TEST(RecordNames, NeverLeaveTheirFolder) {
    for (const char* part : {"..", ".", "a/b", "a\\b", "a\nDELE x", "/etc"}) {
        EXPECT_EQ(sourceFolderName({part, "10.0.0.5", 1}), "") << part;
        EXPECT_EQ(sourceFolderName({"dev", part, 1}), "") << part;
    }
    for (const char* name : {"", "dev_1.2.3.4", "dev_1.2.3.4_x", "dev_1.2.3.4_1_move", "../x_1.2.3.4_1",
                             "a_b_4294967297", "empty", "recycleBin"}) {
        EXPECT_FALSE(parseSourceFolder(name)) << name;
    }
    for (const char* name :
         {"..\\..\\x_1_1_20240101000000.ts", "../x_1_1_20240101000000.ts", "dev_1_1_2024010100000.ts",
          "dev_1_1_20240101000000.mp4", "dev_1_20240101000000.ts", "dev_1_1_20240101000000.ts&"}) {
        EXPECT_FALSE(parseRecordFileName(name)) << name;
    }
    EXPECT_TRUE(parseRecordFileName("dev_1_1_20240101000000.ts7"));
    EXPECT_FALSE(parseRecordFileName("dev_1_1_20240101000000.ts", "other_1_1"));
}

TEST(RecordNames, TellClearedFoldersFromNamesThatEndAlike) {
    EXPECT_TRUE(parseClearedFolder("dev_1.2.3.4_1_move"));
    EXPECT_FALSE(parseClearedFolder("gate_move"));
    EXPECT_EQ((RecordDay{"/r", "dev_1.2.3.4_1_move", "2024-01-01"}).index(),
              "/r/record/dev_1.2.3.4_1_move/2024-01-01/dev_1.2.3.4_1_2024-01-01.index");
}

TEST(RecordNames, NameDays) {
    EXPECT_EQ(dayName(1'704'086'880), "2024-01-01");
    EXPECT_EQ(parseDayName("2024-01-01"), 1'704'067'200);
    for (const char* name : {"2024-13-45", "2024-02-30", "2024-1-01", "record.lock", "2024-01-01x"}) {
        EXPECT_FALSE(parseDayName(name)) << name;
    }
}
