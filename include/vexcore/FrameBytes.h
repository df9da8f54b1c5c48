#pragma once

#include <cstddef>
#include <memory>

#include "platform/Export.h"

namespace vexcore {

/// The bytes of a frame: borrowed from whoever made them, or copied into memory of its own. Only its own is ever given
/// back or written to.
class VEXCORE_API FrameBytes {
public:
    /// Makes room for a copy. False while there are bytes already, for no length, or without memory.
    bool alloc(std::size_t size);
    void free();
    /// False without room for that many.
    bool copy(const char* bytes, std::size_t length);
    /// The bytes must outlive this object's use of them.
    void borrow(const char* bytes, std::size_t length);

    char* data() const { return data_; }
    std::size_t length() const { return length_; }
    std::size_t capacity() const { return capacity_; }
    void setLength(std::size_t length) { length_ = length; }

private:
    std::unique_ptr<char[]> own_;
    std::size_t capacity_ = 0;
    char* data_ = nullptr;
    std::size_t length_ = 0;
};

}  // namespace vexcore
