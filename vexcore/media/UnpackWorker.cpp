#include "vexcore/media/UnpackWorker.h"

#include <utility>

#include "platform/Thread.h"
#include "vexcore/Results.h"

namespace vexcore {

UnpackWorker::UnpackWorker(const std::string& name, std::function<void()> begin, Read read)
    : begin_(std::move(begin)),
      read_(std::move(read)),
      thread_(quenor::function<int>(&UnpackWorker::step, this), name) {}

UnpackWorker::~UnpackWorker() { stop(); }

bool UnpackWorker::start() {
    if (!stopped_) return true;
    if (isWorker()) return false;  // it is still reading what was given before
    thread_.stop();                // one that was stopped by its own callback
    begin_();
    queue_.open();
    stopped_ = false;
    if (thread_.start()) return true;
    stopped_ = true;
    return false;
}

void UnpackWorker::stop() {
    stopped_ = true;
    queue_.close();
    if (isWorker()) return queue_.clearBehindFront();  // what is given from now on is for the next start
    thread_.stop();
    queue_.clear();
}

bool UnpackWorker::isWorker() const {
    return thread_.isRunning() && thread_.getThreadId() == quenor::Thread::currentId();
}

int UnpackWorker::input(const char* data, unsigned length) {
    if (data == nullptr) return Result::NullPointer;
    return queue_.push(bytesOf(data, length)) ? 0 : Result::QueueFull;
}

int UnpackWorker::step() {
    const std::optional<Bytes> piece = queue_.front();
    if (!piece) return -1;
    read_(*piece);
    queue_.pop();
    return stopped_ ? -1 : 0;  // perhaps by the callback
}

void UnpackWorker::setCallBack(long value, VEXC_STRUCT::UnpackageCallBack function, void* user) {
    const std::lock_guard guard(callBackMutex_);
    callBack_ = {value, function, user};
}

void UnpackWorker::deliver(VEXC_STRUCT::tagAVFrameData& frame) {
    CallBack callBack;
    {
        const std::lock_guard guard(callBackMutex_);
        callBack = callBack_;
    }
    if (callBack.function != nullptr && !stopped_) callBack.function(callBack.value, &frame, callBack.user);
}

}  // namespace vexcore
