#pragma once

#include <atomic>
#include <mutex>
#include <string>

#include "platform/Thread.h"

namespace quenor {

/// A thread whose work a subclass supplies. The subclass makes run() return and calls stop() in its own destructor,
/// since run() must not outlive it. Only other threads may stop it.
class QNThread {
public:
    QNThread() = default;
    explicit QNThread(const std::string& name) : name_(name) {}
    virtual ~QNThread();
    QNThread(const QNThread&) = delete;
    QNThread& operator=(const QNThread&) = delete;

    /// Returns as soon as the thread has begun: 0, -5 when it runs already, -2 when the system has no thread to give.
    int lockedStart();

    /// Waits for the thread's end: 0 when it ran, -4 when it had ended or never started.
    int stopThread();

    /// Ends the thread like the function above, but only one that takes longer than five seconds to end gives 0.
    int stop();

    bool isRunning() const { return running_; }

    /// What run() returned; 0 while it runs.
    int getResult() const { return running_ ? 0 : result_.load(); }

    /// The system's number of the thread, also after its end.
    int getThreadId() const { return threadId_; }

    void setName(const std::string& name) { name_ = name; }
    const std::string& getName() const { return name_; }

protected:
    virtual int run() = 0;

private:
    void work();

    std::mutex threadMutex_;  // held over the join too: whoever else stops the thread waits for the same end
    Thread thread_;
    std::string name_;
    std::atomic<bool> running_{false};
    std::atomic<int> result_{0};
    std::atomic<int> threadId_{0};
};

/// The text of the exception that is being handled.
std::string currentExceptionText();

}  // namespace quenor
