#pragma once

#include <map>
#include <mutex>
#include <string>

#include "base/thread/Singlton.h"

namespace quenor {

/// Knows threads by name, so that a report can say in which one something happened. No thread enters itself: a program
/// that wants names in its reports enters its own.
class ThreadInfoManager : public Singlton<ThreadInfoManager> {
public:
    /// A thread that is known already keeps its name and its value, which is whatever the program ties to the thread.
    void addThread(int threadId, const std::string& name, int value = 0);
    void removeThread(int threadId);
    /// The value stays.
    void renameThread(int threadId, const std::string& name);

    /// False and "UnknownThread" for any other thread.
    bool getThreadName(int threadId, std::string& name);
    /// False, without change, for a thread that wasn't added.
    bool getThreadValue(int threadId, int& value);

    /// Remembers a value and the local time of now as "year-month-day_hours:minutes:seconds".
    void setStamp(int value);
    int getStamp(std::string& time);

    /// Calls the function at once, in the calling thread, where a program could also start one. 0.
    static int callWith(const char* threadName, void (*function)(void*), void* argument);

    static const char* getSignalName(int signal);

private:
    std::mutex mutex_;
    std::map<int, std::string> threadNames_;
    std::map<int, int> threadValues_;
    int stamp_ = 0;
    std::string stampTime_;
};

}  // namespace quenor
