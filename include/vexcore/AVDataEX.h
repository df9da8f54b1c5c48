#pragma once

#include <vector>

#include "vexcore/AVDescription.h"
#include "vexcore/FrameBytes.h"

namespace vexcore {

/// A piece of a frame, which belongs to whoever made it.
struct DataInfo {
    const char* data = nullptr;
    int length = 0;
};

/// A media frame whose bytes lie in several places, and a buffer to gather them. Copies refer to the same pieces and
/// never take the buffer along.
class VEXCORE_API AVDataEX : public AVStreamDescription {
public:
    AVDataEX();
    ~AVDataEX() = default;
    AVDataEX(const AVDataEX& other);
    AVDataEX& operator=(const AVDataEX& other);

    /// False for a piece without bytes or more of them than a frame can have.
    bool setData(const std::vector<DataInfo>& pieces);
    std::vector<DataInfo> getData() const { return pieces_; }
    const std::vector<DataInfo>& pieces() const { return pieces_; }
    /// The length of all pieces together.
    int getDataLength() const;
    /// Where that byte of the frame lies and in which piece; the end of a piece belongs to that piece. -1 behind them
    /// all.
    int getCurrentData(int offset, const char*& place, int& index) const;

    bool alloc(unsigned size) { return gathered_.alloc(size); }
    void free() { gathered_.free(); }
    unsigned getBufferSize() const { return static_cast<unsigned>(gathered_.capacity()); }
    /// Gathers the other frame's pieces in this record's buffer, to which its own pieces then point.
    bool copyData(const AVDataEX& other);
    char* getDataEX() const { return gathered_.data(); }
    int getDataLengthEX() const { return static_cast<int>(gathered_.length()); }

private:
    std::vector<DataInfo> pieces_;
    FrameBytes gathered_;
};

}  // namespace vexcore
