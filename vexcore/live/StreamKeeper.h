#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/ThreadWaker.h"
#include "vexcore/Results.h"
#include "vexcore/session/Reconnector.h"
#include "vexcore/session/Worker.h"

namespace vexcore {

/// Keeps a stream running on a thread of its own: connects, takes frame after frame to whoever wants them, and connects
/// again. The object that it works for may be closed, or end, within a call to one of its listeners, on that very
/// thread; so the keeper is shared with the thread.
class StreamKeeper : public std::enable_shared_from_this<StreamKeeper> {
public:
    virtual ~StreamKeeper() = default;

    // As a worker does it.
    int start(const std::string& name);
    void stop() { worker_.stop(); }
    bool isRunning() const { return worker_.isRunning(); }
    /// What it connects to is another now, of which no former refusal says anything: it pauses no longer than usual.
    void tryAnew() { change_.wake(); }

    /// By which the device calls itself; empty when it's the one that we know.
    std::string getOtherDeviceId() const { return reconnector_.getOtherId(); }

protected:
    static constexpr std::int64_t never = -1;

    // All but `allow` happen on the thread.

    virtual void begin() {}
    /// 0 once there can be frames.
    virtual int connect() = 0;
    /// One frame, or none in time: 0 or Result::NothingReceived. Any other code ends the connection.
    virtual int pass() = 0;
    virtual void disconnect() = 0;
    /// How many microseconds later to connect again after a code of these two; or never. What the device refuses may
    /// take longer.
    virtual std::int64_t pauseAfter(bool wasConnected, int code) = 0;
    /// Not allowed, whatever waits for the device ends at once, and so does whatever begins to.
    virtual void allow(bool on) = 0;

    /// Opens what there can be frames from, and keeps the login until the end.
    int openWithLogin(const DeviceInfoEx& device, const std::function<int()>& open) {
        return reconnector_.connect(device, open);
    }
    /// Nobody wants to hear anything any more.
    bool isStopping() const { return stops_; }
    /// After the present frame.
    void endSoon() { stops_ = true; }

private:
    void run();
    void halt();

    std::atomic<bool> stops_{true};
    quenor::ThreadWaker end_, change_;
    Reconnector reconnector_;
    Worker worker_;
};

}  // namespace vexcore
