#include "dictionary/engine/ByteFields.h"

#include <algorithm>

namespace quenor {

bool ByteReader::readBytes(std::size_t length, std::string& bytes) {
    if (left_.size() < length) return false;
    bytes = take(length);
    return true;
}

bool ByteReader::readText(std::size_t width, std::string& text) {
    if (left_.size() < width) return false;
    const std::string_view field = take(width);
    text = field.substr(0, field.find('\0'));
    return true;
}

bool ByteReader::readCounted(std::string& bytes) {
    ByteReader ahead = *this;
    std::uint32_t length = 0;
    if (!ahead.read(length) || !ahead.readBytes(length, bytes)) return false;
    *this = ahead;
    return true;
}

ByteWriter& ByteWriter::writeBytes(std::string_view bytes) {
    bytes_ += bytes;
    return *this;
}

ByteWriter& ByteWriter::writeText(std::string_view text, std::size_t width) {
    bytes_ += text.substr(0, width);
    bytes_.append(width - std::min(text.size(), width), '\0');
    return *this;
}

ByteWriter& ByteWriter::writeCounted(std::string_view bytes) {
    return write(static_cast<std::uint32_t>(bytes.size())).writeBytes(bytes);
}

}  // namespace quenor
