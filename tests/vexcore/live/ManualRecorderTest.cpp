/*
 * Lets a recorder write what a simulated device plays, and compares the pictures in the file with
 * those of the clip. Results come in two ways: startRecord() answers at once, while the listener's
 * log collects codes that arrive later from another thread. A recorder that is still at work
 * answers -11, so the tests poll startRecord() to learn when a recording has ended.
 */
#include "vexcore/ManualRecorder.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <vector>

#include "tests/Await.h"
#include "tests/vexcore/OlderDevice.h"
#include "tests/vexcore/live/Clip.h"
#include "tests/vexcore/live/MessageLog.h"
#include "vexcore/CharSet.h"

namespace vexcore {
namespace {

class Recorder : public testing::Test {
protected:
    Recorder() {
        recorder_->setMessageListener(&listener_);
        recorder_->setRecordFileName(file_.c_str());
    }
    /// Whether the file gets to hold each picture.
    bool awaitWhole() const {
        const auto wanted = Clip::picturesOf(clip_.path());
        // The file is still growing, so it is looked at again and again. A transport stream is
        // larger than the bare clip it holds, so the comparison of sizes saves running ffmpeg on a
        // file that can't be complete yet.
        return comesTrue([&] {
            const bool isNear = readFile(file_).size() > readFile(clip_.path()).size();
            return isNear && Clip::picturesOf(file_) == wanted;
        });
    }

    // The order matters: recorder_ comes last and is destroyed first, while its listener, device
    // and folder still exist.
    const TempFolder folder_;
    const std::string file_ = folder_ / "clip.ts";
    const Clip clip_;
    const OlderDevice device_{{"--clip", clip_.path()}};
    MessageLog listener_;
    std::unique_ptr<ManualRecorder> recorder_ = std::make_unique<ManualRecorder>(device_.account(), 1, 1);
};

// Each step removes one obstacle, and the next one shows: no listener gives -4, no file name -8, a
// name that can't be opened -103.
TEST_F(Recorder, SaysWhyItDoesntRecord) {
    ManualRecorder other(device_.account(), 1, 1);
    EXPECT_EQ(other.startRecord(), -4);
    other.setMessageListener(&listener_);
    EXPECT_EQ(other.startRecord(), -8);
    other.setRecordFileName("/");
    EXPECT_EQ(other.startRecord(), -103);
    other.setRecordFileName(file_.c_str());
    // The signal would end the whole test program at the size limit. Ignored, it leaves only a
    // failing write, which the recorder reports as -105.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
    const rlimit small{100'000, usual.rlim_max};  // as on a full disk
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
    EXPECT_EQ(other.startRecord(), 0);
    EXPECT_EQ(listener_.await(2), (std::vector<int>{0, -105}));
    // The first answer other than -11 is itself a new recording, which fails in the same way. That
    // is why the log then holds the pair 0, -105 twice.
    await("the end of its thread", [&] { return other.startRecord() != -11; });
    EXPECT_EQ(listener_.await(4), (std::vector<int>{0, -105, 0, -105})) << "it had ended by itself";
    // The limit holds for the whole process, so later tests would meet it too.
    setrlimit(RLIMIT_FSIZE, &usual);
}

TEST_F(Recorder, RecordsPicturesAndSound) {
    device_.tell("media delay=5");
    recorder_->setRecordAudioFlag(true);
    ASSERT_EQ(recorder_->startRecord(), 0);
    EXPECT_EQ(listener_.await(1), (std::vector<int>{0}));
    EXPECT_EQ(recorder_->startRecord(), -11);
    ManualRecorder other(device_.account(), 1, 1);
    other.setMessageListener(&listener_);
    other.setRecordFileName(file_.c_str());
    EXPECT_EQ(other.startRecord(), -103) << "the file isn't free, and mustn't be emptied";
    EXPECT_TRUE(awaitWhole());
    recorder_->stopRecord();
    // These are 32 successive byte values, from 0x28 to 0x47.
    EXPECT_NE(readFile(file_).find("()*+,-./0123456789:;<=>?@ABCDEFG"), std::string::npos) << "a bit of the sound";
    EXPECT_TRUE(device_.isLeftAlone());
}

TEST_F(Recorder, RecordsACameraWithoutSoundToo) {
    device_.tell("321 result=-9");
    recorder_->setRecordAudioFlag(true);
    ASSERT_EQ(recorder_->startRecord(), 0);
    EXPECT_TRUE(awaitWhole());
    EXPECT_EQ(listener_.await(1), std::vector<int>{0});
}

TEST_F(Recorder, MayStopOrEndWithinItsListener) {
    listener_.react = [&] { recorder_->stopRecord(); };
    ASSERT_EQ(recorder_->startRecord(), 0);
    // The log calls react before it stores the code, so stopRecord() has already returned within
    // the callback when the code shows up here.
    EXPECT_EQ(listener_.await(1), (std::vector<int>{0}));
    listener_.react = [&] { recorder_.reset(); };
    await("the end of its thread", [&] { return recorder_->startRecord() != -11; });
    EXPECT_EQ(listener_.await(2), (std::vector<int>{0, 0}));
}

TEST_F(Recorder, TakesNamesInTheApplicationsCharacterSet) {
    CharSet::setCharSet(0);
    // C4 E3 is 你 in GBK. The setting changes back before the start, so the name has to be
    // converted when it is set, not when the file is opened.
    recorder_->setRecordFileName((folder_ / "\xC4\xE3").c_str());
    CharSet::setCharSet(1);
    EXPECT_EQ(recorder_->startRecord(), 0);
    EXPECT_TRUE(std::filesystem::exists(folder_ / "你"));
}

}  // namespace
}  // namespace vexcore
