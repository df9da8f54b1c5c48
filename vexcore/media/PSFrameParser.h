#pragma once

#include "vexcore/media/IFrameReader.h"
#include "vexcore/media/PSPacketParser.h"

namespace vexcore {

/// The frames of a program stream that lies in memory as a whole. For a program that walks through one; recordings are
/// transport streams, which TSFrameReader walks through.
class PSFrameParser : public IFrameReader {
public:
    /// Always reads all frames; -2 when there is none.
    int inputData(Bytes data, bool whole) override;
    int scanIndex(Bytes data, std::vector<KeyFramePlace>& places) override;

private:
    PSPacketParser scanner_;
};

}  // namespace vexcore
