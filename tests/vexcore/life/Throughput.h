#pragma once

#include <cstdint>
#include <string>

#include "tests/vexcore/life/Machine.h"

namespace life {

/// A disk that takes so many bytes of recordings a second and no more. As Linux has it, what is written stays in memory
/// until somebody waits for it or lets the disk begin, or for half a minute; and what nobody has touched since the disk
/// came has to be read from it.
class Throughput {
public:
    std::int64_t speed = 0;  // bytes a second; 0: it takes all at once

    void write(const std::string& path, std::int64_t bytes);
    void beginSync(const std::string& path);
    void sync(const std::string& path);
    void read(const std::string& path, std::int64_t offset, std::int64_t bytes);
    /// Somebody has taken the disk out.
    void forgetMemory();

private:
    /// A file that was written lately, in bytes. What it has beyond them is room, and takes no time.
    struct File {
        std::size_t name = 0;        // a hash of it
        std::int64_t written = 0;    // in all
        std::int64_t unwritten = 0;  // of these, what the disk doesn't have yet
        std::int64_t since = 0;      // when the first of those came
        std::int64_t unread = 0;     // what only the disk has
    };
    File& find(const std::string& path);
    void hand(File& file);
    void handOld();

    std::int64_t busyUntil_ = 0;  // with what somebody has handed it
    std::int64_t lastLook_ = 0;   // at what is old
    File files_[128];
    int next_ = 0;  // the place of the next one
};

}  // namespace life
