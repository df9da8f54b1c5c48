#pragma once

#include <atomic>
#include <cerrno>
#include <memory>
#include <mutex>
#include <utility>

#include "platform/File.h"
#include "vexcore/disks/LocalDisk.h"

namespace vexcore {

/// An open file that its disk may close while somebody uses it.
class SharedFile {
public:
    explicit SharedFile(quenor::File file) : file_(std::move(file)) {}

    /// False with errno when the work gives that or the file was closed.
    template <class Work>
    bool use(Work work) {
        bool done = false;
        {
            const std::lock_guard guard(mutex_);
            errno = EBADF;
            done = file_.isOpen() && work(file_);
        }
        const int error = errno;
        if (isLeft_) leave();
        errno = error;
        return done;
    }
    /// Doesn't wait: whoever is using the file closes it afterwards.
    void leave() {
        isLeft_ = true;
        const std::unique_lock guard(mutex_, std::try_to_lock);
        if (guard) file_.close();
    }

private:
    std::mutex mutex_;  // held while the disk works; only those wait who use the same open file
    quenor::File file_;
    std::atomic<bool> isLeft_{false};
};

/// A file on a local disk.
class LocalFile : public DiskFile {
public:
    LocalFile(LocalDisk& disk, quenor::File file)
        : disk_(disk), path_(file.path()), file_(std::make_shared<SharedFile>(std::move(file))) {
        const std::lock_guard guard(disk_.mutex_);
        disk_.used_.insert(file_);
    }
    ~LocalFile() override {
        const std::lock_guard guard(disk_.mutex_);
        disk_.used_.erase(file_);
    }

    std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override {
        std::int64_t count = -1;
        disk_.judgePart(
            file_->use([&](const quenor::File& file) { return (count = file.read(buffer, length, offset)) >= 0; }),
            path_);
        return count;
    }
    bool write(const void* data, std::size_t length, std::int64_t offset) override {
        return disk_.judge(file_->use([&](quenor::File& file) { return file.write(data, length, offset); }));
    }
    void beginSync(std::int64_t offset, std::int64_t length) override {
        if (!disk_.hasFewFilesOpen()) return;
        file_->use([&](quenor::File& file) {
            file.beginSync(offset, length);
            return true;
        });
    }
    bool sync() override {
        return disk_.judge(file_->use([](quenor::File& file) { return file.sync(); }));
    }
    std::int64_t length() override {
        std::int64_t length = -1;
        disk_.judge(file_->use([&](const quenor::File& file) { return (length = file.length()) >= 0; }));
        return length;
    }

private:
    LocalDisk& disk_;
    const std::string path_;
    const std::shared_ptr<SharedFile> file_;
};

}  // namespace vexcore
