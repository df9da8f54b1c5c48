// Reading a device's id through the controller, beside a bare socket that sends and receives the same bytes with the
// same peer.
#include <benchmark/benchmark.h>

#include <cstring>
#include <string>

#include "bench/Peer.h"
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

const std::string request = packed(readDeviceId, ChannelId(-1));
const std::string answer = packed(readDeviceId + 1, EtResult(0), DeviceId("SIM-0001"));

/// Gives every request the same answer.
Peer makeDevice() {
    return Peer([reply = answer](std::string_view asked) mutable -> const std::string& {
        // The sequence number of the request, which also changes the check byte.
        reply[22] = char(reply[22] ^ reply[4] ^ reply[5] ^ asked[4] ^ asked[5]);
        std::memcpy(&reply[4], &asked[4], 2);
        return reply;
    });
}

void controller(benchmark::State& state) {
    const Peer device = makeDevice();
    auto transfer = std::make_unique<TCPTransfer>(quenor::IPVersion::v4);
    transfer->open();
    transfer->connectTimed({"127.0.0.1", device.port()}, 1000);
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

void bareSocket(benchmark::State& state) { makeDevice().exchangeBare(state, request, answer.size()); }

BENCHMARK(controller)->UseRealTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(bareSocket)->UseRealTime()->Repetitions(5)->ReportAggregatesOnly();

}  // namespace

BENCHMARK_MAIN();
