// Reading a device's clock server through the library, beside a bare socket that sends and receives the same bytes with
// the same peer.
#include <benchmark/benchmark.h>

#include <string>

#include "bench/Peer.h"
#include "vexcore/NTPParam.h"
#include "vexcore/RemoteHardwareConfigure.h"
#include "vexcore/protocol/CommandBody.h"
#include "vexcore/protocol/CommandHead.h"
#include "vexcore/protocol/ConfigureHead.h"
#include "vexcore/protocol/ResponseCommand.h"
#include "vexcore/protocol/UdpCommandHead.h"

using namespace vexcore;

namespace {

constexpr int ntpSetting = 14;
constexpr const char* id = "SIM-0001";

std::string frame(const std::string& command) {
    UdpCommandHead head;
    head.bodyLength = std::uint32_t(command.size());
    return head.write() + command;
}

std::string configure(Operator operation, std::string body) {
    ConfigureHead head;
    head.operatorType = std::uint8_t(operation);
    head.subCommandId = ntpSetting;
    head.param = {.ipProtoVer = 1, .deviceId = id, .deviceType = 1};
    return frame(buildCommand(configureCommandId, head.write() + body, id));
}

std::string ntpBody() {
    const NTPParam ntp;
    std::string body;
    writeBody(refer(ntp), configureRow(ntpSetting), body);
    return body;
}

const std::string request = configure(Operator::get, writeQuestion(configureRow(ntpSetting)));
const std::string answer = configure(Operator::get, ntpBody());

/// Says yes to whatever isn't a setting.
Peer makeDevice() {
    return Peer([reply = std::string()](std::string_view asked) mutable -> const std::string& {
        CommandHead head;
        head.read(asked.substr(UdpCommandHead::length));
        if (head.commandId == configureCommandId) return answer;
        if (head.commandId == 415) {
            reply = frame(
                buildCommand(416, std::string("<CommunicationModeResponse CommunicationMode=\"0\"/>") + '\0', id));
        } else {
            reply =
                frame(buildCommand(ResponseCommand::commandId, ResponseCommand{.command = head.commandId}.write(), id));
        }
        return reply;
    });
}

void library(benchmark::State& state) {
    const Peer device = makeDevice();
    InetAddr address;
    address.setIP("127.0.0.1");
    address.setPORT(device.port());
    DeviceInfoEx account;
    account.setDeviceAddr(address);
    account.setDeviceID(id);
    RemoteHardwareConfigure hardware(account);
    if (hardware.open() != 0) state.SkipWithError("no login");
    for (auto _ : state) {
        NTPParam ntp;
        if (hardware.getNTPParam(1, ntp) != 0) state.SkipWithError("no answer");
    }
    state.SetItemsProcessed(state.iterations());
    hardware.close();
}

void bareSocket(benchmark::State& state) { makeDevice().exchangeBare(state, request, answer.size()); }

BENCHMARK(library)->UseRealTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(bareSocket)->UseRealTime()->Repetitions(5)->ReportAggregatesOnly();

}  // namespace

BENCHMARK_MAIN();
