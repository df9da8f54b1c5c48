#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace quenor {

class File;

/// Lets a test make a folder fail, with all that lies in it, for as long as this object lives.
class DiskFault {
public:
    enum Kind {
        Full,      // files grow by so many bytes more, all together
        ReadOnly,  // nothing can be changed
        Gone,      // nothing can be read either, as after somebody has pulled out the disk
        Stuck,     // every call waits until the fault ends
        BadBlock,  // a block of a file, behind so many bytes, can't be read before all of it is written
        Grudging,  // files get no room before they are written, as on sticks; otherwise nothing is wrong
        Short,     // each file takes that many bytes and no more, whatever room it has, as on btrfs where it is full
    };
    DiskFault(const std::string& folder, Kind kind, std::int64_t room = 0);
    ~DiskFault();
    DiskFault(const DiskFault&) = delete;
    DiskFault& operator=(const DiskFault&) = delete;

    /// Waits until a call is stuck.
    void awaitCall();

    // What files and folders ask before they touch the disk. Without a fault it costs one look at a number.

    enum Access {
        Reads,
        Writes,
        BeginsSync,  // lets the disk begin with what was written
        Syncs,       // waits until it has that
    };
    /// False sets errno.
    static bool allows(const std::string& path, Access access);
    static bool allowsReading(const std::string& path, std::int64_t offset, std::size_t length);
    /// How many of these bytes the disk takes. Fewer than asked sets errno.
    static std::size_t fitting(const File& file, std::int64_t offset, std::size_t length);
    /// Whether a file can have room beforehand.
    static bool reserves(const std::string& path);

private:
    static DiskFault* find(const std::string& path);
    bool touches(std::int64_t offset, std::size_t length) const;

    const std::string folder_;
    const Kind kind_;
    std::int64_t room_;
    int waiting_ = 0;
};

}  // namespace quenor
