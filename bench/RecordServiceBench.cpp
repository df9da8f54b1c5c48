// Records a minute of 16 cameras of 8 Mbit/s as fast as the disk takes it, beside bare writes of as many bytes, a
// megabyte each. Processor time is that of the whole process, the kernel's for it apart. What the process itself does
// to a byte is told in copies in memory, too. VEX_BENCH_DISK names the folder; it needs 6 GB.
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "platform/File.h"
#include "vexcore/EncoderType.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/recording/RecordService.h"
#include "vexcore/storage/IndexedDirectory.h"

using namespace vexcore;

namespace {

constexpr int Cameras = 16, Seconds = 60, Rate = 25;
constexpr int KeySize = 160'000, PictureSize = 35'000;
constexpr std::size_t Total = std::size_t{KeySize + (Rate - 1) * PictureSize} * Seconds * Cameras;

struct Usage {
    double own = 0, kernel = 0, time = 0;  // seconds
};

Usage measure(const std::function<void()>& work) {
    const auto now = [] {
        rusage usage;
        ::getrusage(RUSAGE_SELF, &usage);
        const auto seconds = [](const timeval& t) {
            return static_cast<double>(t.tv_sec) + static_cast<double>(t.tv_usec) / 1e6;
        };
        return Usage{seconds(usage.ru_utime), seconds(usage.ru_stime),
                     static_cast<double>(quenor::Clock::steady()) / 1e6};
    };
    const Usage begin = now();
    work();
    const Usage end = now();
    return {end.own - begin.own, end.kernel - begin.kernel, end.time - begin.time};
}

class Recorder : public RecordNotices {
public:
    explicit Recorder(const std::string& folder) {
        DirectorySettings settings;
        settings.root = settings.diskName = folder;
        settings.usableSpace = std::int64_t{36} << 27;
        directories_.setDirectories({settings});
        for (int camera = 1; camera <= Cameras; ++camera) {
            const RecordInfo source("bench", "10.0.0.1", camera);
            directories_.setPolicy({sourceOf(source)});
            cameras_.push_back(std::make_unique<RecordService>(source, directories_, *threads_, *this));
            cameras_.back()->setReasons({{0, 0}}, false);
        }
    }
    ~Recorder() override { directories_.stop(); }

    /// False when a picture was refused.
    bool record() {
        const std::string bytes(KeySize, 'x');
        const std::int64_t begin = quenor::Clock::localWall();
        bool isWhole = true;
        for (int i = 0; i < Seconds * Rate; ++i) {
            AVData frame;
            frame.setESStreamType(AVData::Video);
            frame.setEncoderType(EncoderType::H264);
            frame.setFrameType(i % Rate == 0 ? AVData::IFrame : AVData::PFrame);
            frame.setSequenceId(static_cast<std::uint32_t>(i));
            frame.setTimeStamp(begin + i * 1'000'000 / Rate);
            frame.setData(bytes.data(), i % Rate == 0 ? KeySize : PictureSize);
            for (const auto& camera : cameras_) isWhole = camera->push(frame) == 0 && isWhole;
            if (i % Rate == 0) awaitDisk();
        }
        cameras_.clear();
        threads_.reset();
        return isWhole;
    }

    void postAlarm(const AlarmInfoEx&) override {}
    void postState(const RecordInfo&, int) override {}

private:
    void awaitDisk() const {
        for (const auto& camera : cameras_) {
            while (camera->getStatus().state != RecordServiceStatus::NoData) ::usleep(500);
        }
    }

    RecordDirectories directories_{[](const DirectorySettings& settings) {
        const auto directory = std::make_shared<IndexedDirectory>(settings, std::make_shared<LocalDisk>(settings.root));
        directory->turn(nullptr);
        return directory;
    }};
    std::unique_ptr<RecordThreads> threads_ = std::make_unique<RecordThreads>(1);
    std::vector<std::unique_ptr<RecordService>> cameras_;
};

/// Into a file that has its room already, as those of recordings have.
Usage writeBare(const std::string& path) {
    const std::string bytes(1 << 20, 'x');
    quenor::File file;
    file.open(path, quenor::File::Write | quenor::File::Create);
    file.reserve(Total);
    return measure([&] {
        for (std::size_t at = 0; at < Total; at += bytes.size())
            file.write(bytes.data(), bytes.size(), static_cast<std::int64_t>(at));
        file.sync();
    });
}

void copy() {
    std::string from(Total / 64, 'x'), to(Total / 64, 'y');
    for (int i = 0; i < 64; ++i) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::DoNotOptimize(to.data());
    }
}

void BM_FromPushToDisk(benchmark::State& state) {
    const char* chosen = std::getenv("VEX_BENCH_DISK");
    const std::string folder =
        (chosen != nullptr ? std::string(chosen) : std::filesystem::temp_directory_path().string()) + "/vex-bench";
    quenor::Settings::instance().logFolder = folder + "/log";
    Usage ours, bare, copies;
    const auto add = [](Usage& sum, const Usage& usage) {
        sum.own += usage.own;
        sum.kernel += usage.kernel;
        sum.time += usage.time;
    };
    for (auto _ : state) {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        add(bare, writeBare(folder + "/bare"));
        std::filesystem::remove(folder + "/bare");
        add(copies, measure(copy));
        Recorder recorder(folder);
        const Usage usage = measure([&] {
            if (!recorder.record()) state.SkipWithError("a picture was refused");
        });
        add(ours, usage);
        state.SetIterationTime(usage.time);
    }
    std::filesystem::remove_all(folder);
    const double count = static_cast<double>(state.iterations());
    state.counters["own_s"] = ours.own / count;
    state.counters["kernel_s"] = ours.kernel / count;
    state.counters["bare_kernel_s"] = bare.kernel / count;
    state.counters["bare_time_s"] = bare.time / count;
    state.counters["copies"] = ours.own / copies.own;
    state.counters["core%_a_camera"] = 100 * (ours.own + ours.kernel) / count / (Seconds * Cameras);
}
BENCHMARK(BM_FromPushToDisk)->UseManualTime()->Iterations(4)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
