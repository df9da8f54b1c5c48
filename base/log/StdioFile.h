#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace quenor {

/// Owns one open file. Without one, reads and writes give -1 and the rest gives false.
class StdioFile {
public:
    /// How to open a file: one of the first three, and what goes with it.
    enum OpenFlag : unsigned {
        OpenRead = 0x01,
        OpenWrite = 0x02,  // appends, and makes the file when it is missing
        OpenReadWrite = 0x04,
        OpenCreate = 0x20,    // with OpenReadWrite: writes append, and a missing file is made
        OpenTruncate = 0x40,  // with OpenWrite, or with OpenReadWrite and OpenCreate: starts with an empty file
    };

    bool open(const char* path, unsigned flags);
    /// True when nothing was open or the last bytes got through.
    bool close();

    /// The number of bytes, 0 at the end of the file, -1 on an error.
    int read(void* buffer, int length);
    int write(const void* data, int length);
    bool flush();

    /// Goes to a place counted from the start (0), from here (1) or from the end (2), but never out of the file. False
    /// for a negative offset from the start and for a positive one from the end.
    bool seek(std::int64_t offset, int origin);
    std::int64_t tell() const;
    std::int64_t getLength() const;
    bool truncate(std::int64_t size);

    /// Every line of the file, without line feeds.
    std::vector<std::string> readLines();
    static bool fileExists(const char* path);

    std::FILE* getHandle() const { return handle_.get(); }

private:
    struct Closer {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::unique_ptr<std::FILE, Closer> handle_;
};

}  // namespace quenor
