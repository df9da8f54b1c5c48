#include "base/thread/ThreadInfoManager.h"

#include "base/time/DateTime.h"

namespace quenor {

void ThreadInfoManager::addThread(int threadId, const std::string& name, int value) {
    const std::lock_guard guard(mutex_);
    threadNames_.emplace(threadId, name);
    threadValues_.emplace(threadId, value);
}

void ThreadInfoManager::removeThread(int threadId) {
    const std::lock_guard guard(mutex_);
    threadNames_.erase(threadId);
    threadValues_.erase(threadId);
}

void ThreadInfoManager::renameThread(int threadId, const std::string& name) {
    const std::lock_guard guard(mutex_);
    threadNames_[threadId] = name;
}

bool ThreadInfoManager::getThreadName(int threadId, std::string& name) {
    const std::lock_guard guard(mutex_);
    const auto found = threadNames_.find(threadId);
    name = found == threadNames_.end() ? "UnknownThread" : found->second;
    return found != threadNames_.end();
}

bool ThreadInfoManager::getThreadValue(int threadId, int& value) {
    const std::lock_guard guard(mutex_);
    const auto found = threadValues_.find(threadId);
    if (found == threadValues_.end()) return false;
    value = found->second;
    return true;
}

void ThreadInfoManager::setStamp(int value) {
    std::string time = currentTimeText();
    time.replace(time.find(' '), 1, "_");
    const std::lock_guard guard(mutex_);
    stamp_ = value;
    stampTime_ = std::move(time);
}

int ThreadInfoManager::getStamp(std::string& time) {
    const std::lock_guard guard(mutex_);
    time = stampTime_;
    return stamp_;
}

int ThreadInfoManager::callWith(const char*, void (*function)(void*), void* argument) {
    function(argument);
    return 0;
}

const char* ThreadInfoManager::getSignalName(int signal) {
    switch (signal) {
        case 1:
            return "Hangup (POSIX)";
        case 2:
            return "Terminal interrupt (ANSI)";
        case 3:
            return "Terminal quit (POSIX)";
        case 4:
            return "Illegal instruction (ANSI)";
        case 5:
            return "Trace trap (POSIX)";
        case 6:
            return "IOT Trap (4.2 BSD)";
        case 7:
            return "BUS error (4.2 BSD)";
        case 8:
            return "Floating point exception (ANSI)";
        case 9:
            return "Kill(can't be caught or ignored) (POSIX)";
        case 10:
            return "User defined signal 1 (POSIX)";
        case 11:
            return "Invalid memory segment access (ANSI)";
        case 15:
            return "Termination (ANSI)";
        case 16:
            return "Stack fault";
        case 25:
            return "File size limit exceeded (4.2 BSD)";
        default:
            return "Unknown SignalId";
    }
}

}  // namespace quenor
