#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/File.h"
#include "platform/Folder.h"

namespace vexcore {

/// What kind of place recordings and pictures lie on. Applications name it by these numbers.
enum class DiskKind { None = 0, Local = 1, Card = 2, Ftp = 3, Share = 4, External = 5, Remote = 6 };

/// What somebody opens a file for.
enum class FileUse {
    Read,    // reads it at once
    Change,  // reads and writes it at once; whoever else wants to change it waits, in other processes too
    Play,    // reads it for longer, once nobody has it alone. Nobody moves, empties or removes it then
    Record,  // the same, and writes it, but waits for nobody
    Append,  // as Record, but makes the file when it is missing and writes behind its end only
    Alone,   // has a look at it for a moment, while nobody plays or records it, and keeps them out
};

/// A file on some disk, which has to live as long. Failures that concern the whole disk change the disk's state.
class DiskFile {
public:
    virtual ~DiskFile() = default;
    /// The number of bytes, fewer than asked only where the file ends; -1 when it failed, with EIO in errno where other
    /// parts may still be read.
    virtual std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) = 0;
    /// All of it, or false. Where files can only grow, the offset has to be their end.
    virtual bool write(const void* data, std::size_t length, std::int64_t offset) = 0;
    // For a program that has something else to do while a server is slow; nothing here writes so.
    /// What is taken at once: a number of bytes, which only a server makes fewer than all, or -1 when it failed. Where
    /// the first of them begin an upload, the server is waited for.
    virtual std::int64_t writeNoWait(const void* data, std::size_t length, std::int64_t offset) {
        return write(data, length, offset) ? static_cast<std::int64_t>(length) : -1;
    }
    /// Waits until more is taken. False when that isn't so in time.
    virtual bool waitWritable(int /*timeoutMs*/) { return true; }
    /// Returns when everything that was written is safe from a power cut.
    virtual bool sync() = 0;
    /// Lets the disk begin with that part of it now, where the next sync would take too long otherwise.
    virtual void beginSync(std::int64_t /*offset*/, std::int64_t /*length*/) {}
    virtual std::int64_t length() = 0;
};

/// One disk, share or server with a folder for recordings: local disks, FTP servers and others implement it, and
/// recordings and pictures know nothing else. Paths are whole, with slashes, and begin with the root. What gives false
/// failed or can't be done on that kind of disk. Any thread may call; a disk that hangs holds only its callers.
class Disk {
public:
    explicit Disk(std::string root) : root_(std::move(root)) {}
    virtual ~Disk() = default;
    const std::string& root() const { return root_; }

    /// Whether recordings have an index there, beside files that were made beforehand.
    virtual bool hasIndexes() const { return true; }

    /// The states that an application meets: 1 is usable, 2 failed. One that can't be written has failed.
    enum State { Unknown = 0, Usable = 1, Failed = 2 };
    /// Never waits for the disk.
    virtual State state() const = 0;
    /// How often it has failed. By its state nobody knows what happened before somebody else's check.
    virtual int countFailures() const { return 0; }
    /// How often it has refused to take what was written, for want of room as far as anybody knows, while it worked.
    virtual int countRefusals() const { return 0; }
    /// Whether it named the want of room itself when it refused something last. Some servers only say that it failed.
    virtual bool saysFull() const { return false; }
    /// For those who only read: whether the disk is there and doesn't hang. Never waits for it either.
    virtual bool isReadable() const { return state() != Failed; }
    /// Whether whoever uses it now would wait, maybe for ever.
    virtual bool hangs() const { return false; }
    /// Whether it is only the place of a disk that was mounted there once or should be. Recordings may lie there, too.
    virtual bool isBarePlace() const { return false; }
    /// Looks whether the disk answers, which may take long. Whoever records or searches there has a thread that calls
    /// it every two seconds.
    virtual State check() = 0;

    /// So many will soon use it at once. A server that takes long to let somebody in can do so for all together.
    virtual void expectUsers(int /*count*/) {}

    /// Whether it lies on another computer that couldn't be reached at the last check.
    virtual bool isOutOfReach() const { return false; }

    /// Null when it failed. Where there are indexes, errno says why: EWOULDBLOCK when only somebody else uses the file.
    virtual std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) = 0;

    enum class Presence { No, Yes, Unknown };
    virtual Presence presenceOf(const std::string& path, quenor::FileState& state) = 0;
    Presence presenceOf(const std::string& path) {
        quenor::FileState state;
        return presenceOf(path, state);
    }

    /// A list that broke off is a failure and gives nothing.
    virtual bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) = 0;
    virtual bool makeFolder(const std::string& path) = 0;
    virtual bool removeEmptyFolder(const std::string& path) = 0;

    /// Gives a file or folder another name on the same disk. Never in place of something else, and not while somebody
    /// plays or records the file.
    virtual bool move(const std::string& from, const std::string& to) = 0;
    /// Not while somebody plays or records it.
    virtual bool remove(const std::string& path) = 0;
    /// Makes a file hold nothing, with room for that many bytes; a missing one is made. Not while somebody plays or
    /// records it.
    virtual bool clear(const std::string& path, std::int64_t length) = 0;

    virtual bool space(quenor::DiskSpace& space) = 0;

private:
    const std::string root_;
};
using Disks = std::vector<std::shared_ptr<Disk>>;

}  // namespace vexcore
