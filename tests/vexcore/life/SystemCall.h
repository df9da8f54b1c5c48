#pragma once

#include <pthread.h>
#include <sys/syscall.h>

#include <cerrno>

namespace life {

/// Asks the real system, past the functions that the machine defines. A failure gives the negative of its errno.
inline long systemCall(long number, long a = 0, long b = 0, long c = 0, long d = 0, long e = 0, long f = 0) {
    register long r10 asm("r10") = d;
    register long r8 asm("r8") = e;
    register long r9 asm("r9") = f;
    long result;
    asm volatile("syscall"
                 : "=a"(result)
                 : "a"(number), "D"(a), "S"(b), "d"(c), "r"(r10), "r"(r8), "r"(r9)
                 : "rcx", "r11", "memory");
    return result;
}

/// What the C library's function gives for that.
inline long answer(long result) {
    if (result >= 0 || result < -4095) return result;
    errno = static_cast<int>(-result);
    return -1;
}

int startRealThread(pthread_t* id, const pthread_attr_t* attributes, void* (*body)(void*), void* argument);

}  // namespace life
