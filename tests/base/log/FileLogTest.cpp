/*
 * Runs the file loggers against real files in a temporary folder and reads back what they wrote.
 * The fixture points the process-wide Settings at that folder before each test and clears the
 * entry afterwards, so loggers that look up their own path and the test's read() meet at the same
 * place. The tests cover rotation into numbered copies, several writers at once, the layout of a
 * line and the choice of the log folder. As Settings is shared by the whole process, a test that
 * changes it has to put it back.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <thread>
#include <vector>

#include "base/ProgramDirectory.h"
#include "base/Settings.h"
#include "base/log/LogFileWriter.h"
#include "base/log/LogFolder.h"
#include "base/log/ModuleLog.h"
#include "base/log/SimpleFileLogger.h"
#include "tests/TempFolder.h"
#include "tests/base/log/DebugLines.h"

using namespace quenor;
using testing::EndsWith;
using testing::MatchesRegex;

namespace {

class FileLog : public testing::Test {
protected:
    FileLog() { Settings::instance().logFolder = folder_ / "logs"; }
    ~FileLog() override { Settings::instance().logFolder.clear(); }

    // A file that can't be opened reads as an empty text, just like an empty file, so a test that
    // cares about the difference has to ask for the file's existence itself.
    static std::string read(const std::string& path) {
        std::ostringstream content;
        content << std::ifstream(path).rdbuf();
        return content.str();
    }

    // Has to stay before path_, which is built from it: members are initialised in the order of
    // their declaration.
    const TempFolder folder_;
    const std::string path_ = folder_ / "a.log";
};

const std::string digitalTime = "[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+";

}  // namespace

// Each entry has 3 bytes and the limit is 3, so each append after the first has to rotate. "one",
// "two" and "three" move to .1, .2 and .3 in turn. When "five" comes, the copies are used up and
// .1 is the oldest, so "four" replaces "one" there; "six" then moves "five" over "two" in .2.
TEST_F(FileLog, UsesItsCopiesInTurnThenTheOldest) {
    const RotatingFile file{path_, 3, 3};
    // A few milliseconds between them, as the system's file times are no finer.
    for (const char* entry : {"one", "two", "three", "four", "five", "six"}) {
        file.append(entry);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    EXPECT_EQ(read(path_), "six");
    EXPECT_EQ(read(path_ + ".1"), "four");
    EXPECT_EQ(read(path_ + ".2"), "five");
    EXPECT_EQ(read(path_ + ".3"), "three");
    EXPECT_FALSE(std::filesystem::exists(path_ + ".4"));

    // Without a count there is one copy all the same.
    RotatingFile{folder_ / "b", 1, 0}.append("one");
    RotatingFile{folder_ / "b", 1, 0}.append("two");
    EXPECT_EQ(read(folder_ / "b.1"), "one");
}

// A file can't be renamed over a directory, so the log is emptied in place instead: it neither
// grows past its limit nor stops taking entries, and just the last one is left.
TEST_F(FileLog, IsEmptiedWhenItCannotBeRenamed) {
    std::filesystem::create_directory(path_ + ".1");  // takes the place of the only copy
    const RotatingFile file{path_, 3, 1};
    for (const char* entry : {"one", "two", "three"}) file.append(entry);
    EXPECT_EQ(read(path_), "three");
}

TEST_F(FileLog, WritesWhileAnotherFileHangs) {
    const std::string hanging = folder_ / "hanging";
    ASSERT_EQ(mkfifo(hanging.c_str(), 0600), 0);
    std::jthread writer([&] { RotatingFile{hanging}.append("late"); });  // waits for a reader
    std::jthread other([&] { RotatingFile{path_}.append("entry"); });
    // Returns only if the second file doesn't wait for the first, whose writer is still stuck in
    // the pipe. A lock shared by both paths would hang the test here.
    other.join();
    EXPECT_EQ(read(path_), "entry");
    // Opening the pipe for reading is what releases the writer, and the read goes on until the
    // writer has closed its end.
    EXPECT_EQ(read(hanging), "late");
}

// Half of the threads share one logger and the others call the free function on the same path, so
// both ways have to exclude each other while files are being rotated.
TEST_F(FileLog, LosesNoEntryOfSeveralThreads) {
    constexpr int threads = 8;
    constexpr int entries = 200;
    {
        SimpleFileLogger logger(path_);
        // Declared after the logger, so at the end of the block the threads are joined before the
        // logger goes, and the files are complete when they are read.
        std::vector<std::jthread> writers;
        for (int t = 0; t < threads; ++t) {
            writers.emplace_back([this, &logger, t] {
                for (int i = 0; i < entries; ++i) {
                    // Gives each entry a number of its own: thread 3 with entry 5 writes 3 * 200 +
                    // 5 = 605.
                    const std::string message = std::to_string(t * entries + i);
                    if (t % 2 == 0) {
                        logger.log(message, 1);
                    } else {
                        writeFileLog(path_, "DEBUG", message, 5000, 50);
                    }
                }
            });
        }
    }
    // Keeps duplicates, so its size shows lost entries, and the comparison with a set shows
    // entries written twice.
    std::multiset<int> found;
    for (const auto& file : std::filesystem::directory_iterator(folder_ / "")) {
        std::istringstream lines(read(file.path()));
        for (std::string line; std::getline(lines, line);) {
            const std::size_t message = line.find(",[DEBUG] ");
            ASSERT_NE(message, std::string::npos) << line;
            // The mark ",[DEBUG] " has 9 characters; the number starts right behind it.
            found.insert(std::stoi(line.substr(message + 9)));
        }
    }
    // Proves that the files were rotated at least twice during the run; file_size() throws if the
    // copy doesn't exist.
    EXPECT_GT(std::filesystem::file_size(path_ + ".2"), 0u);
    EXPECT_EQ(found.size(), static_cast<std::size_t>(threads * entries));
    EXPECT_EQ(std::set<int>(found.begin(), found.end()).size(), found.size());
}

TEST_F(FileLog, WritesTimeModuleAndMessage) {
    LogFileWriter writer;
    {
        const DebugLines lines;
        writer.writeWithTime("Search", "too early", "now");
        // Before configure() there is no file to write to, so the entry goes to the debug output
        // behind a notice.
        EXPECT_EQ(lines.get(), "Logger is not inition,now,[Search] too early\n");
    }
    writer.configure(path_, 1000, 1);
    writeFileLogWithTime(path_, "Search", "started", 1000, 1, "now");
    // The message has to arrive as it is; if it were used as a format, %s would read an argument
    // that nobody passed.
    writer.write("Search", "100%s");
    writeSourceFileLog(path_, "c:\\src\\main.cpp", 120, "Search", "ended", 1000, 1);
    EXPECT_THAT(read(path_), MatchesRegex("now,\\[Search\\] started\n" + digitalTime + ",\\[Search\\] 100%s\n\\[" +
                                          digitalTime + "\\] \\[main.cpp\\(120\\)\\] \\[Search\\] ended\n"));
    EXPECT_EQ(fileNameOf("main.cpp"), "main.cpp");
    EXPECT_EQ(fileNameOf("/main.cpp"), "main.cpp");
}

TEST_F(FileLog, TellsTheLevel) {
    // Level 0 writes nothing, which shows in the first line read being that of level 1. Level 5
    // has no name of its own and falls back to DEBUG.
    SimpleFileLogger logger(path_);
    logger.log("hidden", 0);
    for (int level = 1; level <= 5; ++level) logger.log("x", level);
    std::istringstream lines(read(path_));
    for (const char* name : {"DEBUG", "INFO", "WARN", "ERROR", "DEBUG"}) {
        std::string line;
        std::getline(lines, line);
        EXPECT_THAT(
            line, MatchesRegex("[A-Z][a-z]+ [A-Z][a-z]+ [ 0-9][0-9] [0-9:]+ [0-9]+,\\[" + std::string(name) + "\\] x"));
    }
}

TEST_F(FileLog, KeepsALogForAModule) {
    ModuleLog log;
    // Before init() each call is refused with -1 and writes nothing.
    EXPECT_EQ(log.log("too early"), -1);
    EXPECT_EQ(log.logResultOnce(1, -2, "too early"), -1);
    log.init("FrameQueueError", std::string(200, 'c'), 7, 10'000, 3);
    const std::string path = folder_ / "logs/FrameQueueError.log";
    const auto lastLine = [&path] {
        const std::string text = read(path);
        const std::string line = text.substr(text.rfind("[FrameQueueError]"));
        // The tag was given with 200 characters and is expected to be cut to 127. Skipping "] ["
        // and 127 characters therefore lands on the bracket that closes it; a longer tag would
        // leave some of its letters in front.
        return line.substr(line.find("] [") + 3 + 127);  // behind module and tag
    };
    EXPECT_EQ(log.log("full"), 0);
    EXPECT_EQ(lastLine(), "] full\n");
    EXPECT_EQ(log.logResult(-2, "alloc"), 0);
    EXPECT_EQ(lastLine(), "] nRet:-2 alloc\n");
    EXPECT_EQ(log.logResultOnce(1, -2, "read"), 0);
    EXPECT_EQ(lastLine(), "] read nRet:-2 \n");
    // The same pair of number and result is written once. The next line is refused because of its
    // result -213 and not because of the number 2, since the same number goes through with -2
    // afterwards.
    EXPECT_EQ(log.logResultOnce(1, -2, "read"), -1);
    EXPECT_EQ(log.logResultOnce(2, -213, "read"), -1);
    EXPECT_EQ(log.logResultOnce(2, -2, "read"), 0);
}

TEST_F(FileLog, ReportsBugsWithTheirPlace) {
    writeBugLog("no frame", "queue.cpp", 12);
    EXPECT_THAT(read(logPath("RecordBug.log")), EndsWith(",[Bug] no frame (queue.cpp:12)\n"));
}

TEST(LogFolder, LiesBesideTheProgramUnlessSettingsNameAnother) {
    const TempFolder folder;
    EXPECT_THAT(getProgramDirectory(), MatchesRegex("/.*/"));
    // This test has no fixture and needs Settings::logFolder to be empty, as the fixture leaves
    // it; then the program folder decides.
    Settings::instance().programFolder = folder / "program";
    EXPECT_EQ(getProgramDirectory(), folder / "program/");
    EXPECT_EQ(logPath("a.log"), folder / "program/system_log/a.log");
    // Nobody else made this folder: asking for a path with logPath() creates it.
    EXPECT_TRUE(std::filesystem::is_directory(folder / "program/system_log"));
    Settings::instance().programFolder.clear();
}
