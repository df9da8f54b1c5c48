#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "base/thread/Errands.h"
#include "platform/Poll.h"
#include "vexcore/central/AlarmReceiver.h"
#include "vexcore/central/ConnectProbe.h"
#include "vexcore/central/Reception.h"
#include "vexcore/live/Opened.h"
#include "vexcore/session/Reconnector.h"

namespace vexcore {

class AlarmChannel;
class AlarmDevice;

/// What the devices have in common that one thread serves.
struct AlarmService {
    Reception& reception;
    AlarmReceiver& receiver;
    std::deque<std::shared_ptr<AlarmDevice>> reachable{};  ///< to be connected; the serving thread's
    std::mutex understanding{};                            ///< one long list after the other: each takes much memory
    quenor::Errands errands{};
};

/// A device that reports its alarms. It rests, is probed, connected and heard until the connection is lost; then it
/// rests again. The serving thread takes it from step to step and never waits for it.
class AlarmDevice : public std::enable_shared_from_this<AlarmDevice> {
public:
    AlarmDevice(const DeviceInfoEx& info, AlarmService& service) : info_(info), service_(service) {}

    const DeviceInfoEx& getInfo() const { return info_; }
    /// For devices that nobody wants to hear any more. All goodbyes together take a second at most.
    static void end(const std::vector<std::shared_ptr<AlarmDevice>>& devices);

    /// On a thread of its own, once the device is reachable. finish() takes the result.
    int connect();
    void finish(int result);

    // The rest is for the serving thread.

    void advance();
    void tellStateAgain() { told_.reset(); }

    struct Need {
        std::int64_t time;                         ///< when to advance it at the latest
        std::optional<quenor::PollItem> socket{};  ///< that calls for it sooner
    };
    Need getNeed() const;
    /// The socket is ready.
    void call() { isCalled_ = true; }

private:
    enum class Step { rests, isProbed, connects, reports, reportsMuch };
    static constexpr int underWay = 1;

    void probe();
    void awaitConnection();
    bool hasRoom() const { return !service_.reception.isFull(this); }
    void read();
    int readNext();
    void readLong();
    int receiveLong();
    int take(int result);
    void handOver();
    void lose(int result);
    void settle(int result);
    void tellState();

    const DeviceInfoEx info_;
    AlarmService& service_;
    Reconnector reconnector_;
    Opened<AlarmChannel> connection_;    // any thread may close it
    std::atomic<int> result_{underWay};  // of the thread that connects, or reads a long command

    // What was read last. Until there is a result it belongs to that thread.
    AlarmInfo alarm_;
    std::vector<AlarmInfoEx> list_;
    int kind_ = 0;

    // The rest belongs to the serving thread.

    Step step_ = Step::rests;
    std::int64_t due_ = 0;  // the end of the rest or of the probe
    std::optional<ConnectProbe> probe_;
    std::shared_ptr<AlarmChannel> channel_;
    bool isCalled_ = false;
    bool hasMore_ = false;             // some of what has come may still wait behind the socket
    std::deque<AlarmInfoEx> waiting_;  // of a list that was longer than there was room
    std::optional<int> state_, told_;
};

}  // namespace vexcore
