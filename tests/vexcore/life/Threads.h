#pragma once

#include <pthread.h>

#include <cstdint>
#include <functional>

#include "tests/vexcore/life/Machine.h"

/// The threads of one program on the machine, for whoever defines the calls by which they wait.
namespace life {

/// Whether the calling thread is one of the machine's.
bool isSimulated();
/// Lets others run until somebody calls those who wait for that object, or the time has come. Whether it was a call.
bool wait(const void* object, std::int64_t due);
void callAll(const void* object);
/// The same until that holds, which is asked again whenever a program has used the network.
bool waitForNetwork(const std::function<bool()>& holds, std::int64_t due);
void callNetwork();

int startThread(pthread_t* id, const pthread_attr_t* attributes, void* (*body)(void*), void* argument);
/// Returns when the thread has ended, as far as the machine goes.
void awaitEnd(pthread_t id);

}  // namespace life
