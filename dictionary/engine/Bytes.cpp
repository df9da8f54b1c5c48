#include "dictionary/engine/Bytes.h"

#include <algorithm>

namespace quenor {

std::string_view ByteReader::take(std::size_t length) {
    const std::string_view taken = left_.substr(0, length);
    left_.remove_prefix(length);
    return taken;
}

bool ByteReader::readBytes(std::size_t length, std::string& bytes) {
    if (left_.size() < length) return false;
    bytes = take(length);
    return true;
}

bool ByteReader::readText(std::size_t width, std::string& text) {
    if (!readBytes(width, text)) return false;
    text.resize(std::min(text.find('\0'), text.size()));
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
