#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/File.h"

namespace quenor {

/// An open file with a place in it, which reads and writes move on. Without one, reads and writes give -1 and the rest
/// gives false.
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
    /// True when nothing was open or it closed without a fault.
    bool close();

    /// The number of bytes, 0 at the end of the file, -1 on an error.
    int read(void* buffer, int length);
    /// What was written is in the file; a full disk gives -1.
    int write(const void* data, int length);
    bool flush() const { return file_.isOpen(); }

    /// Goes to a place counted from the start (0), from here (1) or from the end (2), but never out of the file. False
    /// for a negative offset from the start and for a positive one from the end.
    bool seek(std::int64_t offset, int origin);
    std::int64_t tell() const { return file_.isOpen() ? place_ : -1; }
    std::int64_t getLength() const { return file_.isOpen() ? file_.length() : -1; }
    bool truncate(std::int64_t size) { return file_.isOpen() && file_.resize(size); }

    /// Every line of the file, without line feeds.
    std::vector<std::string> readLines();
    static bool fileExists(const char* path);

private:
    File file_;
    std::int64_t place_ = 0;
    bool appends_ = false;
};

}  // namespace quenor
