/*
 * Checks the retriever that reads a recording ahead of its user. Source takes the place of the
 * real recording and plays back a prepared list of results, while it counts how many pieces were
 * asked for and not yet used up. The tests fill that list before open() or after a lasting error,
 * since they touch it without the mutex. From there on read() hands out pieces in order, then the
 * code that ended them, until a successful locate call starts anew.
 */
#include "vexcore/files/CacheRecordRetriever.h"

#include <gtest/gtest.h>

#include <atomic>
#include <deque>
#include <thread>

#include "vexcore/RecordRetriever.h"

namespace vexcore {
namespace {

// A mark within Source::results, not a code that anyone receives: the read that meets it blocks
// until close().
constexpr int waits = -1000;

/// Gives what is written down: the lengths of pieces, codes, or nothing until somebody closes it.
struct Source : IRecordRetriever {
    int open(const RecordInfo&, bool) override { return 0; }
    int open(const char*) override { return 0; }
    int read(char* buffer, int) override {
        std::unique_lock lock(mutex);
        // Pieces begun less pieces finished is what is held at this moment. Reads that find the
        // end count as begun too.
        mostAhead = std::max(mostAhead, ++begun - finished);
        if (results.empty()) return 0;
        const int result = results.front();
        results.pop_front();
        // Waiting releases the mutex; without that, close() could never take it to set isClosed.
        if (result == waits) closed.wait(lock, [this] { return isClosed; });
        // The first byte repeats the length, so a test notices when the data of one piece comes
        // with the length of another.
        buffer[0] = char(result);
        return isClosed ? -503 : result;
    }
    int locateTime(unsigned long) override { return -16; }
    int locateNextIFrame() override { return 0; }
    int locatePreIFrame(unsigned long) override { return 0; }
    int locatePreIFrame() override { return 0; }
    bool close() override {
        const std::lock_guard guard(mutex);
        isClosed = true;
        closed.notify_all();
        return true;
    }

    std::mutex mutex;
    std::condition_variable closed;
    bool isClosed = false;
    std::deque<int> results;
    int begun = 0, mostAhead = 0;
    // Atomic because the test raises it without the mutex while read() may be running on another
    // thread.
    std::atomic<int> finished{0};  // pieces that nobody reads any more
};

class ReadAhead : public testing::Test {
protected:
    int read() {
        char* data = nullptr;
        const int length = recording_.read(&data);
        EXPECT_TRUE(length <= 0 || data[0] == char(length));
        return length;
    }

    // The retriever below owns the Source and deletes it, so this is a plain reference. It must be
    // declared first, as the retriever's initializer uses it.
    Source& source_ = *new Source;
    CacheRecordRetriever recording_{std::unique_ptr<IRecordRetriever>(&source_)};
};

TEST_F(ReadAhead, KeepsFourPiecesAtMost) {
    EXPECT_EQ(read(), -503);
    for (int i = 1; i <= 100; ++i) source_.results.push_back(i);
    ASSERT_EQ(recording_.open("night.ts"), 0);
    for (int i = 1; i <= 100; ++i) {
        ASSERT_EQ(read(), i);
        // Raised only after read() has checked the piece's bytes, and before the next one is asked
        // for.
        ++source_.finished;
    }
    EXPECT_EQ(read(), 0);
    EXPECT_EQ(read(), 0);
    recording_.close();
    EXPECT_LE(source_.mostAhead, 4);
}

TEST_F(ReadAhead, TellsWhatWentWrongBehindWhatCame) {
    constexpr int nothingNew = -9;
    // The -9 between the pieces never reaches the reader, while -212 ends the reading, though only
    // after both pieces have been handed out.
    source_.results = {1, nothingNew, 2, -212};
    ASSERT_EQ(recording_.open("night.ts"), 0);
    EXPECT_EQ(read(), 1);
    EXPECT_EQ(recording_.locateTime(5), -16);
    EXPECT_EQ(read(), 2) << "it goes on where it was";
    EXPECT_EQ(read(), -212);
    // The code is remembered: Source has nothing left by now and would answer 0.
    EXPECT_EQ(read(), -212);
    source_.results = {3};
    EXPECT_EQ(recording_.locateNextIFrame(), 0);
    EXPECT_EQ(read(), 3);
}

TEST_F(ReadAhead, ClosingEndsARead) {
    source_.results = {waits};
    ASSERT_EQ(recording_.open("night.ts"), 0);
    int result = 0;
    // No pause is needed before close(), because -503 is expected whether the read has begun by
    // then or not.
    std::thread reading([&] { result = read(); });
    recording_.close();
    reading.join();
    EXPECT_EQ(result, -503);
}

}  // namespace
}  // namespace vexcore
