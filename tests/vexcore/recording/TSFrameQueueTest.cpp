#include "vexcore/recording/TSFrameQueue.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "tests/vexcore/recording/TestPictures.h"
#include "vexcore/AVDataEX.h"
#include "vexcore/media/TransportReader.h"
#include "vexcore/recording/TSFrameQueueAlarm.h"

using namespace vexcore;
using testing::IsEmpty;

namespace {

using quenor::Second;
constexpr std::int64_t Noon = 1'704'110'400;
constexpr int Useless = TSFrameQueue::Useless, NoRoom = TSFrameQueue::NoRoom;

class TSFrameQueueTest : public testing::Test {
protected:
    /// What the queue said of pictures that it refused, by their numbers. They come as fast as the camera takes them.
    std::map<int, int> send(int pictures) {
        std::map<int, int> refused;
        for (int i = 0; i < pictures; ++i) {
            const int result = queue_.push(camera_.next());
            clock_.next();
            if (result != 0) refused[camera_.count() - 1] = result;
        }
        return refused;
    }
    /// Stores the next group. The numbers of its pictures.
    std::vector<int> store() {
        const TSFrameQueue::Next next = queue_.next();
        if (next.group == nullptr) return {};
        block_ = next.group->block;
        const std::string packets(reinterpret_cast<const char*>(block_.packets.data()), block_.packets.size());
        packets_ += packets;
        queue_.pop();
        return picturesIn(packets);
    }
    std::vector<int> storeAll() {
        packets_.clear();
        while (!store().empty()) continue;
        return picturesIn(packets_);
    }

    PictureClock clock_;
    TSFrameQueue queue_{1 << 20};
    TestPictures camera_{Noon};
    RecordBlock block_;    // of the last group, without its bytes
    std::string packets_;  // of all groups
};

}  // namespace

