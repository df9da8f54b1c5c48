#include "vexcore/protocol/AnswerPieces.h"

#include <utility>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "dictionary/engine/ByteFields.h"

namespace vexcore {
namespace {

enum Type : std::uint32_t { begin = 1, data = 2, end = 3 };

constexpr std::size_t costOfPiece = 64;  // so that empty ones have a limit too

}  // namespace

int AnswerPieces::add(std::string_view body) {
    quenor::ByteReader in(body);
    std::uint32_t type = 0;
    if (!in.read(type)) return -404;
    size_ += body.size() + costOfPiece;
    if (size_ > quenor::Settings::instance().messageBytes) {
        quenor::DebugPrinter::print(1, "An answer has more than the %zu bytes of Settings::messageBytes\n",
                                    quenor::Settings::instance().messageBytes);
        return -404;
    }
    if (type == begin) {
        pieces_.clear();
        hasEnd_ = false;
        return in.read(count_) ? 0 : -404;
    }
    if (type == end) {
        hasEnd_ = true;
        return 0;
    }
    std::uint32_t number = 0;
    std::string bytes;
    if (type != data || !in.read(number) || !in.readCounted(bytes)) return -404;
    if (number == 0 || number > count_) return -404;
    pieces_[number] = std::move(bytes);
    return 0;
}

std::string AnswerPieces::join() const {
    std::string joined;
    for (const auto& [number, bytes] : pieces_) joined += bytes;
    return joined;
}

}  // namespace vexcore
