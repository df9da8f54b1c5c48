#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <string>

namespace vexcore {

/// What "./config/storageparam.ini" says about recording: lines of the form key=value. What it leaves out keeps its
/// value. Any thread may read them while they are loaded.
struct StorageParams {
    std::atomic<int> servicesPerThread{1};      // cameras that one thread stores
    std::atomic<int> threadInterval{1000};      // ms; nothing here waits so long, as threads are woken
    std::atomic<int> fileUsePercent{100};       // how much of a file is filled
    std::atomic<int> fileUseMode{1};            // -1 takes any free file; otherwise the lowest number is next
    std::atomic<int> indexReadTimeout{2000};    // ms; an index that takes longer is logged
    std::atomic<int> recordReadTimeout{2000};   // the same for a piece of a recording
    std::atomic<int> printInterval{600};        // s: how often a queue tells what it lost
    std::atomic<int> dualDiskStoragePolicy{0};  // only shown, as the next one
    std::atomic<int> diskReferenceCountLimit{16};

    std::int64_t limitOf(std::int64_t fileSize) const {
        return fileSize / 100 * std::clamp(fileUsePercent.load(), 1, 100);
    }
    bool takesRandomFile() const { return fileUseMode == -1; }

    /// False, and nothing changes, when the file can't be read.
    bool load(const std::string& path = "./config/storageparam.ini");

    /// Loaded when it is first asked for, and again with each policy that is set.
    static StorageParams& instance();
};

}  // namespace vexcore
