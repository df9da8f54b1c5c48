#pragma once

#include "vexcore/AVDescription.h"
#include "vexcore/FrameBytes.h"

namespace vexcore {

/// A media frame as an application gets it. Assigning one copies the description and borrows the bytes.
class VEXCORE_API AVFrameData : public AVDescription {
public:
    AVFrameData();
    ~AVFrameData() = default;
    AVFrameData(const AVFrameData&) = delete;
    AVFrameData& operator=(const AVFrameData& other);

    /// Makes room for setData, and for reads that copy a frame. False while there are data.
    bool alloc(unsigned length) { return bytes_.alloc(length); }
    void free() { bytes_.free(); }
    unsigned getFrameBufLen() const { return static_cast<unsigned>(bytes_.capacity()); }

    char* getData() const { return bytes_.data(); }
    int getDataLen() const { return static_cast<int>(bytes_.length()); }
    int getDataLength() const { return getDataLen(); }
    /// Copies the bytes; false without a buffer that holds them.
    bool setData(const char* bytes, int length);
    /// Borrows them, so they must outlive the record's use of them.
    void setDataEx(const char* bytes, int length);

private:
    FrameBytes bytes_;
};

}  // namespace vexcore
