#include "vexcore/RecordQueryResult.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "vexcore/domain/TimeForms.h"

namespace vexcore {
namespace {

struct Span {
    std::uint32_t begin, end;
    bool isLocked;
    std::uint64_t length;

    bool operator==(const Span&) const = default;
};

std::ostream& operator<<(std::ostream& out, const Span& span) {
    return out << span.begin << '-' << span.end << (span.isLocked ? " locked" : "") << ' ' << span.length;
}

std::vector<RecordTimeSegment> segments(const std::vector<Span>& spans) {
    std::vector<RecordTimeSegment> made;
    for (const Span& span : spans) made.emplace_back(span.begin, span.end, span.isLocked, span.length, false);
    return made;
}

std::vector<Span> spans(const RecordQueryResult& result) {
    std::vector<Span> found;
    for (const RecordTimeSegment& segment : result.getRecordTimeSegment())
        found.push_back({segment.getRecordBeginTime(), segment.getRecordEndTime(), segment.getRecordLockFlag(),
                         segment.getRecordDataLength()});
    return found;
}

TEST(RecordQueryResult, JoinsTheFirstSpanOfTheNextDay) {
    const struct {
        const char* what;
        std::vector<Span> day, next, expected;
    } cases[] = {
        {"nothing", {{1, 9, false, 1}}, {}, {{1, 9, false, 1}}},
        {"into nothing", {}, {{1, 9, false, 1}}, {{1, 9, false, 1}}},
        {"two seconds later", {{1, 98, false, 1}}, {{100, 200, false, 2}}, {{1, 200, false, 3}}},
        {"three seconds later", {{1, 97, false, 1}}, {{100, 200, false, 2}}, {{1, 97, false, 1}, {100, 200, false, 2}}},
        {"other flags beside it", {{1, 98, true, 1}}, {{100, 200, false, 2}}, {{1, 98, true, 1}, {100, 200, false, 2}}},
        {"other flags below it", {{1, 150, true, 1}}, {{100, 200, false, 2}}, {{1, 200, false, 3}}},
        {"before another", {{100, 200, true, 1}}, {{50, 99, false, 2}}, {{50, 99, false, 2}, {100, 200, true, 1}}},
        {"over several",
         {{1, 9, false, 1}, {20, 30, true, 1}, {40, 50, false, 1}},
         {{10, 45, false, 1}},
         {{1, 50, false, 4}}},
        {"only the first",
         {{1, 98, false, 1}},
         {{100, 200, false, 1}, {201, 300, false, 1}},
         {{1, 200, false, 2}, {201, 300, false, 1}}},
    };
    for (const auto& [what, day, next, expected] : cases) {
        RecordQueryResult result;
        result.setRecordTimeSegment(segments(day));
        result.addNextDateSegmentList(segments(next));
        EXPECT_EQ(spans(result), expected) << what;
    }
}

TEST(RecordQueryResult, StaysInOrder) {
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        RecordQueryResult result;
        for (int i = 0; i < 8; ++i) {
            const auto begin = static_cast<std::uint32_t>(100 + random() % 100);
            const auto length = static_cast<std::uint32_t>(random() % 20);
            result.addNextDateSegmentList(segments({{begin, begin + length, random() % 2 == 0, 1}}));
        }
        EXPECT_TRUE(std::ranges::is_sorted(result.getRecordTimeSegment(), {}, &RecordTimeSegment::getRecordBeginTime));
    }
}

TEST(TimeForms, GiveEachOther) {
    TimeStruct time;
    std::uint32_t seconds = 1299215167;
    syncTimeWithTimeStruct(seconds, time);
    TimeStruct expected;
    expected.setYear(2011);
    expected.setMonth(3);
    expected.setDay(4);
    expected.setHour(5);
    expected.setMinute(6);
    expected.setSecond(7);
    EXPECT_EQ(time, expected);

    seconds = 0;
    syncTimeWithTimeStruct(seconds, time);
    EXPECT_EQ(seconds, 1299215167u);

    seconds = 5;  // both are given
    syncTimeWithTimeStruct(seconds, time);
    EXPECT_EQ(seconds, 5u);
    EXPECT_EQ(time, expected);

    seconds = 0;
    time.setYear(1969);
    syncTimeWithTimeStruct(seconds, time);
    EXPECT_EQ(seconds, 0u);
    EXPECT_EQ(time.getYear(), 1969);
}

}  // namespace
}  // namespace vexcore
