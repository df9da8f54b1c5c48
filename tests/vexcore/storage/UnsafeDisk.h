#pragma once

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "vexcore/archive/RecordNames.h"
#include "vexcore/disks/LocalDisk.h"

namespace vexcore {

/// A disk that knows what of its recordings isn't safe yet, and may lose it.
class UnsafeDisk : public LocalDisk {
public:
    using LocalDisk::LocalDisk;

    std::int64_t unsafeBytes() const {
        const std::lock_guard guard(mutex_);
        std::int64_t sum = 0;
        for (const auto& [path, pieces] : unsafe_) {
            for (const Piece& piece : pieces) sum += piece.length;
        }
        return sum;
    }
    /// Each time that something was written to a recording.
    void onWritten(std::function<void()> action) { onWritten_ = std::move(action); }
    /// Makes a copy of the disk as a power cut would leave it: what wasn't safe is zeros, though the indexes tell of
    /// it.
    void copyAfterPowerCut(const std::string& folder) const {
        std::filesystem::copy(root(), folder, std::filesystem::copy_options::recursive);
        const std::lock_guard guard(mutex_);
        for (const auto& [path, pieces] : unsafe_) lose(folder + path.substr(root().size()), pieces);
    }
    /// The next sync of a recording fails and loses what it should have made safe. Those after it know nothing of that.
    void failNextSync() { failsNext_ = true; }

    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
        auto file = LocalDisk::open(path, use);
        const bool isRecording = isRecordFile(std::filesystem::path(path).filename());
        if (file == nullptr || !isRecording) return file;
        return std::make_unique<Recording>(*this, path, std::move(file));
    }

private:
    struct Piece {
        std::int64_t begin = 0, length = 0;
    };
    class Recording : public DiskFile {
    public:
        Recording(UnsafeDisk& disk, std::string path, std::unique_ptr<DiskFile> file)
            : disk_(disk), path_(std::move(path)), file_(std::move(file)) {}
        std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override {
            return file_->read(buffer, length, offset);
        }
        bool write(const void* data, std::size_t length, std::int64_t offset) override {
            if (!file_->write(data, length, offset)) return false;
            {
                const std::lock_guard guard(disk_.mutex_);
                disk_.unsafe_[path_].push_back({offset, static_cast<std::int64_t>(length)});
            }
            if (disk_.onWritten_) disk_.onWritten_();
            return true;
        }
        bool sync() override {
            std::unique_lock guard(disk_.mutex_);
            const std::vector<Piece> pieces = std::exchange(disk_.unsafe_[path_], {});
            const bool fails = !pieces.empty() && std::exchange(disk_.failsNext_, false);
            guard.unlock();
            if (!fails) return file_->sync();
            lose(path_, pieces);
            return false;
        }
        std::int64_t length() override { return file_->length(); }

    private:
        UnsafeDisk& disk_;
        const std::string path_;
        const std::unique_ptr<DiskFile> file_;
    };

    static void lose(const std::string& path, const std::vector<Piece>& pieces) {
        if (pieces.empty() || !std::filesystem::exists(path)) return;
        std::fstream file(path, std::ios::binary | std::ios::in | std::ios::out);
        for (const Piece& piece : pieces) file.seekp(piece.begin) << std::string(piece.length, '\0');
    }

    mutable std::mutex mutex_;
    std::map<std::string, std::vector<Piece>> unsafe_;  // by the path
    std::function<void()> onWritten_;
    bool failsNext_ = false;
};

}  // namespace vexcore
