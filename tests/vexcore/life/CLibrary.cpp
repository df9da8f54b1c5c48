// The functions of the C library by which programs wait and ask for the time. The threads of a simulated machine have
// these in their place, all others the real ones.

#include <dlfcn.h>
#include <fcntl.h>
#include <linux/futex.h>
#include <pthread.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <time.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>

#include "tests/vexcore/life/SystemCall.h"
#include "tests/vexcore/life/Threads.h"

using namespace life;

namespace {

// The first parameter serves only for its type, so that the result can be called like the function
// it stands for. RTLD_NEXT skips the library this code is in; a plain lookup could find the
// replacement again, which would then call itself without end.
template <class Function>
Function findReal(Function, const char* name) {
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}
// The static makes each function look up its real one once, at its first call.
#define REAL(name) static const auto real = findReal(&name, #name)

// In microseconds. Only the two wall clocks run ahead by wallAhead; whatever other clock is asked
// for gives the steady time.
std::int64_t now(clockid_t clock) {
    const bool isWall = clock == CLOCK_REALTIME || clock == CLOCK_REALTIME_COARSE;
    return machine->steady + (isWall ? machine->wallAhead : 0);
}
// Cuts off what is below a microsecond: 1500 ns become 1. Deadlines made from it therefore get one
// more, so as not to end early.
std::int64_t timeOf(const timespec& time) { return time.tv_sec * Second + time.tv_nsec / 1000; }
timespec specOf(std::int64_t time) { return {time / Second, time % Second * 1000}; }

/// What was written has the machine's time, not the real one.
template <class Result>
Result stamp(int file, Result result) {
    if (!isSimulated()) return result;
    // The caller looks at errno after a failed call, and futimens may overwrite it.
    const int error = errno;
    const timespec time = specOf(now(CLOCK_REALTIME)), both[] = {time, time};
    futimens(file, both);
    errno = error;
    return result;
}

// A wake calls all who wait at the word, however many were asked for, and tells of one. Waiters
// have to look at their word again anyway.
long useFutex(int* word, int operation, int value, const timespec* time) {
    if (operation == FUTEX_WAKE || operation == FUTEX_WAKE_BITSET) {
        callAll(word);
        return 1;
    }
    // FUTEX_WAIT gives a span, which counts from now, while FUTEX_WAIT_BITSET gives a point in
    // time. Without a time nothing is added to Forever.
    std::int64_t due = time == nullptr ? Forever : timeOf(*time) + 1;
    if (time != nullptr && operation == FUTEX_WAIT) due += machine->steady;
    // When the word has changed already, its wake may have passed, and nobody would end the wait.
    if (*static_cast<volatile int*>(word) != value) return answer(-EAGAIN);
    return life::wait(word, due) ? 0 : answer(-ETIMEDOUT);
}

// The due time is a steady one. The mutex is taken again after a timeout, too, as callers rely on
// holding it either way.
int awaitCall(pthread_cond_t* condition, pthread_mutex_t* mutex, std::int64_t due) {
    pthread_mutex_unlock(mutex);
    const bool isCalled = life::wait(condition, due);
    pthread_mutex_lock(mutex);
    return isCalled ? 0 : ETIMEDOUT;
}

}  // namespace

