#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace vexcore {

/// Which alarms were active while something was recorded, as an index remembers them. Alarms are pairs of a major and a
/// minor type; an index knows the minor types 1 to 5 and 9 of major type 1, 21 and 23 to 34 of major type 6, and two
/// reasons to record that are no alarms: (0, 0) by plan and (0, 1) by hand.
class AlarmMarks {
public:
    /// Of alarms that an index doesn't know, it only tells that it wasn't recorded by plan.
    void add(int majorType, int minorType);
    void add(const AlarmMarks& others);
    bool contains(int majorType, int minorType) const;
    /// Whether any of these was active; of none, whether any alarm was.
    bool containsAny(const std::vector<std::pair<int, int>>& alarms) const;
    bool operator==(const AlarmMarks&) const = default;

    /// The byte that names the major types, and what stands behind the rest of an item: four bytes for each of them.
    std::uint8_t typeByte() const;
    std::string blocks() const;
    static int blockCount(std::uint8_t typeByte);
    /// False when a block isn't one.
    bool parse(std::uint8_t typeByte, const std::uint8_t* blocks);

private:
    std::uint8_t reasons_ = 0;
    bool isOther_ = false;              // there were alarms, and none that an index knows
    std::uint32_t minors_[2] = {0, 0};  // of major types 1 and 6
};

}  // namespace vexcore
