#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>

#include "tests/Await.h"
#include "tests/vexcore/media/Clips.h"
#include "tests/vexcore/media/OurStream.h"
#include "vexcore/PSUnpackager.h"
#include "vexcore/PSUnpackagerV2.h"
#include "vexcore/PSUnpackagerV3.h"
#include "vexcore/TSUnpackager.h"
#include "vexcore/media/PSPacker.h"

namespace vexcore {
namespace {

/// What a callback was given, and a way to wait for it.
class Received {
public:
    static long add(long value, VEXC_STRUCT::tagAVFrameData* frame, void* self) {
        EXPECT_EQ(value, 42);
        auto& received = *static_cast<Received*>(self);
        const std::lock_guard guard(received.mutex_);
        const auto length = static_cast<std::size_t>(frame->DataLength);
        received.frames_.push_back(frame->Data == nullptr ? std::string() : std::string(frame->Data, length));
        received.last_ = *frame;
        received.changed_.notify_all();
        return 1;
    }

    /// The frames once there are that many.
    std::vector<std::string> wait(std::size_t count) {
        std::unique_lock lock(mutex_);
        EXPECT_TRUE(changed_.wait_for(lock, std::chrono::seconds(60), [&] { return frames_.size() >= count; }));
        return frames_;
    }
    const VEXC_STRUCT::tagAVFrameData& last() const { return last_; }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<std::string> frames_;
    VEXC_STRUCT::tagAVFrameData last_;
};

std::string packProgram(int number, bool key, const std::string& bytes) {
    static PSPacker packer;
    AVData frame;
    frame.setESStreamType(AVData::Video);
    frame.setEncoderType(EncoderType::H264);
    frame.setFrameType(key ? AVData::IFrame : AVData::PFrame);
    frame.setTimeStamp(OurStream::Start + number * 40'000);
    frame.setData(bytes.data(), static_cast<int>(bytes.size()));
    std::string out(bytes.size() + 1000, '\0');
    int written = 0;
    EXPECT_EQ(packer.pack(frame, out.data(), static_cast<int>(out.size()), written), 0);
    return out.substr(0, static_cast<std::size_t>(written));
}

}  // namespace

TEST(TSUnpackager, HandsOutEveryFrameOfOurStreams) {
    OurStream ours;
    std::string stream = ours.pack(false, 10);  // nothing tells its time
    for (int i = 0; i < 40; ++i) stream += ours.pack(i % 10 == 0, i % 10 == 0 ? 80'000 : 500);
    Received received;
    TSUnpackager unpackager;
    unpackager.setUnpackageCallBack(42, Received::add, &received);
    ASSERT_TRUE(unpackager.start());
    forEachPiece(stream, 0, [&](Bytes piece) {
        // A full queue refuses the piece; it is given again until there is room.
        await("room for a piece", [&] {
            return unpackager.inputTSData(reinterpret_cast<const char*>(piece.data()),
                                          static_cast<unsigned>(piece.size())) != -13;
        });
    });
    const std::vector<std::string> frames = received.wait(39);
    unpackager.stop();
    ASSERT_EQ(frames.size(), 39u);  // the last one waits for the next
    for (std::size_t i = 0; i < frames.size(); ++i) {
        EXPECT_EQ(frames[i], std::string(i % 10 == 0 ? 80'000 : 500, static_cast<char>('a' + (i + 1) % 26)));
    }
    EXPECT_EQ(received.last().TimeStamp, OurStream::Start + 39 * 40'000);
    EXPECT_EQ(received.last().SequenceId, 139);
    EXPECT_EQ(received.last().ImageWidth, 1920);
    EXPECT_EQ(received.last().EncoderType, EncoderType::H264);
}

TEST(TSUnpackager, RefusesWhatItCannotKeep) {
    TSUnpackager unpackager;
    for (int i = 0; i < 100; ++i) ASSERT_EQ(unpackager.inputTSData("piece", 5), 0);
    EXPECT_EQ(unpackager.inputTSData("piece", 5), -13);
    unpackager.stop();
    EXPECT_EQ(unpackager.inputTSData("piece", 5), 0);
}

TEST(PSUnpackager, CanBeStoppedByItsCallbackAndStartedAgain) {
    struct Stopper {
        PSUnpackager unpackager;
        Received received;
        static long stop(long value, VEXC_STRUCT::tagAVFrameData* frame, void* self) {
            static_cast<Stopper*>(self)->unpackager.stop();
            EXPECT_FALSE(static_cast<Stopper*>(self)->unpackager.start());
            return Received::add(value, frame, &static_cast<Stopper*>(self)->received);
        }
    } stopper;
    PSUnpackager& unpackager = stopper.unpackager;
    unpackager.setUnpackageCallBack(42, Stopper::stop, &stopper);
    for (std::size_t round = 1; round <= 2; ++round) {
        std::string packed = packProgram(0, true, "frame");
        packed += packProgram(1, true, "never seen");
        for (int i = 0; i < 2; ++i) {
            ASSERT_EQ(unpackager.inputPSData(packed.data(), static_cast<unsigned>(packed.size())), 0);
        }
        ASSERT_TRUE(unpackager.start());
        EXPECT_EQ(stopper.received.wait(round), std::vector<std::string>(round, "frame"));
    }
}

TEST(PSUnpackager, GivesFramesInTheFormThatIsAskedFor) {
    const std::string packed = packProgram(0, true, "frame");
    const struct {
        int format;
        bool useData;
        std::string bytes;
        int length, reported;
    } forms[] = {{1, true, "frame", 5, 1},
                 {4, true, packed, static_cast<int>(packed.size()), 4},
                 {1, false, "", 5, 1},
                 {3, true, "", 0, 1}};
    for (const auto& form : forms) {
        Received received;
        PSUnpackager unpackager;
        unpackager.setFrameDataFormat(form.format);
        unpackager.setUseDateFlag(form.useData);
        unpackager.setUnpackageCallBack(42, Received::add, &received);
        ASSERT_TRUE(unpackager.start());
        ASSERT_EQ(unpackager.inputPSData(packed.data(), static_cast<unsigned>(packed.size())), 0);
        EXPECT_EQ(received.wait(1).at(0), form.bytes);
        unpackager.stop();
        EXPECT_EQ(received.last().DataLength, form.length);
        EXPECT_EQ(received.last().StreamFormat, form.reported);
        EXPECT_EQ(received.last().FrameType, 1);
    }
}

TEST(PSUnpackagerV3, KeepsFramesUntilTheyAreTaken) {
    PSUnpackagerV3 unpackager;
    char room[10];
    VEXC_STRUCT::tagAVFrameData frame;
    frame.Data = room;
    EXPECT_EQ(unpackager.getNextAVFrameData(&frame), -14);
    std::string packed = packProgram(0, true, "first");
    packed += packProgram(1, false, "second");
    EXPECT_EQ(unpackager.inputPSData(packed.data(), 30), 0);
    EXPECT_EQ(unpackager.getNextAVFrameData(&frame), -14);
    EXPECT_EQ(unpackager.inputPSData(packed.data() + 30, static_cast<unsigned>(packed.size()) - 30), 0);

    frame.Data = nullptr;
    EXPECT_EQ(unpackager.getNextAVFrameData(&frame), -4);
    frame.Data = room;
    frame.FrameBufLen = 4;
    EXPECT_EQ(unpackager.getNextAVFrameData(&frame), -2);
    frame.FrameBufLen = sizeof room;
    ASSERT_EQ(unpackager.getNextAVFrameData(&frame), 0);
    EXPECT_EQ(std::string(frame.Data, 5), "first");
    EXPECT_EQ(frame.Data, room);
    ASSERT_EQ(unpackager.getNextAVFrameData(&frame), 0);
    EXPECT_EQ(std::string(frame.Data, 6), "second");
    EXPECT_EQ(frame.TimeStamp, OurStream::Start + 40'000);
}

TEST(PSUnpackagerV2, RefusesDataWhileTooManyFramesWait) {
    PSUnpackagerV2 unpackager;
    VEXC_STRUCT::tagAVFrameData frame;
    for (int i = 0; i < 1000; ++i) unpackager.insertOneFrame(&frame);
    EXPECT_EQ(unpackager.inputPSData("data", 4), 0);
    unpackager.insertOneFrame(&frame);
    EXPECT_EQ(unpackager.inputPSData("data", 4), -13);
    unpackager.stop();
    EXPECT_EQ(unpackager.inputPSData("data", 4), 0);
}

}  // namespace vexcore
