#pragma once

#include <cstdint>
#include <string>

namespace vexcore {

/// Writes numbers bit by bit, the highest bit first.
class PsBitWriter {
public:
    PsBitWriter& write(unsigned bits, std::uint64_t value) {
        while (bits-- > 0) {
            if (free_ == 0) {
                bytes_ += '\0';
                free_ = 8;
            }
            --free_;
            bytes_.back() = static_cast<char>(bytes_.back() | static_cast<int>(value >> bits & 1) << free_);
        }
        return *this;
    }
    /// A time in three pieces, each with a bit behind it that is set.
    PsBitWriter& writeTime(std::uint64_t time) {
        return write(3, time >> 30).write(1, 1).write(15, time >> 15).write(1, 1).write(15, time).write(1, 1);
    }
    const std::string& bytes() const { return bytes_; }

private:
    std::string bytes_;
    unsigned free_ = 0;  // bits of the last byte
};

}  // namespace vexcore
