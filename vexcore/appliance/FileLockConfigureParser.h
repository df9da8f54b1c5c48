#pragma once

#include <atomic>
#include <string>

namespace vexcore {

/// How much of a disk locked recordings may take. "FileLockConfigure.ini" in the program's folder keeps it for whoever
/// manages the recorder; nothing here acts on it.
class FileLockConfigureParser {
public:
    /// False when there is no such file; the share then stays.
    bool load();
    /// Takes the share at once; false when it couldn't be written down.
    bool update(int percent);
    /// 1 is all.
    double getThreshold() const { return percent_ / 100.0; }

private:
    std::atomic<int> percent_{25};
};

}  // namespace vexcore
