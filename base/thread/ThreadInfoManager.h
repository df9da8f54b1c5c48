#pragma once

#include <map>
#include <mutex>
#include <string>

#include "base/thread/Singlton.h"

namespace quenor {

/// Knows threads by name, so that a report can say in which one something happened.
class ThreadInfoManager : public Singlton<ThreadInfoManager> {
public:
    /// A thread that is known already keeps its name.
    void addThread(int threadId, const std::string& name);
    void removeThread(int threadId);
    void renameThread(int threadId, const std::string& name);

    /// False and "UnknownThread" for any other thread.
    bool getThreadName(int threadId, std::string& name);

    static const char* getSignalName(int signal);

private:
    std::mutex mutex_;
    std::map<int, std::string> threadNames_;
};

}  // namespace quenor
