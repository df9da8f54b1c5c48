#include "platform/CodePage.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <system_error>

namespace quenor {
namespace {

// The C library's name for 32-bit characters in the byte order of this machine.
constexpr const char* unicode = "WCHAR_T";

class IconvConverter {
public:
    IconvConverter(const char* from, const char* to) : descriptor_(iconv_open(to, from)) {
        if (reinterpret_cast<std::intptr_t>(descriptor_) != -1) return;
        throw std::system_error(errno, std::generic_category(), std::string("cannot convert ") + from + " to " + to);
    }
    ~IconvConverter() { iconv_close(descriptor_); }
    IconvConverter(const IconvConverter&) = delete;
    IconvConverter& operator=(const IconvConverter&) = delete;

    /// Appends what can be converted to output and leaves the rest in input, which then starts with the faulty bytes.
    void convert(std::string_view& input, std::string& output) const {
        char* next = const_cast<char*>(input.data());  // iconv takes it so, but only reads
        std::size_t left = input.size();
        std::size_t result = 0;
        do {
            char block[4096];
            char* end = block;
            std::size_t space = sizeof block;
            result = iconv(descriptor_, &next, &left, &end, &space);
            output.append(block, end);
        } while (result == static_cast<std::size_t>(-1) && errno == E2BIG);
        input.remove_prefix(input.size() - left);
    }

private:
    iconv_t descriptor_;
};

// The C library loads a converter when it is first asked for. If it has no free file descriptor at that moment, it
// remembers for good that there is none. So one for each direction is open from the start to the end.
[[gnu::used]] const iconv_t kept[] = {iconv_open("CP936", unicode), iconv_open(unicode, "CP936"),
                                      iconv_open("UTF-16", unicode), iconv_open(unicode, "UTF-16")};

/// Converts the whole input: substitute stands for each unit of it (a count of bytes) that can't be converted.
std::string convertAll(const IconvConverter& converter, std::string_view input, std::size_t unit,
                       std::string_view substitute) {
    std::string output;
    for (converter.convert(input, output); !input.empty(); converter.convert(input, output)) {
        output += substitute;
        input.remove_prefix(std::min(unit, input.size()));
    }
    return output;
}

}  // namespace

std::u32string decodeText(const char* charSet, std::string_view text) {
    constexpr char32_t broken = U'\uFFFD';
    const std::string bytes =
        convertAll(IconvConverter(charSet, unicode), text, 1, {reinterpret_cast<const char*>(&broken), sizeof broken});
    std::u32string characters(bytes.size() / sizeof(char32_t), U'\0');
    std::memcpy(characters.data(), bytes.data(), bytes.size());
    return characters;
}

std::string encodeText(const char* charSet, std::u32string_view characters) {
    const std::string_view bytes(reinterpret_cast<const char*>(characters.data()),
                                 characters.size() * sizeof(char32_t));
    return convertAll(IconvConverter(unicode, charSet), bytes, sizeof(char32_t), "?");
}

}  // namespace quenor
