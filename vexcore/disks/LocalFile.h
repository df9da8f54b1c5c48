#pragma once

#include <atomic>
#include <cerrno>
#include <memory>
#include <mutex>
#include <system_error>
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
    LocalFile(LocalDisk& disk, quenor::File file, bool isForReading)
        : disk_(disk), isForReading_(isForReading), file_(std::make_shared<SharedFile>(std::move(file))) {
        const std::lock_guard guard(disk_.mutex_);
        disk_.used_.insert(file_);
    }
    ~LocalFile() override {
        const std::lock_guard guard(disk_.mutex_);
        disk_.used_.erase(file_);
    }

    std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override {
        return ask([&](const quenor::File& file) { return file.read(buffer, length, offset); });
    }
    bool write(const void* data, std::size_t length, std::int64_t offset) override {
        return disk_.judge(file_->use([&](quenor::File& file) { return file.write(data, length, offset); }));
    }
    bool sync() override {
        return disk_.judge(file_->use([](quenor::File& file) { return file.sync(); }));
    }
    std::int64_t length() override {
        return ask([](const quenor::File& file) { return file.length(); });
    }

private:
    template <class Question>
    std::int64_t ask(Question question) {
        std::int64_t answer = -1;
        const bool done = file_->use([&](const quenor::File& file) { return (answer = question(file)) >= 0; });
        // A bad sector takes a part of one file. Who records there needs more than that.
        const bool isSector = !done && errno == EIO && isForReading_;
        if (!isSector) disk_.judge(done);
        if (isSector) disk_.errors_.log(disk_.root(), std::generic_category().message(EIO));
        return answer;
    }

    LocalDisk& disk_;
    const bool isForReading_;
    const std::shared_ptr<SharedFile> file_;
};

}  // namespace vexcore
