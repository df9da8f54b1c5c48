// Recording 16 cameras at once, to the end of the last sync, beside dd of as many bytes to the same disk; exporting ten
// minutes beside reading the file alone; finding one minute in a year and in ten years of 16 cameras, and 15 days
// beside reading their indexes alone; and how long 64 cameras wait at midnight for files on a full disk on which each
// has something locked, beside one without. VEX_BENCH_DISK names the folder; it needs 9 GB.
#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>

#include "platform/Process.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/LocalDisk.h"
#include "vexcore/playback/RecordKeeping.h"
#include "vexcore/playback/RecordPlayback.h"
#include "vexcore/playback/RecordSearch.h"
#include "vexcore/storage/IndexedDirectory.h"
#include "vexcore/storage/RecordStorage.h"

using namespace vexcore;

namespace {

constexpr int Cameras = 16;
constexpr std::int64_t Begin = 1'704'067'200;  // 2024-01-01
using quenor::SecondsPerDay;
constexpr std::size_t BlockSize = 2500 * 188;  // a second of 4 Mbit/s
constexpr int Seconds = 256;

std::string folder() {
    const char* chosen = std::getenv("VEX_BENCH_DISK");
    return (chosen != nullptr ? std::string(chosen) : std::filesystem::temp_directory_path().string()) + "/vex-bench";
}

struct Clean {
    Clean() { std::filesystem::remove_all(folder()), std::filesystem::create_directories(folder()); }
    ~Clean() { std::filesystem::remove_all(folder()); }
};

struct Queue : HeldFrames {
    bool continueAt(std::int64_t) override { return true; }
};

double secondsOf(const std::function<void()>& work) {
    const auto begin = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

double processorTimeOf(const std::function<void()>& work) {
    const std::clock_t begin = std::clock();
    work();
    return static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC;
}

/// A disk with room for all cameras.
class Recorder {
public:
    Recorder() {
        DirectorySettings settings;
        settings.root = settings.diskName = folder();
        settings.usableSpace = std::int64_t{60} << 27;
        for (int camera = 1; camera <= Cameras; ++camera) directories_.setPolicy({{"bench", "10.0.0.1", camera}});
        directories_.setDirectories({settings});
    }
    ~Recorder() { directories_.stop(); }

    bool record(int camera, int seconds) {
        Queue queue;
        RecordStorage storage(directories_, queue);
        storage.open({"bench", "10.0.0.1", camera}, false);
        bool isWritten = true;
        for (int second = 0; second < seconds; ++second) {
            RecordBlock block;
            block.packets = packets_;
            block.time = (Begin + second) * 1'000'000;
            block.seconds = 1;
            block.isKey = true;
            isWritten = storage.write(block) == 0 && isWritten;
        }
        return isWritten;
    }

    const std::shared_ptr<LocalDisk> disk = std::make_shared<LocalDisk>(folder());

private:
    RecordDirectories directories_{[this](const DirectorySettings& wanted) {
        const auto directory = std::make_shared<IndexedDirectory>(wanted, disk);
        directory->turn(nullptr);
        return directory;
    }};
    std::vector<std::uint8_t> packets_ = std::vector<std::uint8_t>(BlockSize, 0x47);
};

void BM_RecordSixteenCameras(benchmark::State& state) {
    double ours = 0, theirs = 0;
    int round = 0;
    for (auto _ : state) {
        const Clean clean;
        Recorder recorder;
        const auto copy = [&] {
            const std::string count = "count=" + std::to_string(BlockSize * Seconds * Cameras >> 20);
            const std::string target = "of=" + folder() + "/dd";
            theirs += secondsOf([&] {
                quenor::runProgram("dd", {"if=/dev/zero", target, "bs=1M", "conv=fsync", "status=none", count});
            });
        };
        // In turn first and second, as the disk may still be busy with the other one.
        const bool isFirst = round++ % 2 == 0;
        if (!isFirst) copy();
        const double recording = secondsOf([&] {
            std::vector<std::thread> threads;
            for (int camera = 1; camera <= Cameras; ++camera) {
                threads.emplace_back([&, camera] {
                    if (!recorder.record(camera, Seconds)) state.SkipWithError("a write failed");
                });
            }
            for (std::thread& thread : threads) thread.join();
        });
        if (isFirst) copy();
        ours += recording;
        state.SetIterationTime(recording);
    }
    state.counters["MB/s"] = static_cast<double>(BlockSize * Seconds * Cameras >> 20) * state.iterations() / ours;
    state.counters["of_dd"] = theirs / ours;
}
BENCHMARK(BM_RecordSixteenCameras)->UseManualTime()->Iterations(4)->Unit(benchmark::kMillisecond);

/// In pieces of 64 KB, beside as many bytes of a plain file.
void BM_ExportTenMinutes(benchmark::State& state) {
    constexpr std::size_t Length = 600 * BlockSize;
    const Clean clean;
    Recorder recorder;
    if (!recorder.record(1, 600)) state.SkipWithError("a write failed");
    const std::string plain = folder() + "/plain";
    std::ofstream(plain) << std::string(Length, 'x');
    std::vector<char> piece(64 << 10);
    double ours = 0, bare = 0;
    for (auto _ : state) {
        bare += processorTimeOf([&] {
            const auto file = recorder.disk->open(plain, FileUse::Read);
            for (std::size_t at = 0; at < Length; at += piece.size()) file->read(piece.data(), piece.size(), at);
        });
        std::size_t length = 0;
        const double time = processorTimeOf([&] {
            RecordPlayback playback;
            playback.open({recorder.disk}, RecordSource{"bench", "10.0.0.1", 1}, {Begin, Begin + 600});
            for (int count; (count = playback.read(piece.data(), static_cast<int>(piece.size()))) > 0;) length += count;
        });
        if (length != Length) state.SkipWithError("not all was read");
        ours += time;
        state.SetIterationTime(time);
    }
    state.counters["times_reading"] = ours / bare;
}
BENCHMARK(BM_ExportTenMinutes)->UseManualTime()->Iterations(8)->Unit(benchmark::kMillisecond);

/// Fills a day with 330 files, each with an item for every second.
void fill(Disk& disk, const RecordDay& day, std::int64_t begin) {
    constexpr int Files = 330, FileSeconds = SecondsPerDay / Files;
    disk.makeFolder(day.folder());
    std::ofstream index(day.index(), std::ios::binary);
    for (std::int64_t time = begin; time < begin + Files * FileSeconds; time += FileSeconds) {
        index << encodeIndexHead({recordFileName(day.source, time), time});
        std::string items;
        for (int second = 0; second < FileSeconds; ++second) {
            IndexItem item;
            item.time = second;
            item.duration = 1;
            item.isKey = true;
            item.size = BlockSize;
            items += encodeIndexItem(item, second == 0 ? 0 : 1, false);
        }
        index << items << encodeIndexCheck(bytesOf(items.data(), items.size()));
        std::ofstream(day.file(recordFileName(day.source, time))) << std::string(188, 'G');
    }
}

/// All days of a camera but the one that is looked for share the index of the first one on the disk.
class Archive {
public:
    explicit Archive(int days) {
        const auto disk = std::make_shared<LocalDisk>(folder());
        disk->check();
        disks.push_back(disk);
        for (int camera = 1; camera <= Cameras; ++camera) {
            const RecordDay first = dayOf(camera, 0);
            fill(*disk, first, Begin);
            fill(*disk, dayOf(camera, days / 2), Begin + days / 2 * SecondsPerDay);
            for (int day = 1; day < days; ++day) {
                if (day == days / 2) continue;
                const RecordDay other = dayOf(camera, day);
                std::filesystem::create_directories(other.folder());
                std::filesystem::create_hard_link(first.index(), other.index());
            }
        }
    }

    static RecordDay dayOf(int camera, int day) {
        return {folder(), sourceFolderName({"bench", "10.0.0.1", camera}), dayName(Begin + day * SecondsPerDay)};
    }

    Disks disks;
};

void BM_FindOneMinute(benchmark::State& state) {
    const Clean clean;
    const int days = static_cast<int>(state.range(0));
    const Archive archive(days);
    const std::int64_t time = Begin + days / 2 * SecondsPerDay + 43'200;
    int camera = 0;
    for (auto _ : state) {
        RecordPlayback playback;
        char packet[188];
        const RecordSource source{"bench", "10.0.0.1", camera++ % Cameras + 1};
        if (playback.open(archive.disks, source, {time, time + 60}) != 0) state.SkipWithError("nothing found");
        benchmark::DoNotOptimize(playback.read(packet, sizeof packet));
    }
}
// Fixed numbers, as a row would otherwise make its years several times. Each camera is looked for once.
BENCHMARK(BM_FindOneMinute)->Arg(365)->Arg(3650)->Iterations(Cameras)->Unit(benchmark::kMillisecond);

/// Days that nobody has searched before, beside reading their indexes alone.
void BM_SearchFifteenDays(benchmark::State& state) {
    constexpr int Days = 15;
    const Clean clean;
    const Archive archive(365);
    std::vector<char> index(DayIndex::FreshLength);
    double ours = 0, bare = 0;
    int day = 1;
    for (auto _ : state) {
        bare += processorTimeOf([&] {
            for (int i = 0; i < Cameras * Days; ++i) {
                const auto file =
                    archive.disks[0]->open(Archive::dayOf(i % Cameras + 1, day + i / Cameras).index(), FileUse::Read);
                file->read(index.data(), index.size(), 0);
            }
        });
        RecordQuery query;
        query.time = {Begin + (day + 1) * SecondsPerDay, Begin + (day + Days) * SecondsPerDay - 1};
        const double time = processorTimeOf([&] {
            std::vector<RecordFindings> found;
            if (searchRecords(archive.disks, query, found) != 0 || found.size() != Cameras)
                state.SkipWithError("not found");
        });
        day += Days;
        ours += time;
        state.SetIterationTime(time);
    }
    state.counters["times_reading"] = ours / bare;
}
BENCHMARK(BM_SearchFifteenDays)->UseManualTime()->Iterations(8)->Unit(benchmark::kMillisecond);

/// Seconds until all cameras of a full disk have begun their files of a new day.
double secondsAtMidnight(bool isLocked) {
    constexpr int ManyCameras = 64;
    constexpr std::int64_t Midnight = Begin + SecondsPerDay;
    const Clean clean;
    const auto disk = std::make_shared<LocalDisk>(folder());
    DirectorySettings settings;
    settings.root = settings.diskName = folder();
    settings.usableSpace = settings.fileSize = 64 << 10;
    const auto sourceOf = [](int camera) { return RecordSource{"bench", "10.0.0.1", camera}; };
    RecordDirectories directories([&](const DirectorySettings& wanted) {
        const auto directory = std::make_shared<IndexedDirectory>(wanted, disk);
        directory->turn(nullptr);
        return directory;
    });
    disk->check();
    for (int camera = 1; camera <= ManyCameras; ++camera) {
        fill(*disk, {folder(), sourceFolderName(sourceOf(camera)), dayName(Begin)}, Begin);
        directories.setPolicy({sourceOf(camera)});
    }
    disk->makeFolder(folder() + "/record/empty");
    disk->clear(folder() + "/record/empty/NVR_99999", 0);  // so that it counts as full
    if (isLocked) setRecordsLocked({disk}, {}, {Begin + 43'200, Begin + 43'200}, true);
    directories.setDirectories({settings});

    Queue queue;
    std::vector<std::unique_ptr<RecordStorage>> storages;
    const std::vector<std::uint8_t> packets(188, 0x47);
    std::atomic<int> failures{0};
    const auto record = [&](std::int64_t time) {
        std::vector<std::thread> threads;
        for (const auto& storage : storages) {
            threads.emplace_back([&] {
                RecordBlock block;
                block.packets = packets;
                block.time = time * 1'000'000;
                block.seconds = 1;
                block.isKey = true;
                failures += storage->write(block) != 0;
            });
        }
        for (std::thread& thread : threads) thread.join();
    };
    for (int camera = 1; camera <= ManyCameras; ++camera) {
        storages.push_back(std::make_unique<RecordStorage>(directories, queue));
        storages.back()->open(sourceOf(camera), false);
    }
    record(Midnight - 1);
    const double seconds = secondsOf([&] { record(Midnight); });
    storages.clear();
    directories.stop();
    return failures == 0 ? seconds : 0;
}

void BM_BeginDayOnFullDisk(benchmark::State& state) {
    double ours = 0, bare = 0;
    for (auto _ : state) {
        const double unlocked = secondsAtMidnight(false), locked = secondsAtMidnight(true);
        if (unlocked == 0 || locked == 0) state.SkipWithError("a write failed");
        bare += unlocked;
        ours += locked;
        state.SetIterationTime(locked);
    }
    state.counters["times_unlocked"] = ours / bare;
}
BENCHMARK(BM_BeginDayOnFullDisk)->UseManualTime()->Iterations(4)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
