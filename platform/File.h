#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/FilePlace.h"

namespace quenor {

// Files as they lie on a disk. What gives false or -1 failed, and errno says why.

/// An open file. Every write goes to the system at once, so that a full disk is reported at the write that didn't fit.
class File {
public:
    /// How to open a file: what it will be used for, and what goes with it.
    enum Mode : unsigned {
        Read = 1,
        Write = 2,
        Create = 4,   // makes it when it is missing
        New = 8,      // with Create: fails when there is one
        Empty = 16,   // cuts it to nothing
        Append = 32,  // writes land behind its end, wherever they are told to go
        Secret = 64,  // with Create: nobody but its owner may read it
    };

    File() = default;
    ~File() { close(); }
    File(File&& other) noexcept;
    File& operator=(File&& other) noexcept;

    bool open(const FilePlace& place, unsigned mode);
    bool close();
    bool isOpen() const { return handle_ >= 0; }
    const std::string& path() const { return path_; }

    /// The number of bytes, fewer than asked only where the file ends.
    std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) const;
    /// All of it, or false. What got through before a failure may be there.
    bool write(const void* data, std::size_t length, std::int64_t offset);
    /// Waits until everything that was written is on the disk.
    bool sync();
    /// Lets the system begin with that part now, and waits for nothing. A failure shows at the next sync.
    void beginSync(std::int64_t offset, std::int64_t length);

    std::int64_t length() const;
    /// Cuts the file or fills it up with zeros, which take no room yet.
    bool resize(std::int64_t length);
    /// Makes the file at least that long and takes the room for it now. Where a file system can't, only its length
    /// grows.
    bool reserve(std::int64_t length);
    /// For an empty file: what is changed in it later needs no new room, which a full disk doesn't have.
    void changeInPlace();
    /// For a file that is to grow. After a power cut, FAT may have more room for one than its length tells, and Linux
    /// then lets nobody write to the disk any more: that rest has to go first. Not while somebody else uses the file.
    void giveBackRest();
    /// Makes it hold nothing but zeros, that many, and keeps the room that it has. Where that would take long, the file
    /// gets its room anew, or on FAT when it is written to.
    bool clear(std::int64_t length);

    enum class Lock { Shared, Exclusive };
    /// Closing the file unlocks it. Without waiting it is false when somebody else, in this process or another, has the
    /// file locked in a way that excludes this one.
    bool lock(Lock kind, bool wait = false);

private:
    bool allocate(int mode, std::int64_t length);

    int handle_ = -1;
    std::string path_;
};

struct FileState {
    std::int64_t length = 0;
    std::int64_t modified = 0;  // nanoseconds since 1970
    std::uint64_t disk = 0;     // the same number for everything on one mounted disk
    bool isFolder = false;
    std::int64_t room = 0;  // that it has on its disk, in bytes: more than it holds, or less
};
bool readFileState(const FilePlace& place, FileState& state);

/// What happens to a file that has the new name already.
enum class Existing { Replace, Keep };
bool moveFile(const FilePlace& from, const FilePlace& to, Existing existing = Existing::Replace);
bool removeFile(const FilePlace& place);

/// Whether an error means that the disk is gone or no longer takes anything, not just that one file has a fault.
bool isDiskFailure(int error);

}  // namespace quenor
