// Plays the life of a recorder by chance: cameras send, disks and an FTP server fail and come back, the recorder is
// killed and started again, another one records beside it, and somebody searches, plays and locks. What has to hold of
// all that, Audit.h tells. The whole machine is simulated (Machine.h), so hours pass in seconds, and a life that fails
// does so again.
//
// In half of the lives, disks take a few times what the cameras send and no more, and no picture may be lost for that.
// Now and then a recorder has so many cameras that it treats its disk otherwise. In half of the lives, clocks may be
// years off: the recorder's begins in the past at each start or is set wrong for some hours, the cameras' are wrong
// until somebody sets them, and nothing runs for days.
//
// Nobody expects anything of the seconds around a disk's trouble and of a night in which clocks change. Shares,
// sound, other picture sizes and power cuts don't occur yet.
//
//     LIFE=17 vexcore_life_tests                              plays life 17
//     LIFE=1 LAST_LIFE=500 LIFE_HOURS=24 vexcore_life_tests   plays 500 lives of a day until one fails
//     LIFE=17 LIFE_KEEP=/tmp/17 vexcore_life_tests            keeps its story, its disks and the recorder's logs
//
// The same life leaves the same bytes on its disks. So whoever tidies the recorder up, and wants to change nothing by
// that, plays some before and after and compares them.

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "tests/OwnNamespace.h"
#include "tests/vexcore/life/Life.h"
#include "tests/vexcore/life/Machine.h"

namespace {

std::int64_t chosen(const char* name, std::int64_t usual) {
    const char* text = std::getenv(name);
    return text == nullptr ? usual : std::atoll(text);
}

/// How it went in the end.
std::string lastLines(const std::string& path) {
    std::ifstream file(path);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    return text.substr(text.size() > 5000 ? text.find('\n', text.size() - 5000) : 0);
}

}  // namespace

TEST(Life, GoesOn) {
    if (!quenor::isInNamespace("")) return;
    const std::int64_t first = chosen("LIFE", 1), last = chosen("LAST_LIFE", std::getenv("LIFE") ? first : 3);
    for (std::int64_t seed = first; seed <= last && !HasFailure(); ++seed) {
        const TempFolder folder;
        try {
            const char* kept = std::getenv("LIFE_KEEP");
            life::playLife(seed, chosen("LIFE_HOURS", 1), folder / "life", kept == nullptr ? "" : kept);
        } catch (const life::Failure& failure) {
            ADD_FAILURE() << "life " << seed << ": " << failure.what() << "\n" << lastLines(folder / "life/story.txt");
        }
    }
}
