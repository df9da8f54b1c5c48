#include "vexcore/protocol/AnswerPieces.h"

#include <utility>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "dictionary/engine/ByteFields.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

constexpr std::uint32_t begin = 1, data = 2, end = 3;  // what a piece is

constexpr std::size_t costOfPiece = 64;  // so that empty ones have a limit too

}  // namespace

int AnswerPieces::add(std::string_view body) {
    quenor::ByteReader in(body);
    std::uint32_t type = 0;
    if (!in.read(type)) return Result::DamagedCommandBody;
    size_ += body.size() + costOfPiece;
    if (size_ > quenor::Settings::instance().messageBytes) {
        quenor::DebugPrinter::print(1, "An answer has more than the %zu bytes of Settings::messageBytes\n",
                                    quenor::Settings::instance().messageBytes);
        return Result::DamagedCommandBody;
    }
    if (type == begin) {
        pieces_.clear();
        hasEnd_ = false;
        return in.read(count_) ? 0 : Result::DamagedCommandBody;
    }
    if (type == end) {
        hasEnd_ = true;
        return 0;
    }
    std::uint32_t number = 0;
    std::string bytes;
    if (type != data || !in.read(number) || !in.readCounted(bytes)) return Result::DamagedCommandBody;
    if (number == 0 || number > count_) return Result::DamagedCommandBody;
    pieces_[number] = std::move(bytes);
    return 0;
}

std::string AnswerPieces::join() const {
    std::string joined;
    for (const auto& [number, bytes] : pieces_) joined += bytes;
    return joined;
}

std::vector<std::string> writePieces(std::string_view answer, std::size_t pieceLength) {
    const auto count = static_cast<std::uint32_t>((answer.size() + pieceLength - 1) / pieceLength);
    std::vector<std::string> bodies{quenor::ByteWriter().write(begin).write(count).bytes()};
    for (std::uint32_t number = 1; number <= count; ++number) {
        const std::string_view bytes = answer.substr((number - 1) * pieceLength, pieceLength);
        bodies.push_back(quenor::ByteWriter().write(data).write(number).writeCounted(bytes).bytes());
    }
    bodies.push_back(quenor::ByteWriter().write(end).bytes());
    return bodies;
}

}  // namespace vexcore
