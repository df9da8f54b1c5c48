/*
 * Feeds AddressRanges with overlapping, repeated and touching ranges and compares it with a plain
 * set of addresses after each step. Whatever the order of adding, an address may be covered by
 * just one of the stored ranges, or the count would be too high.
 */
#include "base/net/AddressRanges.h"

#include <gtest/gtest.h>

#include <set>

namespace quenor {

TEST(AddressRangesTest, HasEachAddressOnce) {
    AddressRanges ranges;
    std::set<std::uint32_t> expected;
    // With 20 to 30 stored, 25 to 40 may add only 31 to 40. Then 1 to 60 has to fill the gaps
    // around what is there, its repetition adds nothing, and 60 to 61 adds a single address.
    for (const auto& [first, last] : {std::pair(20, 30), {5, 8}, {25, 40}, {1, 60}, {1, 60}, {60, 61}, {0, 255}}) {
        const std::string network = "10.0.0.";
        ASSERT_TRUE(ranges.add(network + std::to_string(first), network + std::to_string(last)));
        for (int address = first; address <= last; ++address) expected.insert(0x0A000000u + std::uint32_t(address));

        // A multiset, so that an address found in two ranges makes the comparison fail.
        std::multiset<std::uint32_t> found;
        for (const auto& range : ranges.getRanges()) {
            for (std::uint32_t address = range.first; address <= range.last; ++address) found.insert(address);
        }
        EXPECT_EQ(found, std::multiset(expected.begin(), expected.end()));
        EXPECT_EQ(ranges.countAddresses(), expected.size());
    }
    EXPECT_EQ(ranges.getRanges()[0].first, 0x0A000014u) << "they stay in their order";
    ASSERT_TRUE(ranges.add("0.0.0.0", "255.255.255.255"));
    EXPECT_EQ(ranges.countAddresses(), 1ull << 32);
}

TEST(AddressRangesTest, RefusesWhatIsNoRange) {
    AddressRanges ranges;
    for (const auto& [first, last] : {std::pair("10.0.0.5", "10.0.0.1"),
                                      {"10.0.0.1", "x"},
                                      {"", "10.0.0.1"},
                                      {"10.0.0.1", "10.0.0.256"},
                                      {"10.0.0", "10.0.0.1"},
                                      {"::1", "::2"}}) {
        EXPECT_FALSE(ranges.add(first, last)) << first << " to " << last;
    }
    EXPECT_EQ(ranges.countAddresses(), 0u);
}

}  // namespace quenor
