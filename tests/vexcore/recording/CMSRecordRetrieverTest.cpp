#include "vexcore/CMSRecordRetriever.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/vexcore/recording/TestDisks.h"
#include "vexcore/media/TransportReader.h"
#include "vexcore/playback/RecordPlayback.h"

using namespace vexcore;

namespace {

const RecordReason ByPlan{0, 0};
constexpr std::int64_t SmallFile = 300'000;  // some 13 seconds

/// Plays on until nothing more is there.
int playOn(RecordPlayback& playback, std::string& played) {
    std::vector<char> piece(50'000);
    int count;
    while ((count = playback.read(piece.data(), static_cast<int>(piece.size()))) > 0)
        played.append(piece.data(), count);
    return count;
}

}  // namespace

TEST(CMSRecordRetriever, GoesOnWhenTheClockGoesBack) {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    constexpr std::int64_t Start = 1'729'990'620'000'000;  // 2024-10-27 02:57 in summer, two o'clock is in 3 minutes
    quenor::ClockShift clock;
    clock.setWall(Start);
    TestDisks disks({"a", "b", "c"}, SmallFile, 40);
    disks.start();
    const RecordInfo source = disks.addCamera(1);
    clock.setWall(Start);
    const std::int64_t begin = quenor::Clock::localWall() / 1'000'000;
    TestPictures pictures(begin);
    Disks own;  // the others seem to hang when their threads look at them while the clock moves
    for (const auto& disk : disks.disks) {
        own.push_back(std::make_shared<LocalDisk>(disk->root()));
        ASSERT_EQ(own.back()->check(), Disk::Usable);
    }
    RecordPlayback follower;
    std::string followed;
    {
        RecordService service(source, disks.directories, *disks.threads, disks);
        service.setReasons({ByPlan}, false);
        for (int second = 0; second < 360; ++second) {
            if (second == 180) pictures.wait(-3600);
            clock.setWall(Start + second * 1'000'000);  // on a slow computer it would run ahead of the camera's
            for (int i = 0; i < 25; ++i) ASSERT_EQ(service.push(pictures.next()), 0);
            clock.advance(1'000'000);
            await("all to be stored", [&] { return service.getStatus().state == RecordServiceStatus::NoData; });
            if (second < 120) continue;
            if (second == 120) {
                ASSERT_EQ(follower.open(own, sourceOf(source), {begin + 100}), 0);
            }
            ASSERT_EQ(playOn(follower, followed), -9) << second;
        }
    }
    disks.threads.reset();
    EXPECT_EQ(playOn(follower, followed), 0);
    EXPECT_EQ(picturesIn(followed), range(100 * 25, 360 * 25));
    EXPECT_EQ(picturesIn(play(own, sourceOf(source), {begin})), range(0, 360 * 25));
    // What the clock showed twice comes twice, and nothing in between.
    const std::int64_t two = begin - 57 * 60;
    EXPECT_EQ(picturesIn(play(own, sourceOf(source), {two + 60, two + 69})), range(240 * 25, 250 * 25));
    unsetenv("TZ");
}

TEST(CMSRecordRetriever, PlaysInOrderWhatWasRecordedInSummer) {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    quenor::ClockShift clock;
    clock.setWall(1'720'000'000'000'000);  // in July
    TestDisks disks({"a", "b"}, SmallFile);
    disks.start();
    const RecordInfo source = disks.addCamera(1);
    TestPictures pictures(quenor::Clock::localWall() / 1'000'000 - 100, 20'000, 250);
    {
        RecordService service(source, disks.directories, *disks.threads, disks);
        service.setReasons({ByPlan}, false);
        for (int i = 0; i < 100 * 25; ++i) ASSERT_EQ(service.push(pictures.next()), 0);
    }
    disks.threads.reset();
    EXPECT_EQ(disks.recorded(source), range(0, 100 * 25));
    unsetenv("TZ");
}

TEST(CMSRecordRetriever, GoesOnInItsTimesFromFileToFile) {
    TestDisks disks({"a", "b"}, SmallFile);
    disks.start();
    const RecordInfo source = disks.addCamera(1);
    TestPictures pictures(quenor::Clock::localWall() / 1'000'000 - 100);
    {
        RecordService service(source, disks.directories, *disks.threads, disks);
        service.setReasons({ByPlan}, false);
        for (int i = 0; i < 60 * 25; ++i) ASSERT_EQ(service.push(pictures.next()), 0);
    }
    disks.threads.reset();
    const std::string packets = play(disks.disks, sourceOf(source), {1});
    Bytes left = bytesOf(packets.data(), packets.size());
    TransportReader reader;
    TransportFrame frame;
    std::vector<std::uint64_t> times;
    while (reader.read(left, frame)) times.push_back(frame.time);
    ASSERT_GE(times.size(), 60 * 25 - 1);  // the last one may still grow
    for (std::size_t i = 1; i < times.size(); ++i) EXPECT_EQ(times[i] - times[i - 1], 3600) << i;
}
