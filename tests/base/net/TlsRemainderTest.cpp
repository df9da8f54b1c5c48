/*
 * Passes TLS records with media behind them through one TlsRemainder, cut into pieces of 1, 3 and
 * 100 bytes, and checks that just the media is left.
 */
#include "base/net/TlsRemainder.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace quenor {

TEST(TlsRemainder, LeavesWhatFollowsTheRecords) {
    // The lengths are given because of the zero bytes. The media holds something like a record
    // header after its first byte, which must stay.
    const std::string records("\x17\x03\x03\0\x04last\x15\x03\x03\0\0", 14), media("\xFF\x17\x03\x03\0\x01media", 11);
    for (const std::string& before : {std::string(), records}) {
        for (const std::size_t size : {std::size_t(1), std::size_t(3), std::size_t(100)}) {
            const std::string all = before + media;
            TlsRemainder remainder;
            std::string left;
            for (std::size_t at = 0; at < all.size(); at += size) {
                std::string piece = all.substr(at, size);
                piece.resize(remainder.strip(piece.data(), piece.size()));
                left += piece;
            }
            EXPECT_EQ(left, media) << size;
        }
    }
}

}  // namespace quenor
