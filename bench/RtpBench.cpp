// A picture of 20 KB, as a camera of 4 Mbit/s has 25 a second: its 15 datagrams read from a bare socket, and put in
// order and together by ours. Only reading counts.
#include <benchmark/benchmark.h>
#include <sys/socket.h>

#include <array>
#include <chrono>
#include <cstdlib>
#include <string>

#include "base/net/RtpSession.h"
#include "base/text/Buffer.h"
#include "vexcore/live/RtpFrameAssembler.h"

namespace {

constexpr int pieces = 15;
constexpr std::size_t pieceLength = 1300;

class Camera {
public:
    Camera() : sockets_(quenor::IPVersion::v4) {
        vexcore::AVPacketHead head;
        head.length = pieces * pieceLength;
        quenor::Buffer bytes;
        if (!sockets_.open("127.0.0.1") || !bytes.alloc(72) || head.write(bytes) != 0) std::abort();
        heads_.assign(bytes.getData(), std::size_t(bytes.getLength()));
    }
    void show(const quenor::Endpoint& to) {
        ++time_;
        for (int i = 0; i < pieces; ++i) {
            const std::string datagram = quenor::writeRtp({.source = 1,
                                                           .sequence = ++sequence_,
                                                           .timestamp = time_,
                                                           .extensionId = 100,
                                                           .extension = heads_,
                                                           .payload = payload_});
            sockets_.rtp.sendTo(datagram.data(), int(datagram.size()), to);
        }
    }

private:
    quenor::RtpSockets sockets_;
    std::string heads_;
    const std::string payload_ = std::string(pieceLength, 'p');
    std::uint16_t sequence_ = 0;
    std::uint32_t time_ = 0;
};

template <class Read>
void measure(benchmark::State& state, const quenor::Endpoint& local, Read read) {
    Camera camera;
    for (auto turn : state) {
        camera.show(local);
        const auto begin = std::chrono::steady_clock::now();
        if (!read()) state.SkipWithError("a picture was lost");
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}

void bareSocket(benchmark::State& state) {
    quenor::RtpSockets sockets(quenor::IPVersion::v4);
    if (!sockets.open("127.0.0.1")) std::abort();
    std::array<char, 65535> buffer;
    measure(state, *sockets.rtp.getLocalAddress(), [&] {
        for (int i = 0; i < pieces; ++i) {
            if (::recv(sockets.rtp.getHandle(), buffer.data(), buffer.size(), 0) <= 0) return false;
        }
        return true;
    });
}

void frames(benchmark::State& state) {
    auto sockets = std::make_unique<quenor::RtpSockets>(quenor::IPVersion::v4);
    if (!sockets->open("127.0.0.1")) std::abort();
    const quenor::Endpoint local = *sockets->rtp.getLocalAddress();
    quenor::RtpSession session(std::move(sockets), 90000);
    vexcore::RtpFrameAssembler assembler;
    measure(state, local, [&] {
        quenor::RtpPacket piece;
        vexcore::AVPacketHead head;
        vexcore::Bytes body;
        while (session.receive(piece, 1000) == 0) {
            if (assembler.take(piece, head, body) == 0) return true;
        }
        return false;
    });
}

BENCHMARK(bareSocket)->UseManualTime();
BENCHMARK(frames)->UseManualTime();

}  // namespace

BENCHMARK_MAIN();
