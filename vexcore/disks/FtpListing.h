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

/// Reads what a server answers to LIST, in the manner of Unix or of DOS. Names that don't stay in their folder are left
/// out, and so are hidden files. False when a line can't be read: a list that lacks something isn't one.
bool parseFtpListing(std::string_view text, std::vector<FtpEntry>& entries);

}  // namespace vexcore
