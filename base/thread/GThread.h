#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "base/thread/Function.h"
#include "base/thread/GThreadInfo.h"
#include "base/thread/QNMutex.h"
#include "base/thread/QNThread.h"
#include "platform/ThreadWaker.h"

namespace quenor {

inline int gthreadNullStep() { return 0; }

/// A worker that calls its body over and over until it is stopped, the body returns something else than 0 or throws.
/// Only when memory runs out it goes on, a second later.
/// Whoever starts it runs the setup step first, and whoever stops it the teardown step last. What goes wrong stands in
/// "ThreadException.log". The worker itself must neither stop it nor drop its last reference.
class GThread : public QNThread {
public:
    GThread(function<int> body, const std::string& name, function<int> setupStep = gthreadNullStep,
            function<int> teardownStep = gthreadNullStep);
    ~GThread() override;

    /// True when the thread runs, also when it did before.
    bool start();
    /// Ends an idle turn at once and waits for the end of the body's present call. False when the teardown step failed.
    bool stop();

    /// What the body returned last.
    int getResult() const { return lastResult_; }
    int getBodyCallCount() const { return bodyCalls_; }

    /// Ends the worker after that many turns; 0 is no limit.
    void setRunCount(int count) { runsLeft_ = count; }
    /// After each call of the body, that many turns of a second go by without one.
    void setIdleTurns(int count) { idleTurns_ = count; }
    void setHeartbeatInterval(int interval) { info_.setHeartbeatInterval(interval); }

protected:
    int run() override;

private:
    bool takeTurn();
    bool runStep(const function<int>& step, int threadId, const char* name, const char* failed) const;
    void logException(int threadId, const std::function<std::string()>& text) const;

    QNMutex mutex_;
    function<int> setupStep_;
    function<int> teardownStep_;
    function<int> body_;
    GThreadInfo info_;
    ThreadWaker waker_;
    std::atomic<int> runsLeft_{0};
    std::atomic<int> idleTurns_{0};
    std::atomic<int> lastResult_{0};
    std::atomic<int> bodyCalls_{0};
    unsigned turns_ = 0;
    bool setUp_ = false;
};

}  // namespace quenor
