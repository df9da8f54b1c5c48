#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "base/net/GroupSockets.h"
#include "tests/OwnNamespace.h"
#include "tests/TwoNetworks.h"

namespace vexcore {

/// A device in one of the networks of tests/TwoNetworks.h, whose words a test chooses.
class NearDevice {
public:
    /// Its address is 10.1.NETWORK.HOST, HOST from 128 up.
    explicit NearDevice(int network, int host = 128) : ip_(ipOf(network, host)) {
        // Sockets stay in the network namespace of the thread that made them.
        std::thread([&] {
            const int space = ::open(("/run/netns/cams" + std::to_string(network)).c_str(), O_RDONLY);
            EXPECT_EQ(setns(space, CLONE_NEWNET), 0);
            ::close(space);
            EXPECT_TRUE(mouth_.open() && mouth_.bind({ip_, 30001}));
            EXPECT_TRUE(mouth_.joinMulticastGroup(group_, "10.1." + std::to_string(network) + ".2"));
            EXPECT_TRUE(ear_.open() && ear_.bindMulticast(group_, "10.1." + std::to_string(network) + ".2"));
        }).join();
    }

    const std::string& getIp() const { return ip_; }

    void tellAll(const std::string& datagram, std::uint16_t port = 31002) { tell(datagram, {group_.address, port}); }
    void tell(const std::string& datagram, const quenor::Endpoint& to) {
        EXPECT_EQ(mouth_.sendTo(datagram.data(), int(datagram.size()), to), int(datagram.size()));
    }
    /// What is said in the group; empty when nothing comes for that long.
    std::string hearGroup(quenor::Endpoint* from = nullptr, int timeoutMs = 15000) {
        return hear(ear_, from, timeoutMs);
    }
    /// What is said to the device alone.
    std::string hearOwn(quenor::Endpoint* from = nullptr, int timeoutMs = 15000) {
        return hear(mouth_, from, timeoutMs);
    }

private:
    static std::string ipOf(int network, int host) {
        return "10.1." + std::to_string(network) + '.' + std::to_string(host);
    }
    static std::string hear(quenor::QNSocket& socket, quenor::Endpoint* from, int timeoutMs) {
        char bytes[4096];
        const int length = socket.recvFrom(bytes, sizeof bytes, from, timeoutMs);
        return length < 0 ? std::string() : std::string(bytes, std::size_t(length));
    }

    const std::string ip_;
    const quenor::Endpoint group_ = quenor::deviceGroup(quenor::IPVersion::v4);
    quenor::QNSocket mouth_{quenor::IPVersion::v4, quenor::SocketType::datagram};
    quenor::QNSocket ear_{quenor::IPVersion::v4, quenor::SocketType::datagram};
};

}  // namespace vexcore
