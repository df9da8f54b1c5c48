#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vexcore {

struct FtpEntry {
    std::string name;
    std::int64_t length = 0;
    bool isFolder = false;
};

struct FtpList {
    std::vector<FtpEntry> entries;
    std::vector<std::string> unread;  // lines that say something else, or say it in another way, or are left out
};

/// Reads what a server answers to LIST, in the manner of Unix or of DOS. Names that don't stay in their folder are left
/// out, and so are hidden files. False when the last line breaks off, or when no line can be read.
bool parseFtpListing(std::string_view text, FtpList& list);

}  // namespace vexcore
