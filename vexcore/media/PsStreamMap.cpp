#include "vexcore/media/PsStreamMap.h"

#include <algorithm>
#include <utility>

#include "vexcore/media/Section.h"

namespace vexcore {

void PsStreamMap::read(Bytes packet) {
    constexpr std::size_t Head = 10, EntryHead = 4, Checksum = 4;
    streams_.clear();
    if (packet.size() < Head + 2) return;
    const std::size_t entries = Head + readWord(packet, 8) + 2;
    if (entries + Checksum > packet.size()) return;
    Bytes left = packet.subspan(entries, std::min<std::size_t>(readWord(packet, entries - 2), packet.size() - entries));
    while (left.size() >= EntryHead) {
        const std::size_t length = readWord(left, 2);
        if (EntryHead + length > left.size()) break;
        PsStreamFormat stream = PsStreamFormat::find(left[1], left[0]);
        for (Bytes rest = left.subspan(EntryHead, length); rest.size() >= 2 && rest.size() >= 2u + rest[1];
             rest = rest.subspan(2u + rest[1])) {
            if (rest[0] == LanguageTag && rest[1] >= 3) stream.language.assign(rest.begin() + 2, rest.begin() + 5);
        }
        streams_.push_back(std::move(stream));
        left = left.subspan(EntryHead + length);
    }
}

PsStreamFormat PsStreamMap::find(std::uint16_t streamId) const {
    PsStreamFormat stream = PsStreamFormat::find(streamId, PsStreamFormat::NoType);
    const auto isIts = [&](const PsStreamFormat& each) { return each.packetId() == stream.packetId(); };
    const auto announced = std::find_if(streams_.begin(), streams_.end(), isIts);
    if (announced == streams_.end()) return stream;
    if (!stream.isPrivate()) return *announced;
    // The map gives all parts of the private stream the same id.
    if (std::count_if(streams_.begin(), streams_.end(), isIts) == 1) stream.language = announced->language;
    return stream;
}

}  // namespace vexcore
