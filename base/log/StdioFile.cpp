#include "base/log/StdioFile.h"

#include <algorithm>

#include "platform/File.h"

namespace quenor {
namespace {

/// Null when the flags don't say how to open. The "e" keeps the file from programs that we start.
const char* modeOf(unsigned flags) {
    const bool truncate = (flags & StdioFile::OpenTruncate) != 0;
    switch (flags & (StdioFile::OpenRead | StdioFile::OpenWrite | StdioFile::OpenReadWrite)) {
        case StdioFile::OpenRead:
            return "rbe";
        case StdioFile::OpenWrite:
            return truncate ? "wbe" : "abe";
        case StdioFile::OpenReadWrite:
            if ((flags & StdioFile::OpenCreate) == 0) return "r+be";
            return truncate ? "w+be" : "a+be";
        default:
            return nullptr;
    }
}

}  // namespace

bool StdioFile::open(const char* path, unsigned flags) {
    const char* mode = modeOf(flags);
    if (path == nullptr || mode == nullptr) return false;
    close();  // first, or what the old file still holds back could land in the new one
    handle_.reset(std::fopen(path, mode));
    return handle_ != nullptr;
}

bool StdioFile::close() { return handle_ == nullptr || std::fclose(handle_.release()) == 0; }

int StdioFile::read(void* buffer, int length) {
    if (buffer == nullptr || handle_ == nullptr || length < 0) return -1;
    std::clearerr(getHandle());
    const std::size_t count = std::fread(buffer, 1, static_cast<std::size_t>(length), getHandle());
    return std::ferror(getHandle()) != 0 ? -1 : static_cast<int>(count);
}

int StdioFile::write(const void* data, int length) {
    if (data == nullptr || handle_ == nullptr || length < 0) return -1;
    std::clearerr(getHandle());
    const std::size_t count = std::fwrite(data, 1, static_cast<std::size_t>(length), getHandle());
    return std::ferror(getHandle()) != 0 ? -1 : static_cast<int>(count);
}

bool StdioFile::flush() { return handle_ != nullptr && std::fflush(getHandle()) == 0; }

bool StdioFile::seek(std::int64_t offset, int origin) {
    const std::int64_t length = getLength();
    if (length < 0 || origin < 0 || origin > 2) return false;
    if ((origin == 0 && offset < 0) || (origin == 2 && offset > 0)) return false;
    const std::int64_t from = origin == 0 ? 0 : origin == 1 ? tell() : length;
    const std::int64_t place = std::clamp<std::int64_t>(from + std::clamp(offset, -length, length), 0, length);
    return std::fseek(getHandle(), place, SEEK_SET) == 0;
}

std::int64_t StdioFile::tell() const { return handle_ == nullptr ? -1 : std::ftell(getHandle()); }
std::int64_t StdioFile::getLength() const { return handle_ == nullptr ? -1 : fileLength(getHandle()); }
bool StdioFile::truncate(std::int64_t size) { return flush() && resizeFile(getHandle(), size); }

std::vector<std::string> StdioFile::readLines() {
    std::vector<std::string> lines;
    if (!seek(0, 0)) return lines;
    std::string line;
    for (int c = std::getc(getHandle()); c != EOF; c = std::getc(getHandle())) {
        if (c == '\n') {
            lines.push_back(std::move(line));
            line.clear();
        } else {
            line += static_cast<char>(c);
        }
    }
    if (!line.empty()) lines.push_back(std::move(line));
    return lines;
}

bool StdioFile::fileExists(const char* path) { return StdioFile().open(path, OpenRead); }

}  // namespace quenor
