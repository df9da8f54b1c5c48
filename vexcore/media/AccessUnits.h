#pragma once

#include <cstddef>
#include <optional>

#include "vexcore/media/Bytes.h"

namespace vexcore {

/// Tells the pictures of an H.264 stream apart, for packers that put several into one packet.
class AccessUnits {
public:
    /// Whether a description of pictures or the mark of a new one lies in these bytes.
    static bool occurIn(Bytes bytes);

    /// Where the second picture of the stream begins, once that is known. The stream may grow between calls.
    std::optional<std::size_t> findNext(Bytes stream);
    /// Whether decoding can begin with the first picture, as far as it was searched.
    bool isKey() const { return isKey_; }
    /// The stream lost its first picture.
    void restart() { *this = AccessUnits(); }

private:
    std::size_t searched_ = 0;
    bool hasPicture_ = false;  // a part of the first one, after which a new beginning counts
    bool isKey_ = false;
};

}  // namespace vexcore
