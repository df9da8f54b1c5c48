#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace quenor {

/// IPv4 addresses in the order in which they were added, each once. A wide range takes no more memory than a narrow
/// one.
class AddressRanges {
public:
    struct Range {
        std::uint32_t first;
        std::uint32_t last;
    };

    /// False, and no change, when a text is no IPv4 address or the last one lies before the first.
    bool add(const std::string& first, const std::string& last);
    void clear() { ranges_.clear(); }

    /// No address is in two of them.
    const std::vector<Range>& getRanges() const { return ranges_; }
    std::uint64_t countAddresses() const;

private:
    std::vector<Range> ranges_;
};

}  // namespace quenor
