#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "vexcore/archive/DayIndex.h"

namespace vexcore {

/// A place in memory for an index that is to take over from another one: no other program meets it, it needs no room on
/// a full disk, and nothing of it is left when the program ends too early.
class IndexDraft : public Disk {
public:
    /// Its path only tells whose index it will be.
    static std::shared_ptr<DayIndex> make(const std::string& path) {
        return std::make_shared<DayIndex>(std::make_shared<IndexDraft>(), path);
    }

    IndexDraft() : Disk("") {}
    State state() const override { return Usable; }
    State check() override { return Usable; }
    std::unique_ptr<DiskFile> open(const std::string&, FileUse) override { return std::make_unique<File>(bytes_); }
    Presence presenceOf(const std::string&, quenor::FileState&) override { return Presence::Yes; }

    // There is nothing else.
    bool list(const std::string&, std::vector<quenor::FolderEntry>&) override { return false; }
    bool makeFolder(const std::string&) override { return false; }
    bool removeEmptyFolder(const std::string&) override { return false; }
    bool move(const std::string&, const std::string&) override { return false; }
    bool remove(const std::string&) override { return false; }
    bool clear(const std::string&, std::int64_t) override { return false; }
    bool space(quenor::DiskSpace&) override { return false; }

private:
    class File : public DiskFile {
    public:
        explicit File(std::vector<std::uint8_t>& bytes) : bytes_(bytes) {}
        std::int64_t read(void* buffer, std::size_t size, std::int64_t offset) override {
            const std::int64_t count = std::clamp<std::int64_t>(length() - offset, 0, static_cast<std::int64_t>(size));
            std::copy_n(bytes_.begin() + offset, count, static_cast<std::uint8_t*>(buffer));
            return count;
        }
        bool write(const void* data, std::size_t size, std::int64_t offset) override {
            bytes_.resize(std::max(bytes_.size(), offset + size));
            std::copy_n(static_cast<const std::uint8_t*>(data), size, bytes_.begin() + offset);
            return true;
        }
        bool sync() override { return true; }
        std::int64_t length() override { return static_cast<std::int64_t>(bytes_.size()); }

    private:
        std::vector<std::uint8_t>& bytes_;
    };

    std::vector<std::uint8_t> bytes_ = std::vector<std::uint8_t>(DayIndex::FreshLength, 0xFF);
};

}  // namespace vexcore
