#pragma once

#include <cstddef>
#include <optional>

#include "vexcore/media/Bytes.h"

namespace vexcore {

/// Tells the pictures of a video stream apart, for packers that put several into one packet.
class AccessUnits {
public:
    enum class Coding : std::uint8_t { Unknown, H264, H265, Mpeg2, Mpeg4 };

    explicit AccessUnits(Coding coding = Coding::Unknown) : coding_(coding) {}

    /// The coding whose descriptions of pictures, or marks of new ones, lie in these bytes. Where one was announced
    /// it's that one or none.
    static Coding recognise(Bytes bytes, Coding announced);
    Coding getCoding() const { return coding_; }
    bool areKnown() const { return coding_ != Coding::Unknown; }

    /// Where the second picture of the stream begins, once that is known. The stream may grow between calls.
    std::optional<std::size_t> findNext(Bytes stream);
    /// Whether decoding can begin with the first picture, as far as it was searched.
    bool isKey() const { return isKey_; }
    /// The stream lost its first picture.
    void restart() { *this = AccessUnits(coding_); }

private:
    Coding coding_;
    std::size_t searched_ = 0;
    bool hasPicture_ = false;  // a part of the first one, after which a new beginning counts
    bool isKey_ = false;
};

}  // namespace vexcore
