#include "tests/vexcore/life/Playing.h"

#include "tests/vexcore/life/Cameras.h"
#include "vexcore/RecordRetriever.h"
#include "vexcore/Results.h"
#include "vexcore/media/FrameInfoHead.h"
#include "vexcore/media/TransportReader.h"

namespace life {

using namespace vexcore;

std::vector<Played> play(const Camera& camera, std::int64_t begin, std::int64_t end, int& result) {
    std::vector<Played> played;
    RecordInfo wanted = camera.info();
    wanted.setRecordBeginTime(static_cast<std::uint32_t>(begin));
    wanted.setRecordEndTime(static_cast<std::uint32_t>(end));
    RecordRetriever retriever;
    result = retriever.open(wanted, true);
    if (result != 0) return played;

    TransportReader reader;
    TransportFrame frame;
    const auto take = [&] {
        const int number = numberOf(camera, frame.bytes);
        if (number < 0 || number >= camera.count) fail("something is played that the camera never sent");
        FrameInfoHead head;
        const bool hasHead = frame.randomAccess && readFrameInfoHead(frame.privateData, head);
        played.push_back({number, hasHead ? head.getTime() : 0, frame.randomAccess});
    };
    std::vector<char> piece(50'000);
    for (int errors = 0; errors < 10;) {
        const int count = retriever.read(piece.data(), static_cast<int>(piece.size()));
        if (count == 0 || count == Result::NotReady) break;
        if (count < 0) {  // what follows may still be played
            result = count;
            ++errors;
            continue;
        }
        Bytes packets = bytesOf(piece.data(), count);
        while (reader.read(packets, frame)) take();
    }
    if (reader.readLast(frame)) take();
    return played;
}

std::vector<Found> search(const Camera& camera, std::int64_t begin, std::int64_t end, int& result) {
    RecordQueryCondition condition;
    condition.setDeviceId(camera.device);
    condition.setCameraId(camera.number);
    condition.setRecordBeginTime(static_cast<std::uint32_t>(begin));
    condition.setRecordEndTime(static_cast<std::uint32_t>(end));
    condition.setRecordQueryTimePrecision(4);
    std::vector<RecordQueryResult> results;
    result = RecordRetriever::query(condition, results);
    std::vector<Found> found;
    for (const RecordQueryResult& each : results) {
        for (const RecordTimeSegment& segment : each.getRecordTimeSegment()) {
            found.push_back({segment.getRecordBeginTime(), segment.getRecordEndTime(), segment.getRecordLockFlag()});
        }
    }
    return found;
}

}  // namespace life