TEST_F(TSFrameQueueTest, BeginsEachGroupWithAKeyPicture) {
    queue_.record({}, false);
    camera_.next();  // the key picture is lost
    const auto refused = send(25);
    EXPECT_EQ(refused.size(), 24);
    EXPECT_EQ(refused.begin()->second, Useless);
    send(25);
    EXPECT_EQ(store(), range(25, 50));
    EXPECT_TRUE(block_.isKey && block_.isVideo && !block_.startsFile);
    EXPECT_EQ(block_.time, Noon * Second + 26 * 40'000);
    EXPECT_EQ(block_.seconds, 1);
    EXPECT_THAT(store(), IsEmpty());
    AVData empty;
    EXPECT_EQ(queue_.push(empty), TSFrameQueue::Empty);
}

TEST(TSFrameQueue, TakesAllNumbersOfACodingAlike) {
    const std::map<int, int> encoders = {{1, 1}, {4, 1}, {5, 1}, {7, 7}, {8, 7}, {9, 7}};
    for (const auto& [encoder, filed] : encoders) {
        TSFrameQueue queue(1 << 20);
        queue.record({}, false);
        TestPictures camera(Noon, 20'000, 10);
        for (int i = 0; i < 11; ++i) {
            AVData& picture = camera.next();
            picture.setEncoderType(encoder);
            ASSERT_EQ(queue.push(picture), 0) << encoder;
        }
        const FrameGroup* group = queue.next().group;
        ASSERT_NE(group, nullptr) << "the second key picture ends it, with the encoder " << encoder;
        EXPECT_EQ(group->pictures, 10);
        EXPECT_EQ(group->block.stream.encoderType, filed) << "as a rebuilt index has it";
    }
}

TEST_F(TSFrameQueueTest, BeginsAFileWhereAStreamCantGoOn) {
    const std::map<std::string, std::function<void(AVData&)>> changes = {
        {"image size", [](AVData& frame) { frame.setImageWidth(frame.getImageWidth() + 16); }},
        {"encoder", [](AVData& frame) { frame.setEncoderType(EncoderType::MPEG4); }},
        {"clock set back", [](AVData& frame) { frame.setTimeStamp(frame.getTimeStamp() - 5 * Second); }},
        {"a night without pictures",
         [](AVData& frame) { frame.setTimeStamp(frame.getTimeStamp() + quenor::MicrosecondsPerDay); }},
    };
    queue_.record({}, false);
    send(25);
    for (const auto& [what, change] : changes) {
        SCOPED_TRACE(what);
        const int begin = camera_.count();
        send(10);
        change(camera_.next());  // which is lost
        EXPECT_EQ(send(14).size(), 14);
        EXPECT_THAT(send(50), IsEmpty());
        store();
        EXPECT_EQ(store(), range(begin, begin + 10));
        EXPECT_EQ(store(), range(begin + 25, begin + 50));
        EXPECT_TRUE(block_.startsFile);
        EXPECT_THAT(queue_.takeNotes(), testing::SizeIs(1));
    }
}

TEST_F(TSFrameQueueTest, GoesOnWhenKeyPicturesAreStampedTooEarly) {
    queue_.record({}, false);
    for (int i = 0; i < 500; ++i) {
        AVData& picture = camera_.next();
        if (picture.isKeyFrame()) picture.setTimeStamp(picture.getTimeStamp() - 150'000);
        ASSERT_EQ(queue_.push(picture), 0);
    }
    queue_.stop();
    for (std::int64_t last = 0; !store().empty(); last = block_.time) {
        EXPECT_FALSE(block_.startsFile);
        EXPECT_GE(block_.time, last);
    }
    EXPECT_EQ(picturesIn(packets_), range(0, 500));
    EXPECT_THAT(queue_.takeNotes(), IsEmpty());
    Bytes left = bytesOf(packets_.data(), packets_.size());
    TransportReader reader;
    TransportFrame frame;
    for (std::int64_t last = 0; reader.read(left, frame); last = frame.time) ASSERT_GE(frame.time, last);
}

TEST_F(TSFrameQueueTest, NeverTouchesWhatWaitsForTheDisk) {
    TestPictures camera(Noon, 1'000'000);
    queue_.record({}, false);
    int count = 0;
    while (queue_.push(camera.next()) == 0) ++count;
    EXPECT_GE(count, 5 * 25);
    const std::string written(reinterpret_cast<const char*>(queue_.next().group->block.packets.data()), 1000);
    // Nothing before the next key picture is of use, and that has no room either.
    std::map<int, int> results;
    for (int i = 0; i < 50; ++i) ++results[queue_.push(camera.next())];
    EXPECT_EQ(results, (std::map<int, int>{{NoRoom, 2}, {Useless, 48}}));
    EXPECT_EQ(written, std::string(reinterpret_cast<const char*>(queue_.next().group->block.packets.data()), 1000));
    const std::vector<int> stored = storeAll();
    while (queue_.push(camera.next()) != 0) continue;
    const int next = camera.count() - 1;
    EXPECT_EQ(next % 25, 0);
    queue_.stop();
    EXPECT_EQ(stored, range(0, count));
    EXPECT_EQ(storeAll().back(), next);
}

TEST_F(TSFrameQueueTest, TakesFramesInPieces) {
    queue_.record({}, false);
    for (int i = 0; i < 30; ++i) {
        const AVData& picture = camera_.next();
        AVDataEX frame;
        frame.setDescription(picture);
        frame.setData({{picture.getData(), 100}, {picture.getData() + 100, picture.getDataLength() - 100}});
        ASSERT_EQ(queue_.push(frame), 0);
        if (i > 0) continue;
        frame.setESStreamType(AVData::Audio);
        EXPECT_EQ(queue_.push(frame), Useless);
    }
    queue_.stop();
    EXPECT_EQ(storeAll(), range(0, 30));
    Bytes left = bytesOf(packets_.data(), packets_.size());
    TransportReader reader;
    TransportFrame frame;
    for (std::uint64_t i = 0; reader.read(left, frame); ++i) EXPECT_EQ(frame.time, i * 3600);
}

TEST_F(TSFrameQueueTest, LeavesPicturesAsTheyAre) {
    TSFrameQueue queue(1 << 20, TSFrameQueue::Frames::Pictures);
    queue.setSecondsBefore(2);
    EXPECT_EQ(queue.push(camera_.next()), TSFrameQueue::Unfit) << "no MJPEG";
    AVData picture;
    const auto send = [&] {
        picture = camera_.next();
        picture.setEncoderType(EncoderType::MJPEG);
        clock_.next();
        return queue.push(picture);
    };
    for (int i = 0; i < 100; ++i) ASSERT_EQ(send(), 0);
    EXPECT_EQ(queue.next().group, nullptr);
    queue.record({}, false);
    ASSERT_EQ(send(), 0);
    for (int number = 100 - 2 * 25; number <= 101; ++number) {
        const TSFrameQueue::Next next = queue.next();
        ASSERT_NE(next.group, nullptr) << number;
        EXPECT_TRUE(queue.continueAt(Noon * Second));
        const RecordBlock& block = next.group->block;
        const std::string bytes(reinterpret_cast<const char*>(block.packets.data()), block.packets.size());
        EXPECT_EQ(picturesIn(bytes), std::vector{number});
        EXPECT_EQ(bytes.front(), '<');
        EXPECT_EQ(bytes.back(), 'x');
        EXPECT_EQ(block.time, Noon * Second + (number + 1) * 40'000);
        queue.pop();
    }
    EXPECT_EQ(queue.next().group, nullptr);
    while (send() == 0) continue;
    EXPECT_EQ(send(), NoRoom) << "none that waits goes";
}

TEST_F(TSFrameQueueTest, HoldsTheSecondsBeforeARecording) {
    for (const int seconds : {0, 3, 10}) {
        SCOPED_TRACE(seconds);
        queue_.setSecondsBefore(seconds);
        EXPECT_THAT(send(20 * 25 + 10), IsEmpty());
        EXPECT_THAT(store(), IsEmpty());
        queue_.record({}, false);
        const int begin = camera_.count() / 25 * 25 - seconds * 25;
        send(15);
        queue_.stop();
        EXPECT_EQ(storeAll(), range(begin, camera_.count()));
    }
}

/// As when a burglar cuts it off for a while. Its clock may be set before it comes back.
TEST_F(TSFrameQueueTest, HoldsTheSecondsBeforeACameraWasAway) {
    queue_.setSecondsBefore(30);
    for (const int clock : {0, -3600, 3600}) {
        SCOPED_TRACE(clock);
        send(60 * 25);
        camera_.wait(20 + clock);
        clock_.wait(20 * Second);
        const int back = camera_.count();
        send(5 * 25 + 1);
        queue_.record({}, false);
        queue_.stop();
        EXPECT_EQ(storeAll(), range(back - 5 * 25, back + 5 * 25 + 1));
        send(24);
    }
}

/// What it sent an hour ago would begin a file of its own, on another day maybe.
TEST_F(TSFrameQueueTest, HoldsNothingOfACameraThatWasAwayForLonger) {
    queue_.setSecondsBefore(10);
    send(60 * 25);
    camera_.wait(3600);
    clock_.wait(3600 * Second);
    const int back = camera_.count();
    send(5 * 25 + 1);
    queue_.record({}, false);
    queue_.stop();
    EXPECT_EQ(storeAll(), range(back, back + 5 * 25 + 1));
}

TEST_F(TSFrameQueueTest, HoldsAllThatTheNewestPictureBuildsOn) {
    TestPictures camera(Noon, 1'000'000, 20 * 25);
    const auto sendSeconds = [&](int seconds) {
        for (int i = 0; i < seconds * 25; ++i) ASSERT_EQ(queue_.push(camera.next()), 0);
    };
    sendSeconds(36);
    queue_.record({}, false);
    sendSeconds(5);
    queue_.stop();
    EXPECT_EQ(storeAll(), range(20 * 25, 41 * 25));
}

TEST_F(TSFrameQueueTest, LosesNothingBetweenTwoRecordings) {
    queue_.record({}, false);
    send(40);
    queue_.stop();
    EXPECT_EQ(storeAll(), range(0, 40));
    send(5);
    queue_.record({}, false);
    send(5);
    queue_.stop();
    EXPECT_EQ(storeAll(), range(40, 50));
}

TEST_F(TSFrameQueueTest, EndsGroupsSoonerWhereThatIsWanted) {
    TestPictures camera(Noon, 20'000, 100 * 25);
    queue_.record({}, false);
    for (const int seconds : {1, 2, 9}) {
        queue_.setMaxGroupDuration(seconds);
        for (int i = 0; i < 10 * 25; ++i) ASSERT_EQ(queue_.push(camera.next()), 0);
        store();  // it may have begun before
        EXPECT_EQ(store().size(), std::min(seconds, 3) * 25 + 1);
        storeAll();
    }
}

TEST_F(TSFrameQueueTest, BeginsAFileAfterAGapWhereThatIsWanted) {
    queue_.record({}, false);
    for (const bool isIgnored : {true, false}) {
        queue_.setIgnoreTimeJump(isIgnored);
        send(25);
        camera_.wait(10);
        send(25);
        queue_.stop();
        store();
        EXPECT_EQ(store().size(), 25);
        EXPECT_EQ(block_.startsFile, !isIgnored);
        queue_.record({}, false);
    }
}

TEST_F(TSFrameQueueTest, TakesSoundAlong) {
    AVData sound;
    sound.setESStreamType(AVData::Audio);
    sound.setEncoderType(EncoderType::G711A);
    sound.setData("<picture 9999999>", 17);
    queue_.record({}, false);
    EXPECT_EQ(queue_.push(sound), Useless);
    send(2);
    EXPECT_EQ(queue_.push(sound), 0);
    send(1);
    queue_.stop();
    EXPECT_THAT(store(), testing::ElementsAre(0, 1, 9999999, 2));
    EXPECT_EQ(queue_.push(sound), 0);
    queue_.record({}, false);
    queue_.stop();
    EXPECT_THAT(store(), testing::ElementsAre(9999999));
    EXPECT_FALSE(block_.isVideo);
}

TEST_F(TSFrameQueueTest, GoesOnInTheTimeOfAFile) {
    queue_.record({}, false);
    send(75);
    camera_.wait(1000);
    send(50);
    queue_.next();
    EXPECT_TRUE(queue_.continueAt(100 * Second));
    send(50);
    queue_.stop();
    ASSERT_EQ(storeAll(), range(0, 175));
    Bytes left = bytesOf(packets_.data(), packets_.size());
    TransportReader reader;
    TransportFrame frame;
    for (std::uint64_t i = 0; reader.read(left, frame); ++i) {
        // The gap takes no time but what is missing to a whole second. The file may be longer than its index says.
        EXPECT_EQ(frame.time, 102 * 90'000 + i * 3600) << i;
    }
}

TEST(TSFrameQueueAlarm, RisesWhenTwoKeyFramesInARowFindNoRoom) {
    TSFrameQueueAlarm alarm;
    AVData key, picture, sound;
    key.setESStreamType(AVData::Video);
    key.setFrameType(AVData::IFrame);
    picture.setESStreamType(AVData::Video);
    picture.setFrameType(AVData::PFrame);
    sound.setESStreamType(AVData::Audio);
    sound.setFrameType(AVData::IFrame);

    EXPECT_FALSE(alarm.check(key, -2));
    EXPECT_FALSE(alarm.check(picture, 0));  // it found room in between
    EXPECT_FALSE(alarm.check(key, -2));
    EXPECT_FALSE(alarm.check(picture, -2));
    EXPECT_FALSE(alarm.check(sound, -2));
    EXPECT_FALSE(alarm.check(sound, 0));
    EXPECT_FALSE(alarm.check(key, -1));
    EXPECT_TRUE(alarm.check(key, -2));
    EXPECT_FALSE(alarm.check(key, -2));
}
