#include "base/net/AddressRanges.h"

#include <algorithm>

#include "platform/NetAddress.h"

namespace quenor {
namespace {

using Range = AddressRanges::Range;

/// What is left of some ranges without the addresses of another.
std::vector<Range> without(const std::vector<Range>& ranges, const Range& other) {
    std::vector<Range> left;
    for (const Range& range : ranges) {
        if (range.first < other.first) left.push_back({range.first, std::min(range.last, other.first - 1)});
        if (range.last > other.last) left.push_back({std::max(range.first, other.last + 1), range.last});
    }
    return left;
}

}  // namespace

bool AddressRanges::add(const std::string& first, const std::string& last) {
    const auto begin = NetAddress::parse(first, 0, IPVersion::v4);
    const auto end = NetAddress::parse(last, 0, IPVersion::v4);
    if (!begin || !end || end->ipv4Number() < begin->ipv4Number()) return false;
    std::vector<Range> added{{begin->ipv4Number(), end->ipv4Number()}};
    for (const Range& known : ranges_) added = without(added, known);
    ranges_.insert(ranges_.end(), added.begin(), added.end());
    return true;
}

std::uint64_t AddressRanges::countAddresses() const {
    std::uint64_t count = 0;
    for (const Range& range : ranges_) count += std::uint64_t(range.last) - range.first + 1;
    return count;
}

}  // namespace quenor
