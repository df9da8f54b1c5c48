#pragma once

#include <string>

namespace vexcore {

/// What "./config/storageparam.ini" says about recording: lines of the form key=value. What it leaves out keeps its
/// default.
struct StorageParams {
    int servicesPerThread = 1;     // StorageThreadMaxManagerNumber: cameras that one thread stores
    int threadInterval = 1000;     // StorageThreadRunTimeInterval, ms
    int fileUsePercent = 100;      // RecordFileUsePercent: how much of a file is filled
    bool takesRandomFile = false;  // RecordFileUseMode=-1; otherwise the lowest number is next
    int printInterval = 600;       // TSPrintInterval, s: how often a queue tells what it lost

    /// False, and nothing changes, when the file can't be read.
    bool load(const std::string& path = "./config/storageparam.ini");

    /// Loaded when it is first asked for.
    static const StorageParams& instance();
};

}  // namespace vexcore
