#pragma once

#include <algorithm>

namespace vexcore {

/// Says whether a disk was too slow: how often writes took seconds, and how many in all. All its cameras wait when it
/// stops for a moment, so it may be slower the more there are.
class RecordDirWriteState {
public:
    /// What is allowed for so many cameras; for fewer than three the same as for three.
    void setLimit(int cameras) { limit_ = std::max(cameras, 3); }
    void addSlowWrite(int seconds) {
        slowSeconds_ += seconds;
        ++slowWrites_;
    }
    bool isOverLimit() const { return slowSeconds_ >= limit_ / 3 * 20 || slowWrites_ >= limit_ / 3 * 5; }
    void reset() { slowSeconds_ = slowWrites_ = 0; }

private:
    int limit_ = 16;
    int slowSeconds_ = 0, slowWrites_ = 0;
};

}  // namespace vexcore
