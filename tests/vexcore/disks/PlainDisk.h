#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "vexcore/disks/LocalDisk.h"

namespace vexcore {

/// Shows a folder as a server does: it has no indexes, and its lists tell how long files are.
struct PlainDisk : LocalDisk {
    using LocalDisk::LocalDisk;
    bool hasIndexes() const override { return false; }
    bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override {
        if (!LocalDisk::list(folder, entries)) return false;
        for (quenor::FolderEntry& entry : entries) {
            if (!entry.isFolder)
                entry.length = static_cast<std::int64_t>(std::filesystem::file_size(folder + "/" + entry.name));
        }
        return true;
    }
};

}  // namespace vexcore
