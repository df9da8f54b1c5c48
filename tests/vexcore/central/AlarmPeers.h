#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "platform/PollWaker.h"
#include "platform/Thread.h"
#include "vexcore/DeviceInfoEx.h"

namespace vexcore {

/// Devices on loopback that know what an alarm connection needs and nothing else. One thread serves them all.
class AlarmPeers {
public:
    explicit AlarmPeers(int count);
    ~AlarmPeers();

    static std::string idOf(int device) { return "PEER-" + std::to_string(device); }
    DeviceInfoEx account(int device) const;
    std::vector<DeviceInfoEx> accounts() const;

    enum class Manner { polite, silent, absent, endless };
    /// Silent ones take connections and say nothing; absent ones have gone, with all their connections. Endless
    /// ones begin each answer as if it had 64 MB.
    void set(int device, Manner manner);

    /// Bytes for a device's alarm connection, as they stand.
    void send(int device, const std::string& bytes);
    /// Waits until that many commands of a kind have come from this side, over all devices; false after 20 seconds.
    bool await(int command, int count);
    int count(int command);
    /// How many have closed their alarm channel and then logged out over the same connection.
    int countGoodbyes();

    /// A command as it travels.
    static std::string frame(int command, const std::string& body, std::uint32_t sequence = 7);
    /// 551 with that code, and 554 with these.
    static std::string alarm(int device, int code);
    static std::string alarms(int device, const std::vector<int>& codes);

private:
    struct Link {
        int device = 0;
        std::string in, out;
        bool isAlarms = false;
        int lastCommand = 0;
    };
    struct Peer {
        int listener = -1;
        std::uint16_t port = 0;
        Manner manner = Manner::polite;
        std::string early;  // for the alarm connection once there is one
    };

    static void listen(Peer& peer);
    static void flush(int handle, Link& link);
    void serve();
    void change(const std::function<void()>& task);
    void take(int handle, Link& link);
    void answer(int handle, Link& link, const std::string& bytes);

    std::mutex mutex_;
    std::condition_variable heard_;
    std::vector<Peer> peers_;
    std::map<int, Link> links_;  // by handle
    std::map<int, int> counts_;
    int goodbyes_ = 0;
    bool isEnding_ = false;
    quenor::PollWaker waker_;
    quenor::Thread thread_;
};

}  // namespace vexcore
