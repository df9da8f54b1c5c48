#include "base/text/Encoding.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "base/Results.h"
#include "base/text/CharSet.h"
#include "platform/CodePage.h"

namespace quenor {
namespace {

constexpr const char* dbcs = "CP936";
constexpr const char* utf8 = "UTF-8";

/// Length of the UTF-8 sequence of several bytes that opens text, 0 when there is none. Longer forms than needed,
/// halves of surrogate pairs and what lies behind U+10FFFF are none: texts in code page 936 often look like them.
std::size_t sequenceLength(std::string_view text) {
    const auto byte = [text](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
    const auto continues = [byte](std::size_t i) { return (byte(i) & 0xC0u) == 0x80u; };
    const unsigned lead = byte(0);
    const unsigned second = byte(1);
    if (lead < 0xC2 || lead > 0xF4 || !continues(1)) return 0;
    if (lead < 0xE0) return 2;
    if (!continues(2)) return 0;
    if (lead < 0xF0) return (lead == 0xE0 && second < 0xA0) || (lead == 0xED && second > 0x9F) ? 0 : 3;
    if (!continues(3)) return 0;
    return (lead == 0xF0 && second < 0x90) || (lead == 0xF4 && second > 0x8F) ? 0 : 4;
}

/// The first byte that is no ASCII, looking at eight at a time.
std::size_t skipAscii(std::string_view text, std::size_t from) {
    for (std::uint64_t eight; from + sizeof eight <= text.size(); from += sizeof eight) {
        std::memcpy(&eight, text.data() + from, sizeof eight);
        if ((eight & 0x8080808080808080u) != 0) break;
    }
    while (from < text.size() && static_cast<unsigned char>(text[from]) < 0x80) ++from;
    return from;
}

/// Code page 936 holds all of GB2312, so it serves for both.
const char* encodingOf(int set) { return set == 1 ? utf8 : set == 3 ? "UTF-16" : dbcs; }

std::u32string charactersOf(std::wstring_view wide) { return {wide.begin(), wide.end()}; }

}  // namespace

int checkUtf8(std::string_view text) {
    std::size_t at = skipAscii(text, 0);
    if (at == text.size()) return 2;
    while (at < text.size()) {
        const std::size_t length = sequenceLength(text.substr(at));
        if (length == 0) return 0;
        at = skipAscii(text, at + length);
    }
    return 1;
}

std::string dbcsToUtf8(std::string_view text) { return encodeText(utf8, decodeText(dbcs, text)); }
std::string utf8ToDbcs(std::string_view text) { return encodeText(dbcs, decodeText(utf8, text)); }

std::string gb2312ToUtf8(std::string_view text) { return isValidUtf8(text) ? std::string(text) : dbcsToUtf8(text); }
std::string utf8ToGb2312(std::string_view text) { return checkUtf8(text) == 1 ? utf8ToDbcs(text) : std::string(text); }

std::string cutText(std::string_view text, std::size_t length) {
    if (text.size() <= length) return std::string(text);
    const bool isUtf8 = CharSet::getCharSet() != 0;
    for (std::size_t end = 0;;) {
        const std::string_view rest = text.substr(end);
        const std::size_t letter = isUtf8 ? std::max<std::size_t>(sequenceLength(rest), 1)
                                   : static_cast<unsigned char>(rest.front()) > 0x80 ? 2
                                                                                     : 1;
        if (end + letter > length) return std::string(text.substr(0, end));
        end += letter;
    }
}

const char* charSetName(int set) {
    switch (set) {
        case 0:
            return "gb2312";
        case 1:
            return "utf-8";
        case 3:
            return "utf-16";
        default:
            return "gbk";
    }
}

std::string convertCharSet(std::string_view text, int from, int to) {
    return encodeText(encodingOf(to), decodeText(encodingOf(from), text));
}

int reconvertedLength(std::string_view text, int set) {
    const int other = set == 0 || set == 4 ? 1 : 4;
    return static_cast<int>(convertCharSet(convertCharSet(text, set, other), other, set).size());
}

std::wstring stringToWideString(std::string_view text) {
    const std::u32string characters = decodeText(utf8, text);
    return {characters.begin(), characters.end()};
}

std::string wideToUtf8String(std::wstring_view wide) { return encodeText(utf8, charactersOf(wide)); }
std::string wideToDbcsString(std::wstring_view wide) { return encodeText(dbcs, charactersOf(wide)); }

std::int32_t convertCharset(const char* from, const char* source, std::int32_t sourceLength, const char* to,
                            char* destination, std::uint32_t destinationSize) {
    if (source == nullptr || destination == nullptr || sourceLength < 0) return Result::InvalidParameter;
    const std::string_view bytes(source, static_cast<std::size_t>(sourceLength));
    const std::string_view text = sourceLength == 0 ? source : bytes.substr(0, bytes.find('\0'));
    const std::string_view pair[] = {from, to};
    std::string result(bytes);
    std::size_t needed = result.size();
    if (pair[0] == "gb2312" && pair[1] == "utf-8") {
        result = dbcsToUtf8(text);
        needed = result.size() + 1;
    } else if (pair[0] == "utf-8" && pair[1] == "gb2312") {
        result = utf8ToDbcs(text);
        needed = result.size() + 1;
    }
    if (needed > destinationSize) return Result::NoRoom;
    std::fill_n(std::copy(result.begin(), result.end(), destination), destinationSize - result.size(), '\0');
    return 0;
}

}  // namespace quenor
