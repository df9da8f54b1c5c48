#include "vexcore/disks/DiskNote.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestNote = 1 << 20;

std::string freshPath(const std::string& path) { return path + ".new"; }

}  // namespace

std::optional<std::string> readNote(Disk& disk, const std::string& path) {
    // The fresh one counts only when the old one has gone already: before, it may lack its end.
    for (const std::string& place : {path, freshPath(path)}) {
        const Disk::Presence presence = disk.presenceOf(place);
        if (presence == Disk::Presence::No) continue;
        const auto file = presence == Disk::Presence::Yes ? disk.open(place, FileUse::Read) : nullptr;
        const std::int64_t length = file == nullptr ? -1 : file->length();
        if (length < 0 || length > LongestNote) return std::nullopt;
        std::string text(length, '\0');
        if (file->read(text.data(), text.size(), 0) != length) return std::nullopt;
        return text;
    }
    return "";
}

bool writeNote(Disk& disk, const std::string& path, const std::string& text) {
    const std::string fresh = freshPath(path);
    // After a power cut, the fresh one may be all that there is.
    if (disk.presenceOf(path) != Disk::Presence::Yes) disk.move(fresh, path);
    if (!disk.clear(fresh, 0)) return false;
    {
        const auto file = disk.open(fresh, FileUse::Append);
        if (file == nullptr || !file->write(text.data(), text.size(), 0) || !file->sync()) return false;
    }
    const bool isFirst = disk.presenceOf(path) == Disk::Presence::No;
    // Another recorder that writes the same may just have put the fresh one in the place of the old.
    const bool isReady = isFirst || (disk.presenceOf(fresh) == Disk::Presence::Yes && disk.remove(path));
    return isReady && disk.move(fresh, path);
}

}  // namespace vexcore
