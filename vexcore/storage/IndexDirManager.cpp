#include "vexcore/storage/IndexDirManager.h"

#include <algorithm>
#include <cstdio>

#include "vexcore/archive/DayIndex.h"

namespace vexcore {
namespace {

constexpr int RecordingsPerIndex = 10;  // but on memory cards, which are small
constexpr int MostWaiting = 100;
constexpr int MostAtOnce = 16;        // as each is written in full
constexpr std::size_t MostTries = 3;  // others may take them, too, or the disk fail

}  // namespace

IndexDirManager::IndexDirManager(std::shared_ptr<Disk> disk, DiskKind kind)
    : disk_(std::move(disk)),
      folder_(RecordDay::recordFolder(disk_->root()) + "/Index"),
      isCard_(kind == DiskKind::Card) {}

bool IndexDirManager::list(std::vector<std::string>& waiting, std::vector<std::string>* others) const {
    std::vector<quenor::FolderEntry> entries;
    if (!disk_->list(folder_, entries)) return false;
    for (const auto& entry : entries) {
        const auto place = entry.name.ends_with(".index") ? &waiting : others;
        if (!entry.isFolder && place != nullptr) place->push_back(folder_ + "/" + entry.name);
    }
    return true;
}

int IndexDirManager::preCreate(int recordings) {
    wanted_ = std::clamp(isCard_ ? recordings : recordings / RecordingsPerIndex, 0, MostWaiting);
    std::vector<std::string> waiting;
    if (!disk_->makeFolder(folder_) || !list(waiting)) return -1;
    const int missing = std::min(wanted_ - static_cast<int>(waiting.size()), MostAtOnce);
    int made = 0;
    for (int number = 0; made < missing; ++number) {
        char name[24];
        std::snprintf(name, sizeof name, "/%05d.index", number);
        const std::string path = folder_ + name;
        if (std::find(waiting.begin(), waiting.end(), path) != waiting.end()) continue;
        if (!DayIndex(disk_, path).create()) break;
        ++made;
    }
    return made;
}

bool IndexDirManager::createIndexFile(const std::string& path) {
    std::vector<std::string> waiting;
    if (disk_->presenceOf(path) != Disk::Presence::No || !list(waiting)) return false;
    waiting.resize(std::min(waiting.size(), MostTries));
    return std::any_of(waiting.begin(), waiting.end(),
                       [&](const std::string& file) { return makeEmpty(file) && disk_->move(file, path); });
}

/// What comes from a day may still hold something, and other programs put indexes here as they are.
bool IndexDirManager::makeEmpty(const std::string& path) const {
    DayIndex index(disk_, path);
    quenor::FileState state;
    const auto entries = index.read();
    if (entries == nullptr || disk_->presenceOf(path, state) != Disk::Presence::Yes) return false;
    const bool isWhole = state.length >= static_cast<std::int64_t>(DayIndex::FreshLength);
    if (isWhole && entries->empty() && index.health() == DayIndex::Health::Good) return true;
    return disk_->remove(path) && index.create();
}

bool IndexDirManager::recycleIndexFile(const std::string& path) {
    std::vector<std::string> waiting;
    return list(waiting) && static_cast<int>(waiting.size()) < wanted_ &&
           disk_->move(path, folder_ + path.substr(path.rfind('/')));
}

void IndexDirManager::deleteOtherFile() {
    std::vector<std::string> waiting, others;
    if (isCard_) list(waiting, &others);
    for (const std::string& path : others) disk_->remove(path);
}

}  // namespace vexcore
