// A datagram there and back to its sender, through a bare socket and through ours, with the address as a number and as
// a text. An IPv6 zone is the dear part of a text.
#include <benchmark/benchmark.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "base/net/QNSocket.h"

namespace {

using quenor::Endpoint;
using quenor::IPVersion;
using quenor::NetAddress;
using quenor::QNSocket;

const Endpoint loopback{"127.0.0.1", 0, IPVersion::v4};
const Endpoint zoned{"fe80::1%lo", 0, IPVersion::v6};

/// A socket that hears what it sends.
struct Echo {
    explicit Echo(const Endpoint& local) : socket(local.version, quenor::SocketType::datagram) {
        if (!socket.open() || !socket.bind(local)) std::abort();
        text = *socket.getLocalAddress();
        address = *NetAddress::parse(text.address, text.port, text.version);
    }
    QNSocket socket;
    Endpoint text;
    NetAddress address;
    char data[1400] = {};
};

void require(benchmark::State& state, bool good) {
    if (!good) state.SkipWithError("a datagram was lost");
}

void bareSocket(benchmark::State& state, const Endpoint& local) {
    Echo echo(local);
    const int handle = echo.socket.getHandle();
    for (auto turn : state) {
        NetAddress from;
        socklen_t length = NetAddress::capacity;
        const auto* to = static_cast<const sockaddr*>(echo.address.data());
        ::sendto(handle, echo.data, sizeof echo.data, 0, to, echo.address.length());
        const auto count =
            ::recvfrom(handle, echo.data, sizeof echo.data, 0, static_cast<sockaddr*>(from.data()), &length);
        require(state, count == sizeof echo.data);
    }
}

void addresses(benchmark::State& state, const Endpoint& local) {
    Echo echo(local);
    for (auto turn : state) {
        echo.socket.sendTo(echo.data, sizeof echo.data, echo.address);
        NetAddress from;
        require(state, echo.socket.recvFrom(echo.data, sizeof echo.data, from, 1000) == sizeof echo.data);
    }
}

void texts(benchmark::State& state, const Endpoint& local) {
    Echo echo(local);
    for (auto turn : state) {
        echo.socket.sendTo(echo.data, sizeof echo.data, echo.text);
        Endpoint from;
        require(state, echo.socket.recvFrom(echo.data, sizeof echo.data, &from, 1000) == sizeof echo.data);
    }
}

BENCHMARK_CAPTURE(bareSocket, IPv4, loopback);
BENCHMARK_CAPTURE(addresses, IPv4, loopback);
BENCHMARK_CAPTURE(texts, IPv4, loopback);
BENCHMARK_CAPTURE(bareSocket, zone, zoned);
BENCHMARK_CAPTURE(addresses, zone, zoned);
BENCHMARK_CAPTURE(texts, zone, zoned);

}  // namespace

int main(int argumentCount, char** arguments) {
    if (!std::getenv("VEX_BENCH_NAMESPACE")) {  // where the loopback adapter may get an address with a zone
        constexpr char script[] = "ip link set lo up && ip address add fe80::1/64 dev lo nodad && exec \"$0\"";
        ::setenv("VEX_BENCH_NAMESPACE", "1", 1);
        ::execlp("unshare", "unshare", "-rn", "sh", "-c", script, arguments[0], nullptr);
        return 1;
    }
    benchmark::Initialize(&argumentCount, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
