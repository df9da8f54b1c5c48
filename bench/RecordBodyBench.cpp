// Reads a list of 1,000 serial ports from its binary body, beside a reader of the same fields that was written by hand.
#include <benchmark/benchmark.h>

#include <vector>

#include "dictionary/engine/BinaryForm.h"
#include "vexcore/RS485Device.h"

using vexcore::RS485Device;

namespace {

const std::string& body() {
    static const std::string bytes = [] {
        std::vector<RS485Device> ports(1000);
        for (int i = 0; i < 1000; ++i) {
            ports[i].setComId(i);
            ports[i].setComName("Dome");
        }
        quenor::ByteWriter out;
        writeBinary(ports, out);
        return out.bytes();
    }();
    return bytes;
}

void byItsEntry(benchmark::State& state) {
    for (auto _ : state) {
        quenor::ByteReader in(body());
        std::vector<RS485Device> ports;
        if (!readBinary(in, ports) || ports.size() != 1000) state.SkipWithError("not read");
    }
}

struct Port {
    std::int32_t com = 0, baudRate = 9600, dataBits = 8, stopBits = 0, parity = 0, flowControl = 1;
    std::string name;

    bool read(quenor::ByteReader& in) {
        return in.read(com) && in.readText(32, name) && in.read(baudRate) && in.read(dataBits) && in.read(stopBits) &&
               in.read(parity) && in.read(flowControl);
    }
};

void byHand(benchmark::State& state) {
    for (auto _ : state) {
        quenor::ByteReader in(body());
        std::vector<Port> ports;
        std::uint32_t count = 0;
        for (in.read(count); count > 0; --count) {
            if (!ports.emplace_back().read(in)) state.SkipWithError("not read");
        }
        benchmark::DoNotOptimize(ports.data());
    }
}

BENCHMARK(byItsEntry)->Unit(benchmark::kMicrosecond)->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(byHand)->Unit(benchmark::kMicrosecond)->Repetitions(5)->ReportAggregatesOnly();

}  // namespace

BENCHMARK_MAIN();
