#include "vexcore/AVDataEX.h"

#include <cstring>
#include <limits>

#include "vexcore/EncoderType.h"

namespace vexcore {

AVDataEX::AVDataEX() : AVStreamDescription(EncoderType::NoEncoder) {}

AVDataEX::AVDataEX(const AVDataEX& other) : AVStreamDescription(other), pieces_(other.pieces_) {}

AVDataEX& AVDataEX::operator=(const AVDataEX& other) {
    AVStreamDescription::operator=(other);
    pieces_ = other.pieces_;
    return *this;
}

bool AVDataEX::setData(const std::vector<DataInfo>& pieces) {
    std::int64_t total = 0;
    for (const DataInfo& piece : pieces) {
        if (piece.length < 0 || (piece.data == nullptr && piece.length > 0)) return false;
        total += piece.length;
    }
    if (total > std::numeric_limits<int>::max()) return false;
    pieces_ = pieces;
    return true;
}

int AVDataEX::getDataLength() const {
    int length = 0;
    for (const DataInfo& piece : pieces_) length += piece.length;
    return length;
}

int AVDataEX::getCurrentData(int offset, const char*& place, int& index) const {
    int before = 0;
    for (std::size_t i = 0; i < pieces_.size() && offset >= 0; before += pieces_[i++].length) {
        if (before + pieces_[i].length < offset) continue;
        place = pieces_[i].data + (offset - before);
        index = static_cast<int>(i);
        return 0;
    }
    return -1;
}

bool AVDataEX::copyData(const AVDataEX& other) {
    const int total = other.getDataLength();
    if (gathered_.capacity() == 0 || static_cast<std::size_t>(total) > gathered_.capacity()) return false;
    std::vector<DataInfo> pieces = other.pieces_;
    char* end = gathered_.data();
    for (DataInfo& piece : pieces) {
        if (piece.length > 0) std::memmove(end, piece.data, static_cast<std::size_t>(piece.length));
        piece.data = end;
        end += piece.length;
    }
    pieces_ = std::move(pieces);
    gathered_.setLength(static_cast<std::size_t>(total));
    return true;
}

}  // namespace vexcore