#pragma GCC visibility push(default)
extern "C" {

/// The standard library's atomics wait by it.
long syscall(long number, ...) noexcept {
    va_list list;
    va_start(list, number);
    long a[6];
    for (long& each : a) each = va_arg(list, long);
    va_end(list);
    // Without its flags, such as the one for private futexes. It means something only if the
    // number is that of futex, which is checked below.
    const int operation = static_cast<int>(a[1]) & FUTEX_CMD_MASK;
    const bool isKnown = operation == FUTEX_WAKE || operation == FUTEX_WAKE_BITSET || operation == FUTEX_WAIT ||
                         operation == FUTEX_WAIT_BITSET;
    if (number == SYS_futex && isKnown && isSimulated())
        return useFutex(reinterpret_cast<int*>(a[0]), operation, static_cast<int>(a[2]),
                        reinterpret_cast<const timespec*>(a[3]));
    return answer(systemCall(number, a[0], a[1], a[2], a[3], a[4], a[5]));
}

int pthread_create(pthread_t* id, const pthread_attr_t* attributes, void* (*body)(void*), void* argument) {
    return isSimulated() ? startThread(id, attributes, body, argument)
                         : startRealThread(id, attributes, body, argument);
}
int pthread_join(pthread_t id, void** result) {
    REAL(pthread_join);
    // The waiting is done in the machine's time. The real join is still needed for the result and
    // to release the thread.
    if (isSimulated()) awaitEnd(id);
    return real(id, result);
}

int pthread_mutex_lock(pthread_mutex_t* mutex) {
    REAL(pthread_mutex_lock);
    if (!isSimulated()) return real(mutex);
    // Unlocking calls all who wait for the mutex, but one of them gets it; the others find it busy
    // and wait again.
    int result;
    while ((result = pthread_mutex_trylock(mutex)) == EBUSY) life::wait(mutex, Forever);
    return result;
}
int pthread_mutex_unlock(pthread_mutex_t* mutex) {
    REAL(pthread_mutex_unlock);
    const int result = real(mutex);
    // After the real unlock, so that those who are called find it free.
    if (isSimulated()) callAll(mutex);
    return result;
}

int pthread_cond_wait(pthread_cond_t* condition, pthread_mutex_t* mutex) {
    REAL(pthread_cond_wait);
    return isSimulated() ? awaitCall(condition, mutex, Forever) : real(condition, mutex);
}
int pthread_cond_clockwait(pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock, const timespec* end) {
    REAL(pthread_cond_clockwait);
    if (!isSimulated()) return real(condition, mutex, clock, end);
    // Turns a time of the given clock into a steady one. With steady 100 and the wall clock 500
    // ahead, a wall time of 700 gives 700 - (600 - 100) + 1 = 201.
    return awaitCall(condition, mutex, timeOf(*end) - (now(clock) - machine->steady) + 1);
}
int pthread_cond_timedwait(pthread_cond_t* condition, pthread_mutex_t* mutex, const timespec* end) {
    REAL(pthread_cond_timedwait);
    return isSimulated() ? pthread_cond_clockwait(condition, mutex, CLOCK_REALTIME, end) : real(condition, mutex, end);
}
int pthread_cond_broadcast(pthread_cond_t* condition) {
    REAL(pthread_cond_broadcast);
    if (!isSimulated()) return real(condition);
    callAll(condition);
    return 0;
}
// Waking more than one is allowed, as waiters have to expect wakes without a reason.
int pthread_cond_signal(pthread_cond_t* condition) { return pthread_cond_broadcast(condition); }

int clock_gettime(clockid_t clock, timespec* time) noexcept {
    // The time a processor has spent is real for simulated threads, too.
    if (!isSimulated() || clock == CLOCK_PROCESS_CPUTIME_ID || clock == CLOCK_THREAD_CPUTIME_ID)
        return static_cast<int>(answer(systemCall(SYS_clock_gettime, clock, reinterpret_cast<long>(time))));
    ++machine->steady;  // so that who waits for a time without sleeping sees it come
    *time = specOf(now(clock));
    return 0;
}
time_t time(time_t* out) noexcept {
    timespec now;
    // By way of the function above, so asking here also moves the machine's time on by a
    // microsecond.
    clock_gettime(CLOCK_REALTIME, &now);
    if (out != nullptr) *out = now.tv_sec;
    return now.tv_sec;
}
int gettimeofday(timeval* out, void*) noexcept {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    *out = {now.tv_sec, now.tv_nsec / 1000};
    return 0;
}
int clock_nanosleep(clockid_t clock, int flags, const timespec* time, timespec* left) {
    REAL(clock_nanosleep);
    if (!isSimulated()) return real(clock, flags, time, left);
    // With steady 100 and the wall clock 500 ahead, a sleep until wall time 700 is due at 700 +
    // 100 - 600 = 200, and one for 50 at 150.
    life::wait(nullptr, timeOf(*time) + machine->steady - (flags & TIMER_ABSTIME ? now(clock) : 0));
    return 0;
}
int nanosleep(const timespec* time, timespec* left) { return clock_nanosleep(CLOCK_MONOTONIC, 0, time, left); }

int flock(int file, int operation) noexcept {
    // A simulated thread doesn't block in the kernel, where the machine's time couldn't go on for
    // it. It tries again each millisecond of that time instead. Who asked with LOCK_NB gets the
    // first answer.
    const bool waits = isSimulated() && (operation & LOCK_NB) == 0;
    while (true) {
        const long result = systemCall(SYS_flock, file, waits ? operation | LOCK_NB : operation);
        if (!waits || result != -EWOULDBLOCK) return static_cast<int>(answer(result));
        life::wait(nullptr, machine->steady + 1000);  // another program may have it
    }
}

ssize_t pwrite(int file, const void* data, size_t length, off_t offset) {
    return stamp(file, answer(systemCall(SYS_pwrite64, file, reinterpret_cast<long>(data), length, offset)));
}
int fallocate(int file, int mode, off_t offset, off_t length) {
    return stamp(file, static_cast<int>(answer(systemCall(SYS_fallocate, file, mode, offset, length))));
}
int ftruncate(int file, off_t length) noexcept {
    return stamp(file, static_cast<int>(answer(systemCall(SYS_ftruncate, file, length))));
}

}  // extern "C"
#pragma GCC visibility pop

// Goes past the replacement above, which would lead a simulated thread to startThread instead.
int life::startRealThread(pthread_t* id, const pthread_attr_t* attributes, void* (*body)(void*), void* argument) {
    const auto real = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    return real(id, attributes, body, argument);
}
