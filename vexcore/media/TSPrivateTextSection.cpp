#include "vexcore/media/TSPrivateTextSection.h"

#include "vexcore/media/Section.h"

namespace vexcore {

namespace {
constexpr std::uint8_t TableId = 0x40;
}

std::string TSPrivateTextSection::build(std::string_view text) {
    text = text.substr(0, LongestSection - 3);
    quenor::ByteWriter section;
    section.write(TableId).write<std::uint16_t>(static_cast<std::uint16_t>(0x3000 | text.size())).writeBytes(text);
    return section.bytes();
}

bool TSPrivateTextSection::parse(Bytes section, std::string& text) {
    if (section.size() < 3 || section[0] != TableId) return false;
    const std::size_t length = readWord(section, 1) & 0x0FFFu;
    if (length > section.size() - 3) return false;
    text.assign(reinterpret_cast<const char*>(section.data()) + 3, length);
    return true;
}

}  // namespace vexcore
