#include "base/thread/QNThread.h"

#include <exception>

#include "base/log/Messages.h"
#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace quenor {

QNThread::~QNThread() { stopThread(); }

int QNThread::lockedStart() {
    if (running_.exchange(true)) return -5;
    const std::lock_guard guard(threadMutex_);
    threadId_ = 0;
    if (!thread_.start(name_, [this] { work(); })) {
        running_ = false;
        return -2;
    }
    threadId_.wait(0);
    return 0;
}

int QNThread::stopThread() {
    const std::lock_guard guard(threadMutex_);
    const bool ran = running_;
    thread_.join();
    return ran ? 0 : -4;
}

int QNThread::stop() {
    const std::int64_t begin = Clock::steady();
    stopThread();
    return Clock::steady() - begin < 5 * Second ? -4 : 0;
}

void QNThread::work() {
    threadId_ = Thread::currentId();
    threadId_.notify_all();  // first, since whoever starts the thread waits for it
    const auto self = [this] { return "thread(" + name_ + "),threadId=" + std::to_string(threadId_); };
    withinMemory("a message", [&] { debugMessage("start " + self()); });
    int result = -1;
    try {
        result = run();
    } catch (...) {  // it would end the whole program
        withinMemory("a message", [&] { debugMessage(self() + " ended by exception: " + currentExceptionText()); });
    }
    withinMemory("a message", [&] { debugMessage("stop " + self()); });
    result_ = result;
    running_ = false;
}

std::string currentExceptionText() {
    try {
        throw;
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "unknown exception";
    }
}

}  // namespace quenor
