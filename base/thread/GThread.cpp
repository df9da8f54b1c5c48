#include "base/thread/GThread.h"

#include <new>
#include <utility>

#include "base/log/DebugPrinter.h"
#include "base/log/Messages.h"
#include "base/thread/SystemRunningFlag.h"
#include "base/thread/WithinMemory.h"
#include "base/thread/WorkerReports.h"
#include "platform/Program.h"
#include "platform/TimeUnits.h"

namespace quenor {
namespace {

/// For want of memory, nothing is reported, and the thread goes on.
template <class MakeText>
void report(int level, const MakeText& makeText) {
    withinMemory("a report", [&] {
        const std::string text = makeText();
        DebugPrinter::print(level, "%s\n", text.c_str());
        writeThreadException(text);
    });
}

}  // namespace

GThread::GThread(function<int> body, const std::string& name, function<int> setupStep, function<int> teardownStep)
    : QNThread(name),
      setupStep_(std::move(setupStep)),
      teardownStep_(std::move(teardownStep)),
      body_(std::move(body)),
      info_(0, name) {
    setHeartbeatInterval(210);
}

GThread::~GThread() {
    if (isRunning()) {
        report(3, [this] {
            return "force stop thread(" + info_.getThreadName() + "," + std::to_string(getThreadId()) + ")";
        });
    }
    stop();
}

bool GThread::start() {
    const QNMutexGuard guard(mutex_);
    if (isRunning()) return true;
    bodyCalls_ = 0;
    turns_ = 0;
    setUp_ = true;
    if (!runStep(setupStep_, Thread::currentId(), "setup", "setup failed. result= ")) return false;
    info_.setState(GThreadInfo::Running);
    waker_.reset();
    if (lockedStart() == 0) return true;
    info_.setState(GThreadInfo::Stopped);
    return false;
}

bool GThread::stop() {
    const QNMutexGuard guard(mutex_);
    info_.setState(GThreadInfo::Stopped);
    waker_.wake();
    stopThread();
    runsLeft_ = 0;
    if (!std::exchange(setUp_, false)) return true;
    return runStep(teardownStep_, getThreadId(), "teardown", "teardown failed,result=");
}

int GThread::run() {
    info_.setThreadId(getThreadId());
    const auto self = [this] {
        return " thread(" + info_.getThreadName() + "),threadId =" + std::to_string(getThreadId()) +
               "),pid = " + std::to_string(processId()) + ")";
    };
    withinMemory("a message", [&] { debugMessage("_________________start" + self()); });
    while (info_.getState() == GThreadInfo::Running && getSystemRunningFlag() && takeTurn()) continue;
    info_.setState(GThreadInfo::Stopped);
    runsLeft_ = 0;
    withinMemory("a message", [&] {
        debugMessage("_________________stop" + self() + ",result = (" + std::to_string(lastResult_) + ")");
    });
    return 0;
}

bool GThread::takeTurn() {
    if (turns_++ % (idleTurns_ + 1) != 0) {
        waker_.sleep(Second);
    } else {
        try {
            lastResult_ = body_();
        } catch (const std::bad_alloc&) {  // what it had to do now is lost, and there may be memory for the rest
            logException(getThreadId(), [] { return "no memory was left"; });
            waker_.sleep(Second);
            return true;
        } catch (...) {
            logException(getThreadId(), [] { return "running exception,message[" + currentExceptionText() + "]"; });
            return false;
        }
        ++bodyCalls_;
    }
    if (lastResult_ != 0) {
        withinMemory("a message", [this] {
            debugMessage("______________________thread(" + info_.getThreadName() +
                         ")failed,ready to stop,m_Result = " + std::to_string(lastResult_));
        });
        return false;
    }
    return runsLeft_ == 0 || --runsLeft_ != 0;
}

bool GThread::runStep(const function<int>& step, int threadId, const char* name, const char* failed) const {
    try {
        const int result = step();
        if (result == 0) return true;
        logException(threadId, [&] { return failed + std::to_string(result); });
    } catch (...) {
        logException(threadId, [=] { return name + (" exception,massage[" + currentExceptionText()) + "]"; });
    }
    return false;
}

void GThread::logException(int threadId, const std::function<std::string()>& text) const {
    report(1, [&] { return "thread(" + info_.getThreadName() + "," + std::to_string(threadId) + ") " + text(); });
}

}  // namespace quenor
