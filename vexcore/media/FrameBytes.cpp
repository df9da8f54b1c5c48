/*
 * Manages the bytes of a frame, which are either its own, from alloc and filled by copy, or
 * borrowed from elsewhere.
 */
#include "vexcore/FrameBytes.h"

#include <cstring>
#include <new>

namespace vexcore {

bool FrameBytes::alloc(std::size_t size) {
    // Refuses while data_ points anywhere, even at borrowed bytes; free has to come first.
    if (data_ != nullptr || size == 0) return false;
    own_.reset(new (std::nothrow) char[size]);
    capacity_ = own_ == nullptr ? 0 : size;
    data_ = own_.get();
    return data_ != nullptr;
}

void FrameBytes::free() {
    own_.reset();
    capacity_ = length_ = 0;
    data_ = nullptr;
}

bool FrameBytes::copy(const char* bytes, std::size_t length) {
    if (bytes == nullptr || own_ == nullptr || length > capacity_) return false;
    // memmove, since the source may lie inside the own buffer.
    std::memmove(own_.get(), bytes, length);
    data_ = own_.get();
    length_ = length;
    return true;
}

void FrameBytes::borrow(const char* bytes, std::size_t length) {
    // The own buffer stays allocated, and a later copy goes back to it.
    data_ = const_cast<char*>(bytes);
    length_ = bytes == nullptr ? 0 : length;
}

}  // namespace vexcore
