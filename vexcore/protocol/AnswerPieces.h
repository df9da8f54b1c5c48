#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vexcore {

/// Joins an answer that a device sends in numbered pieces, each a command's body: the count, the pieces, the end.
class AnswerPieces {
public:
    /// 0, or Result::DamagedCommandBody for a damaged piece or an answer beyond the limit.
    int add(std::string_view body);
    bool isComplete() const { return hasEnd_ && pieces_.size() == count_; }
    std::string join() const;

private:
    std::map<std::uint32_t, std::string> pieces_;  // by their number, from 1
    std::uint32_t count_ = 0;
    std::size_t size_ = 0;  // of all that came, since an answer may begin anew
    bool hasEnd_ = false;
};

/// The other side of it: the bodies by which an answer travels, with so many bytes in each piece. For a program that is
/// a device itself.
std::vector<std::string> writePieces(std::string_view answer, std::size_t pieceLength);

}  // namespace vexcore
