#pragma once

#include <functional>
#include <string>
#include <thread>

namespace quenor {

/// A thread of the operating system. It is joined when this object ends or starts another one. It takes no signals:
/// they are for the application's threads.
class Thread {
public:
    Thread() = default;
    ~Thread() { join(); }
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    /// False when the system has no thread to give, or no memory for one. Debuggers and `top -H` show the first 15
    /// characters of the name.
    bool start(const std::string& name, std::function<void()> body);

    /// Waits for the end of the thread, if there is one.
    void join();
    bool isJoinable() const { return thread_.joinable(); }

    /// The system's number for the calling thread.
    static int currentId();

private:
    std::thread thread_;
};

}  // namespace quenor
