#pragma once

#include <string>
#include <string_view>

#include "vexcore/media/Bytes.h"

namespace vexcore {

/// A text that travels inside a transport stream, beside the description of the program.
class TSPrivateTextSection {
public:
    /// At most 4,093 bytes of the text.
    static std::string build(std::string_view text);
    /// False for another kind of section and for one that announces more than it holds.
    static bool parse(Bytes section, std::string& text);
};

}  // namespace vexcore
