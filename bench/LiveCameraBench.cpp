// Watches 64 cameras of 4 Mbit/s for ten seconds, beside bare sockets that read the same bytes. Processor time is that
// of the whole process; the cameras are another one.
#include <benchmark/benchmark.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <atomic>
#include <cstdlib>
#include <memory>
#include <thread>
#include <vector>

#include "tests/TempFolder.h"
#include "tests/vexcore/OlderDevice.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/RemoteCamera2.h"

namespace {

using vexcore::AVFrameData;
using vexcore::RemoteCamera2;

constexpr int cameras = 64, pictures = 250;

/// One device with all the cameras. Its clip ends after ten seconds.
const vexcore::OlderDevice& device() {
    static const TempFolder folder;
    static const vexcore::OlderDevice device = [] {
        const std::string clip = folder / "clip.h264";
        const std::string make =
            "ffmpeg -nostdin -v fatal -f lavfi -i testsrc2=size=1280x720:rate=25 -frames:v 250 -c:v libx264 "
            "-preset ultrafast -bf 0 -b:v 4M -minrate 4M -maxrate 4M -bufsize 1M "
            "-x264-params aud=1:nal-hrd=cbr -g 50 " +
            clip;
        if (std::system(make.c_str()) != 0) std::abort();
        return vexcore::OlderDevice({"--clip", clip, "--cameras", std::to_string(cameras)});
    }();
    device.tell("media delay=38");
    return device;
}

/// Every picture, as an application gets it.
int watch(RemoteCamera2& camera) {
    int count = 0;
    AVFrameData frame;
    for (int quiet = 0; count < pictures && quiet < 4;) {
        const int result = camera.readEx(frame, false, true);
        if (result == 0) ++count;
        if (result != 0 && ++quiet && result != -213) break;
    }
    return count;
}

/// Takes the stream's bytes alone, into one buffer. Two quiet seconds are the end.
int readBare(RemoteCamera2& camera) {
    unsigned handle = 0;
    if (camera.getSocketHandle(handle) != 0) return 0;
    std::vector<char> buffer(1 << 20);
    for (pollfd item{int(handle), POLLIN, 0}; ::poll(&item, 1, 2000) == 1;) {
        if (::recv(int(handle), buffer.data(), buffer.size(), 0) <= 0) break;
    }
    return pictures;
}

void run(benchmark::State& state, int (*read)(RemoteCamera2&)) {
    for (auto _ : state) {
        state.PauseTiming();
        std::vector<std::unique_ptr<RemoteCamera2>> all;
        for (int i = 1; i <= cameras; ++i) all.push_back(std::make_unique<RemoteCamera2>(device().account(), i, 1));
        std::atomic<int> seen{0};
        for (const auto& camera : all) {
            if (camera->open() != 0) state.SkipWithError("not open");
        }
        state.ResumeTiming();
        std::vector<std::thread> threads;
        for (const auto& camera : all) threads.emplace_back([&] { seen += read(*camera); });
        for (std::thread& thread : threads) thread.join();
        state.PauseTiming();
        if (seen != cameras * pictures) state.SkipWithError("pictures were lost");
        for (const auto& camera : all) camera->close();
        state.ResumeTiming();
    }
    rusage use{};
    getrusage(RUSAGE_SELF, &use);
    state.counters["peak MB"] = double(use.ru_maxrss) / 1024;
}

void bare(benchmark::State& state) { run(state, readBare); }
void byTheKit(benchmark::State& state) { run(state, watch); }

BENCHMARK(bare)->Iterations(1)->Repetitions(3)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(byTheKit)->Iterations(1)->Repetitions(3)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
