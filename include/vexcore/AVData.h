#pragma once

#include "vexcore/AVDescription.h"
#include "vexcore/FrameBytes.h"

namespace vexcore {

/// A media frame inside the library. Assigning one copies the description and borrows the bytes.
class VEXCORE_API AVData : public AVStreamDescription {
public:
    AVData();
    ~AVData() = default;
    AVData(const AVData&) = delete;
    AVData& operator=(const AVData& other);

    /// Makes room for copyData. False while there are data.
    bool alloc(unsigned size) { return bytes_.alloc(size); }
    void free() { bytes_.free(); }
    unsigned getBufferSize() const { return static_cast<unsigned>(bytes_.capacity()); }

    char* getData() const { return bytes_.data(); }
    int getDataLength() const { return static_cast<int>(bytes_.length()); }
    /// Borrows the bytes, which must outlive the record's use of them.
    bool setData(const char* bytes, int length);
    /// False without a buffer that holds them.
    bool copyData(const char* bytes, int length);

private:
    FrameBytes bytes_;
};

}  // namespace vexcore
