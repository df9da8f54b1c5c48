// Copying, releasing and making safe pointers next to std::shared_ptr, on one thread and on eight.
#include <benchmark/benchmark.h>

#include <memory>
#include <thread>

#include "base/thread/SafePointer.h"

namespace {

using Standard = std::shared_ptr<int>;
using Safe = quenor::SafePointer<int>;

template <class Pointer>
void copyAndRelease(benchmark::State& state, const Pointer& pointer) {
    for (auto turn : state) {
        Pointer copy(pointer);
        benchmark::DoNotOptimize(copy);
    }
}

template <class Pointer>
void ownObject(benchmark::State& state) {
    copyAndRelease(state, Pointer(new int(1)));
}

template <class Pointer>
void sharedObject(benchmark::State& state) {
    static const Pointer shared(new int(1));
    copyAndRelease(state, shared);
}

template <class Pointer>
void makeAndDelete(benchmark::State& state) {
    for (auto turn : state) {
        Pointer pointer(new int(1));
        benchmark::DoNotOptimize(pointer);
    }
}

BENCHMARK(ownObject<Standard>)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(ownObject<Safe>)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(sharedObject<Standard>)->Threads(8)->UseRealTime();
BENCHMARK(sharedObject<Safe>)->Threads(8)->UseRealTime();
BENCHMARK(makeAndDelete<Standard>)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(makeAndDelete<Safe>)->Threads(1)->Threads(8)->UseRealTime();

}  // namespace

int main(int argumentCount, char** arguments) {
    std::thread([] {}).join();  // until a process has started a thread, the standard pointer skips its atomics
    benchmark::Initialize(&argumentCount, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
