#pragma once

#include <sys/types.h>

#include <atomic>
#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>

/// A simulated machine on which programs run for hours in a second. One thread of one program runs at a time, and time
/// passes only while all of them wait; a seed says who is next. So whatever happens there happens again with its seed.
/// CLibrary.cpp makes the C library's threads, locks, clocks and sleeps those of the machine.
namespace life {

inline constexpr std::int64_t Second = 1'000'000, Minute = 60 * Second, Hour = 60 * Minute, Forever = INT64_MAX;

/// What all its programs share. The first one is the test itself, which starts, ends and kills the others.
struct Machine {
    struct Program {
        pid_t process = 0;           // 0 when it doesn't run
        std::int64_t due = Forever;  // when one of its threads can go on
        std::atomic<int> turn{0};
        bool isListening = false;  // one of its threads waits for the network
        bool hasEnded = false;
    };
    static constexpr int MostPrograms = 4;

    std::int64_t steady = 0;      // microseconds, as all times here
    std::int64_t wallAhead = 0;   // of the clock on the wall, which somebody may set
    std::int64_t rightAhead = 0;  // of a right one
    std::uint64_t random = 0;
    std::uint64_t turns = 0;  // that threads had
    int running = 0;
    Program programs[MostPrograms];
    char failure[2000] = "";
};
extern Machine* machine;

/// Something that lives in memory which all programs share; each life has a new one.
template <class T>
T* makeShared();
void* mapShared(std::size_t size);

/// Begins a life: the calling thread is the machine's first program until `shutDown`.
void startUp(std::uint64_t seed);
void shutDown();

/// For the first program. They throw a Failure when another one has failed or crashed.
struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
};
void startProgram(int number, const std::function<void()>& work);
void killProgram(int number);
bool isRunning(int number);

void sleep(std::int64_t duration);
/// A number below that one.
std::uint64_t random(std::uint64_t below);
inline bool isChance(int percent) { return random(100) < static_cast<std::uint64_t>(percent); }
inline std::int64_t randomBetween(std::int64_t least, std::int64_t most) {
    return least + static_cast<std::int64_t>(random(most - least + 1));
}
/// Something doesn't hold that should. The program ends, and the test with it.
[[noreturn]] void fail(const std::string& what);

template <class T>
T* makeShared() {
    return new (mapShared(sizeof(T))) T;
}

}  // namespace life
