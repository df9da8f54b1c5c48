// Reading a device's id through the controller, beside a bare socket that sends and receives the same bytes with the
// same peer.
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <string>
#include <thread>

#include "pelorus/controller/SDKCommandParser.h"
#include "pelorus/controller/SDK_DeviceController.h"
#include "pelorus/controller/Transfers.h"
#include "pelorus/messages/ChannelId.h"
#include "pelorus/messages/DeviceId.h"
#include "pelorus/messages/EtResult.h"

using namespace pelorus;

namespace {

constexpr int readDeviceId = 30521;

template <class... Messages>
std::string packed(int commandId, const Messages&... messages) {
    BodyList body;
    (pushDomain(messages, body), ...);
    std::string packet;
    SDKCommandParser::createCommand({.commandId = std::uint32_t(commandId)}, body, packet);
    return packet;
}

/// Gives every request the same answer, as fast as it can.
class Device {
public:
    Device() : listener_(::socket(AF_INET, SOCK_STREAM, 0)) {
        ::bind(listener_, reinterpret_cast<sockaddr*>(&address_), sizeof address_);
        ::listen(listener_, 1);
        socklen_t length = sizeof address_;
        ::getsockname(listener_, reinterpret_cast<sockaddr*>(&address_), &length);
        thread_ = std::thread([this] { serve(); });
    }
    ~Device() {
        thread_.join();
        ::close(listener_);
    }

    const sockaddr_in& address() const { return address_; }
    const std::string request = packed(readDeviceId, ChannelId(-1));
    const std::string answer = packed(readDeviceId + 1, EtResult(0), DeviceId("SIM-0001"));

private:
    // A request comes in one piece here.
    void serve() {
        const int connection = ::accept(listener_, nullptr, nullptr);
        const int on = 1;
        ::setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        std::string reply = answer;
        char data[4096];
        while (::recv(connection, data, sizeof data, 0) > 0) {
            // The sequence number of the request, which also changes the check byte.
            reply[22] = char(reply[22] ^ reply[4] ^ reply[5] ^ data[4] ^ data[5]);
            std::memcpy(&reply[4], &data[4], 2);
            if (::send(connection, reply.data(), reply.size(), 0) < 0) break;
        }
        ::close(connection);
    }

    sockaddr_in address_{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    int listener_;
    std::thread thread_;
};

void controller(benchmark::State& state) {
    const Device device;
    auto transfer = std::make_unique<TCPTransfer>(quenor::IPVersion::v4);
    transfer->open();
    transfer->connectTimed({"127.0.0.1", ntohs(device.address().sin_port)}, 1000);
    auto& manager = DeviceSessionManager::getInstance();
    const int session = manager.addSession(quenor::SafePointer(new SDKSession({}, std::move(transfer))));
    SDK_DeviceController controller;
    controller.attachSession(session);
    for (auto _ : state) {
        std::string id;
        if (controller.getDeviceId(id) != 0) state.SkipWithError("no answer");
    }
    state.SetItemsProcessed(state.iterations());
    manager.removeSession(session);
}

void bareSocket(benchmark::State& state) {
    const Device device;
    const int connection = ::socket(AF_INET, SOCK_STREAM, 0);
    const int on = 1;
    ::setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    ::connect(connection, reinterpret_cast<const sockaddr*>(&device.address()), sizeof device.address());
    char data[4096];
    for (auto _ : state) {
        ::send(connection, device.request.data(), device.request.size(), 0);
        if (::recv(connection, data, sizeof data, 0) != ssize_t(device.answer.size())) state.SkipWithError("no answer");
    }
    state.SetItemsProcessed(state.iterations());
    ::close(connection);
}

BENCHMARK(controller)->UseRealTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(bareSocket)->UseRealTime()->Repetitions(5)->ReportAggregatesOnly();

}  // namespace

BENCHMARK_MAIN();
