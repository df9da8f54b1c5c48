#include "vexcore/archive/IndexCodec.h"

#include <gtest/gtest.h>

#include "tests/vexcore/storage/RecordTree.h"

using namespace vexcore;

namespace {

Bytes bytesOfText(const std::string& text) { return bytesOf(text.data(), text.size()); }

IndexItem item(int time, int duration, bool key, int packets) {
    IndexItem made;
    made.time = time;
    made.duration = duration;
    made.isKey = key;
    made.size = packets * 188;
    return made;
}

}  // namespace

TEST(IndexCodec, WritesTheKnownHead) {
    const IndexHead head{"00001-dev1_10.0.0.5_1_20240101052800.ts", 1'704'086'880, 8, 0, 1920, 1080, 7, 3};
    const std::string bytes = encodeIndexHead(head);
    ASSERT_EQ(bytes.size(), 68 + 8);
    EXPECT_EQ(bytes.substr(68), std::string("\xF1\xE0\x44\x00\x85\xAE\x11\xEE", 8));
    const auto entries = parseIndex(bytesOfText(bytes));
    ASSERT_EQ(entries.size(), 1);
    EXPECT_EQ(entries[0].head.fileName, head.fileName);
    EXPECT_EQ(entries[0].head.beginTime, head.beginTime);
    EXPECT_EQ(entries[0].head.stream.width, 1920);
    EXPECT_FALSE(entries[0].isBroken);
    EXPECT_EQ(encodeIndexHead({std::string(230, 'x')}), "");
}

TEST(IndexCodec, KeepsMarksOutOfFrames) {
    for (const std::string& payload :
         {std::string("\0\0\0\1", 4), std::string("\0\0\0\3", 4), std::string("\0\0\0\0\2x", 6),
          std::string("\0\0\0\3\3\0\0\0\0\0", 10), std::string(9, '\0'), std::string("a,b")}) {
        const std::string frame = encodeIndexFrame(payload);
        EXPECT_EQ(indexFrameLength(bytesOfText(frame + "\xFF\xFF")), frame.size());
        EXPECT_EQ(indexFramePayload(bytesOfText(frame)), payload);
    }
    EXPECT_EQ(encodeIndexFrame(std::string("\0\0\0\1", 4)), std::string("\0\0\0\1\0\0\0\3\1\0\0\0\2", 13));
}

TEST(IndexCodec, WritesItemsAsTheyAreKnown) {
    AlarmMarks alarms;
    alarms.add(6, 34);
    alarms.add(1, 2);
    IndexItem alarmed = item(20, 5, true, 2);
    alarmed.isLocked = true;
    alarmed.alarms = alarms;
    EXPECT_EQ(encodeIndexItem(item(14, 1, true, 10), 14, false), std::string("\xE5\x01\x0A\x00", 4));
    EXPECT_EQ(encodeIndexItem(alarmed, 20, true),
              std::string("\xF0\x14\x00\x00\xEF\x0C\x02\x00\xF2\x02\x00\x00\xF2\x00\x20\x00", 16));
}

TEST(IndexCodec, ReadsAllVersions) {
    const TempFolder folder;
    runRecords("make", folder / "");
    for (int version = 0; version < 4; ++version) {
        std::ifstream file(folder / std::to_string(version) +
                           "/record/old_10.0.0.5_1/2024-01-01/old_10.0.0.5_1_2024-01-01.index");
        const std::string bytes{std::istreambuf_iterator<char>(file), {}};
        ASSERT_EQ(bytes.size(), 512 << 10);
        const auto entries = parseIndex(bytesOfText(bytes));
        ASSERT_EQ(entries.size(), 1) << version;
        const IndexEntry& entry = entries[0];
        ASSERT_EQ(entry.items.size(), 4) << version;
        EXPECT_FALSE(entry.isBroken) << version;
        EXPECT_TRUE(entry.isClosed()) << version;
        EXPECT_EQ(entry.dataSize(), 100 * 188) << version;
        EXPECT_EQ(entry.items[2].time, 23);
        EXPECT_EQ(entry.items[2].offset, 30 * 188);
        EXPECT_TRUE(entry.items[2].isLocked && entry.items[2].isKey && !entry.items[3].isLocked);
        EXPECT_EQ(entry.endTime() - entry.head.beginTime, 25);
    }
}

TEST(IndexCodec, ReadsOnBehindWhatIsBroken) {
    const std::string first = encodeIndexHead({"a", 100}) + encodeIndexItem(item(0, 1, true, 5), 0, false);
    const std::string second = encodeIndexHead({"b", 200}) + encodeIndexItem(item(0, 1, true, 7), 0, false);
    const std::string hole(40, '\xFF');
    std::string damaged = first;
    damaged[damaged.size() - 3] = 0x04;  // says that alarms follow
    for (const std::string& start : {std::string(), hole, first, damaged, first.substr(0, 20), first + hole}) {
        const std::string index = start + second + hole;
        const auto entries = parseIndex(bytesOfText(index));
        ASSERT_FALSE(entries.empty());
        EXPECT_EQ(entries.back().head.fileName, "b");
        EXPECT_EQ(entries.back().dataSize(), 7 * 188);
        EXPECT_FALSE(entries.back().isClosed());
        EXPECT_EQ(endOfIndex(bytesOfText(index)), start.size() + second.size());
    }
    EXPECT_TRUE(parseIndex(bytesOfText(damaged + second))[0].isBroken);
    // Whoever deletes or plays a file relies on it that the file lies in the folder of its index.
    for (const char* name : {"../../gate_1/2024-01-01/a.ts", "/a.ts", "..", ""}) {
        EXPECT_EQ(parseIndex(bytesOfText(encodeIndexHead({name, 100}) + second)).size(), 1) << name;
    }
    // Others reckon with its time.
    for (const std::int64_t time : {INT64_MIN, std::int64_t{-1}, std::int64_t{UINT32_MAX} + 1, INT64_MAX}) {
        EXPECT_EQ(parseIndex(bytesOfText(encodeIndexHead({"a", time}) + second)).size(), 1) << time;
    }
    EXPECT_EQ(endOfIndex(bytesOfText(hole)), 0);
}

TEST(IndexCodec, HoldsAgainstAnyBytes) {
    const std::string good = encodeIndexHead({"a,b", 100}) + encodeIndexItem(item(0, 1, true, 5), 0, false) +
                             encodeIndexItem(item(20, 1, true, 5), 20, true) + encodeIndexHead({"c", 300});
    std::uint32_t random = 1;
    for (int round = 0; round < 20'000; ++round) {
        std::string bytes = good;
        for (int i = 0; i < 3; ++i) {
            random = random * 1'664'525 + 1'013'904'223;
            bytes[(random >> 8) % bytes.size()] = static_cast<char>(random >> 24);
        }
        bytes.resize((random >> 4) % (bytes.size() + 1));
        const std::vector<std::uint8_t> exact(bytes.begin(), bytes.end());
        for (const IndexEntry& entry : parseIndex(exact)) EXPECT_LE(entry.end, exact.size());
    }
}

TEST(AlarmMarks, ReadBlocksInEitherOrder) {
    const std::uint8_t swapped[] = {0xF2, 0x00, 0x20, 0x00, 0xF2, 0x02, 0x00, 0x00};
    AlarmMarks marks;
    ASSERT_TRUE(marks.parse(0x0C, swapped));
    EXPECT_TRUE(marks.contains(6, 34) && marks.contains(1, 2) && !marks.contains(1, 1));
    EXPECT_TRUE(marks.containsAny({}) && marks.containsAny({{3, 3}, {1, 2}}) && !marks.containsAny({{1, 3}}));
    const std::uint8_t wrong[] = {0xF1, 0, 0, 0};
    EXPECT_FALSE(marks.parse(0x80, wrong));
    AlarmMarks unknown;
    unknown.add(1, 7);
    unknown.add(3, 1);
    EXPECT_EQ(unknown.typeByte(), 0);
    EXPECT_EQ(AlarmMarks().typeByte(), 1);
    EXPECT_FALSE(unknown.containsAny({}));
}
