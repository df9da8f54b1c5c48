#include "vexcore/archive/AlarmMarks.h"

#include <algorithm>
#include <bit>

namespace vexcore {
namespace {

constexpr std::uint8_t BlockMark = 0xF2;

/// How an index writes a major type: a bit of the type byte, and its minor types as bits in this order.
struct Major {
    int type;
    std::uint8_t bit;
    std::vector<int> minors;  // 0 where a bit has no meaning
};

const Major (&majors())[2] {
    static const Major table[2] = {
        {1, 0x04, {1, 2, 3, 4, 5, 9}},
        {6, 0x08, {21, 0, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34}},
    };
    return table;
}

/// The bit of an alarm within its major type's block, 0 when an index doesn't know it.
std::uint32_t minorBit(const Major& major, int minorType) {
    const auto found = std::find(major.minors.begin(), major.minors.end(), minorType);
    return minorType <= 0 || found == major.minors.end() ? 0 : 1u << (found - major.minors.begin());
}

std::uint32_t known(const Major& major) {
    std::uint32_t bits = 0;
    for (const int minor : major.minors) bits |= minorBit(major, minor);
    return bits;
}

}  // namespace

void AlarmMarks::add(int majorType, int minorType) {
    if (majorType == 0 && (minorType == 0 || minorType == 1)) reasons_ |= 1 << minorType;
    for (int i = 0; i < 2; ++i) {
        if (majors()[i].type == majorType) minors_[i] |= minorBit(majors()[i], minorType);
    }
    isOther_ = reasons_ == 0 && minors_[0] == 0 && minors_[1] == 0;
}

void AlarmMarks::add(const AlarmMarks& others) {
    reasons_ |= others.reasons_;
    for (int i = 0; i < 2; ++i) minors_[i] |= others.minors_[i];
    isOther_ |= others.isOther_;
}

bool AlarmMarks::contains(int majorType, int minorType) const {
    AlarmMarks other;
    other.add(majorType, minorType);
    return (reasons_ & other.reasons_) != 0 || (minors_[0] & other.minors_[0]) != 0 ||
           (minors_[1] & other.minors_[1]) != 0;
}

bool AlarmMarks::containsAny(const std::vector<std::pair<int, int>>& alarms) const {
    if (alarms.empty()) return minors_[0] != 0 || minors_[1] != 0;
    return std::any_of(alarms.begin(), alarms.end(), [this](const auto& a) { return contains(a.first, a.second); });
}

std::uint8_t AlarmMarks::typeByte() const {
    std::uint8_t byte = reasons_;
    for (int i = 0; i < 2; ++i) byte |= minors_[i] != 0 ? majors()[i].bit : 0;
    return byte == 0 && !isOther_ ? 1 : byte;
}

std::string AlarmMarks::blocks() const {
    std::string bytes;
    for (const std::uint32_t bits : minors_) {
        if (bits == 0) continue;
        bytes += static_cast<char>(BlockMark);
        for (int shift = 0; shift < 24; shift += 8) bytes += static_cast<char>(bits >> shift);
    }
    return bytes;
}

int AlarmMarks::blockCount(std::uint8_t typeByte) { return std::popcount(static_cast<unsigned>(typeByte & 0xFC)); }

bool AlarmMarks::parse(std::uint8_t typeByte, const std::uint8_t* blocks) {
    *this = {};
    reasons_ = typeByte & 3;
    isOther_ = typeByte == 0;
    if (blockCount(typeByte) == 0) return true;  // nearly all items of an index
    std::uint32_t bits[8] = {};
    for (int i = 2; i < 8; ++i) {
        if ((typeByte & 1 << i) == 0) continue;
        if (blocks[0] != BlockMark) return false;
        bits[i] = blocks[1] | blocks[2] << 8 | blocks[3] << 16;
        blocks += 4;
    }
    // Some recorders wrote the higher bit's block first. Their bits then mean nothing where they stand.
    const auto fits = [](std::uint32_t first, std::uint32_t second) {
        return (first & ~known(majors()[0])) == 0 && (second & ~known(majors()[1])) == 0;
    };
    if ((typeByte & 0x0C) == 0x0C && !fits(bits[2], bits[3]) && fits(bits[3], bits[2])) std::swap(bits[2], bits[3]);
    minors_[0] = bits[2] & known(majors()[0]);
    minors_[1] = bits[3] & known(majors()[1]);
    return true;
}

}  // namespace vexcore
