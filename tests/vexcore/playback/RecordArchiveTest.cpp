#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordSearch.h"

using namespace vexcore;
using quenor::SecondsPerDay;

namespace {

constexpr int Cameras = 50, Days = 365, KeptDays = 355;

RecordSource cameraOf(int number) { return {"hall", "10.0.0.5", number + 1}; }

/// A year of 50 cameras that recorded ten seconds each noon, a packet in each. The packets tell their camera and day.
class Archive {
public:
    Archive(const std::string& root, std::int64_t today) : begin_(today - Days * SecondsPerDay) {
        for (int camera = 0; camera < Cameras; ++camera) {
            for (int day = 0; day < Days; ++day) {
                const std::int64_t noon = noonOf(day);
                const RecordDay place{root, sourceFolderName(cameraOf(camera)), dayName(noon)};
                std::filesystem::create_directories(place.folder());
                const std::string name = recordFileName(place.source, noon);
                std::string items;
                for (int second = 0; second < 10; ++second) {
                    IndexItem item;
                    item.duration = 1;
                    item.size = PacketSize;
                    item.isKey = true;
                    items += encodeIndexItem(item, second == 0 ? 0 : 1, false);
                }
                std::ofstream(place.index(), std::ios::binary)
                    << encodeIndexHead({name, noon}) << items << encodeIndexCheck(bytesOf(items.data(), items.size()));
                std::ofstream file(place.file(name), std::ios::binary);
                for (int second = 0; second < 10; ++second) file << packetOf(camera, day);
            }
        }
    }

    std::int64_t noonOf(int day) const { return begin_ + day * SecondsPerDay + SecondsPerDay / 2; }
    static std::string packetOf(int camera, int day) {
        std::string packet = "G\x1F\xFF\x10 " + std::to_string(camera) + " " + std::to_string(day);
        return packet.append(PacketSize - packet.size(), '.');
    }

private:
    const std::int64_t begin_;
};

struct Frames : HeldFrames {
    bool continueAt(std::int64_t) override { return true; }
};

std::size_t countSegments(const Disks& disks, const RecordQuery& query) {
    std::vector<RecordFindings> found;
    EXPECT_EQ(searchRecords(disks, query, found), 0);
    std::size_t count = 0;
    for (const RecordFindings& findings : found) count += findings.segments.size();
    return count;
}

}  // namespace

TEST(RecordArchive, IsSearchedCleanedAndPlayedWhileAllCamerasRecord) {
    const TempFolder folder;
    const std::int64_t now = quenor::Clock::localWall() / quenor::Second, today = now / SecondsPerDay * SecondsPerDay;
    const Archive archive(folder / "", today);
    SourcePolicy first{cameraOf(0)};
    first.isCycle = false;
    first.keepDays = KeptDays;
    TestRecorder recorder({folder / ""}, (Days + 4) * Cameras, first);
    std::vector<SourcePolicy> policies{first};
    for (int camera = 1; camera < Cameras; ++camera) {
        policies.push_back(first);
        policies.back().source = cameraOf(camera);
        recorder.directories.setPolicy(policies.back());
    }

    std::atomic<int> failures{0};
    std::vector<std::thread> cameras;
    for (int camera = 0; camera < Cameras; ++camera) {
        cameras.emplace_back([&, camera] {
            Frames frames;
            RecordStorage storage(recorder.directories, frames);
            storage.open(cameraOf(camera), false);
            TestCamera pictures(now);
            for (int i = 0; i < 30; ++i) {
                const TestCamera::Second second = pictures.next();
                failures += storage.write(second.block()) != 0;
            }
        });
    }

    const Disks& disks = recorder.disks;
    const TimeSpan minute{archive.noonOf(180), archive.noonOf(180) + 60};
    for (int round = 0; round < 3; ++round) EXPECT_EQ(countSegments(disks, {.time = minute}), Cameras);
    EXPECT_EQ(countSegments(disks, {.cameras = cameraOf(7), .time = {0, today}}), Days);
    std::string expected;
    for (int day = 100; day < 110; ++day) {
        for (int second = 0; second < 10; ++second) expected += Archive::packetOf(7, day);
    }
    EXPECT_EQ(play(disks, cameraOf(7), {archive.noonOf(100), archive.noonOf(109) + 60}), expected);

    // What is locked outlives its days.
    EXPECT_EQ(setRecordsLocked(disks, cameraOf(7), {archive.noonOf(3), archive.noonOf(3)}, true), 0);
    recorder.directories.directories()[0]->follow(policies);
    recorder.directories.directories()[0]->deleteOutdated(now);
    EXPECT_EQ(countSegments(disks,
                            {.cameras = cameraOf(7), .time = {0, archive.noonOf(Days - KeptDays)}, .onlyLocked = true}),
              1);
    EXPECT_EQ(countSegments(disks, {.cameras = cameraOf(8), .time = {0, archive.noonOf(Days - KeptDays - 1)}}), 0);
    EXPECT_EQ(countSegments(disks, {.time = minute}), Cameras);

    for (std::thread& camera : cameras) camera.join();
    EXPECT_EQ(failures, 0);
    EXPECT_EQ(countSegments(disks, {.time = {now, now + 30}}), Cameras);
}
