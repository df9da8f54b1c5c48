#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>

#include "base/thread/GThread.h"
#include "vexcore/media/TSDataQueue.h"
#include "vexcore/tagAVFrameData.h"

namespace vexcore {

/// Reads a stream on a thread of its own and hands the frames to whoever asked for them.
class UnpackWorker {
public:
    /// Gets each piece of the stream on the worker's thread.
    using Read = std::function<void(Bytes)>;

    /// begin is called each time before the thread starts.
    UnpackWorker(const std::string& name, std::function<void()> begin, Read read);
    ~UnpackWorker();
    UnpackWorker(const UnpackWorker&) = delete;
    UnpackWorker& operator=(const UnpackWorker&) = delete;

    /// False inside the callback.
    bool start();
    /// Ends after the present call of the callback, which may itself call it, and forgets what wasn't read.
    void stop();
    /// 0, or Result::QueueFull when too much waits already.
    int input(const char* data, unsigned length);

    void setCallBack(long value, VEXC_STRUCT::UnpackageCallBack function, void* user);
    void deliver(VEXC_STRUCT::tagAVFrameData& frame);

private:
    struct CallBack {
        long value = 0;
        VEXC_STRUCT::UnpackageCallBack function = nullptr;
        void* user = nullptr;
    };

    int step();
    bool isWorker() const;

    std::function<void()> begin_;
    Read read_;
    TSDataQueue queue_;
    std::atomic<bool> stopped_{true};
    std::mutex callBackMutex_;
    CallBack callBack_;
    quenor::GThread thread_;
};

}  // namespace vexcore
