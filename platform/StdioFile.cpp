#include "platform/StdioFile.h"

#include <algorithm>

namespace quenor {
namespace {

/// 0 when the flags don't say how to open.
unsigned modeOf(unsigned flags) {
    const unsigned fresh = (flags & StdioFile::OpenTruncate) != 0 ? File::Empty : File::Append;
    switch (flags & (StdioFile::OpenRead | StdioFile::OpenWrite | StdioFile::OpenReadWrite)) {
        case StdioFile::OpenRead:
            return File::Read;
        case StdioFile::OpenWrite:
            return File::Write | File::Create | fresh;
        case StdioFile::OpenReadWrite:
            return File::Read | File::Write | ((flags & StdioFile::OpenCreate) != 0 ? File::Create | fresh : 0);
        default:
            return 0;
    }
}

}  // namespace

bool StdioFile::open(const char* path, unsigned flags) {
    const unsigned mode = modeOf(flags);
    if (path == nullptr || mode == 0) return false;
    place_ = 0;
    appends_ = (mode & File::Append) != 0;
    return file_.open(path, mode);
}

bool StdioFile::close() { return file_.close(); }

int StdioFile::read(void* buffer, int length) {
    if (buffer == nullptr || !file_.isOpen() || length < 0) return -1;
    const std::int64_t count = file_.read(buffer, static_cast<std::size_t>(length), place_);
    place_ += std::max<std::int64_t>(count, 0);
    return static_cast<int>(count);
}

int StdioFile::write(const void* data, int length) {
    if (data == nullptr || !file_.isOpen() || length < 0) return -1;
    if (!file_.write(data, static_cast<std::size_t>(length), place_)) return -1;
    place_ = appends_ ? file_.length() : place_ + length;
    return length;
}

bool StdioFile::seek(std::int64_t offset, int origin) {
    const std::int64_t length = getLength();
    if (length < 0 || origin < 0 || origin > 2) return false;
    if ((origin == 0 && offset < 0) || (origin == 2 && offset > 0)) return false;
    const std::int64_t from = origin == 0 ? 0 : origin == 1 ? place_ : length;
    place_ = std::clamp<std::int64_t>(from + std::clamp(offset, -length, length), 0, length);
    return true;
}

std::vector<std::string> StdioFile::readLines() {
    std::vector<std::string> lines;
    std::string line;
    char part[4096];
    place_ = 0;
    for (int count = read(part, sizeof part); count > 0; count = read(part, sizeof part)) {
        for (const char c : std::string_view(part, static_cast<std::size_t>(count))) {
            if (c != '\n') {
                line += c;
                continue;
            }
            lines.push_back(std::move(line));
            line.clear();
        }
    }
    if (!line.empty()) lines.push_back(std::move(line));
    return lines;
}

bool StdioFile::fileExists(const char* path) { return StdioFile().open(path, OpenRead); }

}  // namespace quenor
