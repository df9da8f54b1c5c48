#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>

namespace vexcore {

/// Logs why something on a disk failed. Whoever fails tries again, so the same reason counts once in ten minutes.
class DiskErrors {
public:
    void log(const std::string& place, const std::string& reason, const std::string& details = "");

private:
    std::mutex mutex_;
    std::map<std::string, std::int64_t> last_;  // when each reason was logged, on the steady clock
};

}  // namespace vexcore
