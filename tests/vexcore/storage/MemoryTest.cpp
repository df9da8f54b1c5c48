#include <memory>

#include "tests/RefusedMemory.h"
#include "tests/vexcore/storage/RecordTree.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/archive/RecordRepair.h"

namespace vexcore {
namespace {

using MemoryTest = RecordTree;

/// Whichever piece of memory is refused, the recording is there, and the next repair finds all of it.
TEST_F(MemoryTest, MayRunOutWhileARecordingEnds) {
    bool wasRefused = true;
    for (long after = 0; wasRefused; ++after) {
        SCOPED_TRACE(after);
        TestCamera camera(Noon + 10 * after);
        const RecordPlace place = prepared(camera.time());
        auto writer = std::make_unique<RecordWriter>(place);
        ASSERT_EQ(writer->open(), 0);
        for (int i = 0; i < 3; ++i) {
            const TestCamera::Second second = camera.next();
            ASSERT_EQ(writer->write(second.bytes(), second.stretch), 0);
        }
        const std::int64_t length = writer->length();
        {
            const quenor::RefusedMemory refused(after);
            writer.reset();
            wasRefused = refused.hasHappened();
        }
        ASSERT_TRUE(repairDay(disk_, place.day, [](const std::string&) {}));
        const auto entries = DayIndex::of(disk_, place.day)->read();
        ASSERT_TRUE(entries != nullptr && !entries->empty());
        EXPECT_EQ(entries->back().head.fileName, place.head.fileName);
        EXPECT_EQ(entries->back().dataSize(), length);
    }
}

}  // namespace
}  // namespace vexcore
