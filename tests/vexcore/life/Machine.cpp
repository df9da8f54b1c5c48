#include "tests/vexcore/life/Machine.h"

#include <linux/futex.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>
#include <vector>

#include "tests/vexcore/life/SystemCall.h"
#include "tests/vexcore/life/Threads.h"

namespace life {

Machine* machine;

namespace {

struct Thread {
    std::atomic<int> turn{0};
    std::int64_t due = 0;
    const void* object = nullptr;                      // that it waits for
    const std::function<bool()>* condition = nullptr;  // of the network, for which it waits
    bool isCalled = false, isWaiting = false, hasEnded = false;
    pthread_t id{};
    void* (*body)(void*) = nullptr;
    void* argument = nullptr;

    std::int64_t readyAt() const { return !isWaiting ? Forever : isCalled ? 0 : due; }
};
std::vector<Thread*> threads;  // of this program that live. Only the thread that runs touches them.
thread_local Thread* self;
int ownNumber;
bool isActive;
std::vector<std::pair<void*, std::size_t>> maps;

Machine::Program& own() { return machine->programs[ownNumber]; }

void give(std::atomic<int>& turn) {
    turn = 1;
    systemCall(SYS_futex, reinterpret_cast<long>(&turn), FUTEX_WAKE, 1);
}

/// A program that has the turn and is no more has crashed.
void lookForCrashes(std::uint64_t& turns, int& rounds) {
    siginfo_t state{};
    const Machine::Program& running = machine->programs[machine->running];
    if (running.process != 0 && waitid(P_PID, running.process, &state, WEXITED | WNOHANG | WNOWAIT) == 0 &&
        state.si_pid != 0) {
        throw Failure(*machine->failure != '\0' ? machine->failure
                                                : "a program crashed by signal " + std::to_string(state.si_status));
    }
    constexpr int MostRounds = 1200;  // two minutes, in which a busy computer gets to something
    if (std::exchange(turns, machine->turns) != machine->turns) rounds = 0;
    if (++rounds > MostRounds) throw Failure("a program stands still, and its time, too");
}

void await(std::atomic<int>& turn) {
    const timespec soon{0, 100'000'000};
    std::uint64_t turns = 0;
    for (int rounds = 0; turn == 0;) {
        const bool isTest = ownNumber == 0;
        systemCall(SYS_futex, reinterpret_cast<long>(&turn), FUTEX_WAIT, 0, isTest ? reinterpret_cast<long>(&soon) : 0);
        if (isTest && turn == 0) lookForCrashes(turns, rounds);
    }
    turn = 0;
}

/// Who is next: a thread of this program, or another program.
struct Next {
    Thread* thread = nullptr;
    int program = 0;
};
Next findNext() {
    while (true) {
        std::vector<Next> ready;
        std::int64_t soonest = Forever;
        const auto look = [&](std::int64_t due, const Next& next) {
            if (due <= machine->steady) ready.push_back(next);
            soonest = std::min(soonest, due);
        };
        for (Thread* thread : threads) look(thread->readyAt(), {thread, ownNumber});
        for (int i = 0; i < Machine::MostPrograms; ++i) {
            if (i != ownNumber) look(machine->programs[i].due, {nullptr, i});
        }
        if (!ready.empty()) return ready[random(ready.size())];
        if (soonest == Forever) fail("all threads wait for one another");
        machine->steady = soonest;
    }
}

void lookAtNetwork() {
    for (Thread* thread : threads)
        thread->isCalled = thread->isCalled || (thread->condition != nullptr && (*thread->condition)());
}

void giveTo(int program) {
    machine->running = program;
    give(machine->programs[program].turn);
}

Thread* choose() {
    ++machine->turns;
    while (true) {
        const Next next = findNext();
        if (next.thread != nullptr) {
            next.thread->isWaiting = false;
            return next.thread;
        }
        own().due = Forever;
        for (const Thread* thread : threads) {
            own().due = std::min(own().due, thread->readyAt());
            own().isListening |= thread->condition != nullptr;
        }
        giveTo(next.program);
        await(own().turn);
        own().due = Forever;
        own().isListening = false;
        lookAtNetwork();
    }
}

void* begin(void* given) {
    auto* me = self = static_cast<Thread*>(given);
    await(me->turn);
    void* result = me->body(me->argument);
    me->hasEnded = true;
    callAll(me);
    std::erase(threads, me);
    Thread* next = choose();
    self = nullptr;  // what the C library still does for this thread, it does beside the others
    give(next->turn);
    return result;
}

void become(int program) {
    ownNumber = program;
    self = new Thread;
    threads = {self};
    isActive = true;
}

}  // namespace

void* mapShared(std::size_t size) {
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    maps.emplace_back(memory, size);
    return memory;
}

void startUp(std::uint64_t seed) {
    machine = makeShared<Machine>();
    machine->random = seed * 0x9E3779B97F4A7C15 + 1;
    for (int i = 0; i < 10; ++i) random(2);  // seeds beside one another begin alike
    machine->steady = Hour;
    become(0);
}

void shutDown() {
    for (int i = 1; i < Machine::MostPrograms; ++i) killProgram(i);
    isActive = false;
    self = nullptr;
    for (const auto& [memory, size] : maps) munmap(memory, size);
    maps.clear();
}

void startProgram(int number, const std::function<void()>& work) {
    Machine::Program& program = machine->programs[number];
    program.turn = 0;
    program.hasEnded = false;
    program.due = machine->steady;
    const pid_t process = fork();
    if (process == 0) {
        become(number);
        await(own().turn);
        own().due = Forever;
        work();
        threads.clear();
        own().hasEnded = true;
        giveTo(findNext().program);
        while (true) systemCall(SYS_pause);  // until it is killed: whatever it has open ends then and not at any time
    }
    program.process = process;
}

void killProgram(int number) {
    Machine::Program& program = machine->programs[number];
    if (program.process == 0) return;
    kill(program.process, SIGKILL);
    waitpid(program.process, nullptr, 0);
    program.process = 0;
    program.due = Forever;
    program.isListening = false;
    callNetwork();
}

bool isRunning(int number) {
    Machine::Program& program = machine->programs[number];
    if (program.hasEnded) killProgram(number);
    return program.process != 0;
}

void sleep(std::int64_t duration) { wait(nullptr, machine->steady + duration); }

std::uint64_t random(std::uint64_t below) {
    std::uint64_t& x = machine->random;
    x ^= x << 13, x ^= x >> 7, x ^= x << 17;
    return below < 2 ? 0 : (x >> 11) % below;
}

void fail(const std::string& what) {
    std::snprintf(machine->failure, sizeof machine->failure, "%s", what.c_str());
    if (ownNumber == 0) throw Failure(what);
    _exit(1);
}

bool isSimulated() { return isActive && self != nullptr; }

bool wait(const void* object, std::int64_t due) {
    Thread* me = self;
    me->object = object;
    me->due = due;
    me->isCalled = false;
    me->isWaiting = true;
    Thread* next = choose();
    if (next != me) {
        give(next->turn);
        await(me->turn);
    }
    me->object = nullptr;
    return me->isCalled;
}

void callAll(const void* object) {
    for (Thread* thread : threads) thread->isCalled |= thread->isWaiting && thread->object == object;
}

bool waitForNetwork(const std::function<bool()>& holds, std::int64_t due) {
    self->condition = &holds;
    const bool isCalled = wait(nullptr, due);
    self->condition = nullptr;
    return isCalled;
}

void callNetwork() {
    lookAtNetwork();
    for (Machine::Program& program : machine->programs) {
        if (program.isListening) program.due = std::min(program.due, machine->steady);
    }
}

int startThread(pthread_t* id, const pthread_attr_t* attributes, void* (*body)(void*), void* argument) {
    auto* thread = new Thread;
    thread->body = body;
    thread->argument = argument;
    thread->isWaiting = true;
    threads.push_back(thread);
    const int result = startRealThread(id, attributes, begin, thread);
    if (result != 0) std::erase(threads, thread);
    thread->id = *id;
    return result;
}

void awaitEnd(pthread_t id) {
    const auto found = std::find_if(threads.begin(), threads.end(), [&](Thread* thread) { return thread->id == id; });
    if (found == threads.end()) return;
    const Thread* thread = *found;
    while (!thread->hasEnded) wait(thread, Forever);
}

}  // namespace life
