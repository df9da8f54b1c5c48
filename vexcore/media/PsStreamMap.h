#pragma once

#include <cstdint>
#include <vector>

#include "vexcore/media/Bytes.h"
#include "vexcore/media/PsStreamFormat.h"

namespace vexcore {

/// What a program stream announces of the streams in it.
class PsStreamMap {
public:
    static constexpr unsigned LanguageTag = 10;

    /// Its packet replaces what was announced before. The checksum doesn't count: some write none.
    void read(Bytes packet);
    /// Streams that weren't announced are told by their id, as far as it tells.
    PsStreamFormat find(std::uint16_t streamId) const;

private:
    std::vector<PsStreamFormat> streams_;
};

}  // namespace vexcore
