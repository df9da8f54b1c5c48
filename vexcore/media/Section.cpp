#include "vexcore/media/Section.h"

#include "vexcore/media/Crc32Mpeg2.h"

namespace vexcore {

std::string writeSection(std::uint8_t tableId, std::uint8_t marks, std::string_view body) {
    const std::size_t length = body.size() + 4;
    quenor::ByteWriter section;
    section.write(tableId).write<std::uint16_t>(static_cast<std::uint16_t>(marks << 8 | length)).writeBytes(body);
    section.write(Crc32Mpeg2::compute(section.bytes().data(), section.bytes().size()));
    return section.bytes();
}

bool readSection(Bytes section, std::uint8_t tableId, Bytes& body) {
    if (section.size() < 7 || section[0] != tableId) return false;
    const std::size_t length = readWord(section, 1) & 0x0FFFu;
    if (length < 4 || length + 3 > section.size() || Crc32Mpeg2::compute(section.data(), length + 3) != 0) return false;
    body = section.subspan(3, length - 4);
    return true;
}

void SectionCollector::take(Bytes payload, bool unitStart, std::uint8_t counter,
                            const std::function<void(Bytes)>& onSection) {
    if (payload.empty()) return;
    if (collecting_ && counter != ((counter_ + 1) & 0x0F)) collecting_ = false;
    counter_ = counter;
    if (!unitStart) {
        if (collecting_) append(payload, onSection);
        return;
    }
    // The first byte tells how much of an earlier section comes before the new one.
    const std::size_t rest = payload[0];
    if (1 + rest > payload.size()) return;
    if (collecting_) append(payload.subspan(1, rest), onSection);
    pending_.clear();
    collecting_ = true;
    append(payload.subspan(1 + rest), onSection);
}

void SectionCollector::append(Bytes bytes, const std::function<void(Bytes)>& onSection) {
    constexpr char Filler = '\xFF';
    pending_.append(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    while (pending_.size() >= 3 && pending_[0] != Filler) {
        const Bytes all = bytesOf(pending_.data(), pending_.size());
        const std::size_t length = 3 + (readWord(all, 1) & 0x0FFFu);
        if (length > all.size()) return;
        onSection(all.first(length));
        pending_.erase(0, length);
    }
    if (!pending_.empty() && pending_[0] == Filler) collecting_ = false;
}

}  // namespace vexcore
