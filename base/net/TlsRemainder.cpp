#include "base/net/TlsRemainder.h"

#include <algorithm>
#include <cstring>

namespace quenor {
namespace {

constexpr std::size_t headLength = 5;  // the kind, a version, the length

bool isRecordKind(char byte) { return byte >= 20 && byte <= 23; }

}  // namespace

std::size_t TlsRemainder::strip(char* data, std::size_t length) {
    std::size_t at = 0;
    while (!isOver_ && at < length) {
        if (rest_ > 0) {
            const std::size_t skipped = std::min(rest_, length - at);
            rest_ -= skipped;
            at += skipped;
        } else if (head_.empty() && !isRecordKind(data[at])) {
            isOver_ = true;
        } else {
            head_ += data[at++];
            if (head_.size() < headLength) continue;
            rest_ = std::size_t(static_cast<unsigned char>(head_[3])) << 8 | static_cast<unsigned char>(head_[4]);
            head_.clear();
        }
    }
    std::memmove(data, data + at, length - at);
    return length - at;
}

}  // namespace quenor
