#include "vexcore/appliance/WholeFiles.h"

#include <algorithm>
#include <functional>
#include <vector>

namespace vexcore {
namespace {

constexpr std::size_t PieceSize = 1 << 20;
constexpr std::size_t LongestPath = 4096;

using Entries = std::vector<quenor::FolderEntry>;

/// The folder itself, with an empty name, and all below it, as in "/day/file". Each folder stands before what it holds.
/// Nothing when one of them can't be listed.
std::optional<Entries> listAll(Disk& disk, const std::string& folder) {
    Entries all{{"", true}};
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (!all[i].isFolder) continue;
        const std::string name = all[i].name;
        Entries entries;
        // A server may tell of folders in folders without an end.
        if (name.size() > LongestPath || !disk.list(folder + name, entries)) return std::nullopt;
        for (const auto& entry : entries) all.push_back({name + "/" + entry.name, entry.isFolder, entry.length});
    }
    return all;
}

/// What the file held stays until the new one is whole.
bool replace(Disk& disk, const std::string& path, const std::function<bool(DiskFile&)>& write) {
    const std::string part = path + ".part";
    if (!disk.clear(part, 0)) return false;
    auto file = disk.open(part, FileUse::Append);
    const bool isWhole = file != nullptr && write(*file) && file->sync();
    file = nullptr;
    if (isWhole && (disk.presenceOf(path) == Disk::Presence::No || disk.remove(path))) return disk.move(part, path);
    disk.remove(part);
    return false;
}

}  // namespace

bool storeFile(Disk& disk, const std::string& path, const void* data, std::size_t length) {
    return replace(disk, path, [&](DiskFile& file) { return file.write(data, length, 0); });
}

bool copyFile(Disk& from, const std::string& path, Disk& to, const std::string& target) {
    const auto source = from.open(path, FileUse::Play);
    return source != nullptr && replace(to, target, [&](DiskFile& file) {
               std::vector<char> piece(PieceSize);
               for (std::int64_t place = 0;;) {
                   const std::int64_t count = source->read(piece.data(), piece.size(), place);
                   if (count <= 0) return count == 0;
                   if (!file.write(piece.data(), count, place)) return false;
                   place += count;
               }
           });
}

bool copyFolder(Disk& from, const std::string& folder, Disk& to, const std::string& target) {
    const auto all = listAll(from, folder);
    return all && std::all_of(all->begin(), all->end(), [&](const quenor::FolderEntry& entry) {
               return entry.isFolder ? to.makeFolder(target + entry.name)
                                     : copyFile(from, folder + entry.name, to, target + entry.name);
           });
}

std::optional<std::int64_t> measureFolder(Disk& disk, const std::string& folder) {
    const auto all = listAll(disk, folder);
    if (!all) return std::nullopt;
    std::int64_t sum = 0;
    for (const auto& entry : *all) {
        quenor::FileState state;
        if (entry.isFolder) continue;
        if (entry.length < 0 && disk.presenceOf(folder + entry.name, state) != Disk::Presence::Yes) return std::nullopt;
        sum += entry.length < 0 ? state.length : entry.length;
    }
    return sum;
}

bool removeFolder(Disk& disk, const std::string& folder) {
    if (folder.find_first_not_of('/', disk.root().size()) == std::string::npos) return false;
    const auto all = listAll(disk, folder);
    return all && std::all_of(all->rbegin(), all->rend(), [&](const quenor::FolderEntry& entry) {
               return entry.isFolder ? disk.removeEmptyFolder(folder + entry.name) : disk.remove(folder + entry.name);
           });
}

}  // namespace vexcore
