#include "vexcore/storage/RecordPool.h"

#include <algorithm>
#include <cstdio>

#include "base/text/Numbers.h"
#include "vexcore/storage/RecordNames.h"
#include "vexcore/storage/StorageParams.h"

namespace vexcore {
namespace {

/// The number that a text of digits begins with, -1 without one.
int leadingNumber(const std::string& text) {
    return text.empty() || text[0] < '0' || text[0] > '9' ? -1 : quenor::leadingInt(text);
}

}  // namespace

RecordPool::RecordPool(std::shared_ptr<Disk> disk, std::int64_t fileSize, std::string owner)
    : disk_(std::move(disk)),
      fileSize_(fileSize),
      owner_(std::move(owner)),
      emptyFolder_(RecordDay::recordFolder(disk_->root()) + "/empty"),
      binFolder_(binFolder(disk_->root())) {}

std::string RecordPool::binFolder(const std::string& root) { return RecordDay::recordFolder(root) + "/recycleBin"; }

/// Empty files are named "owner_00012", those of deleted recordings "00012-dev1_10.0.0.5_3_20240131235959.ts".
void RecordPool::enter(const std::string& folder, const std::string& name) {
    const std::string path = folder + "/" + name;
    if (folder == binFolder_) {
        const std::size_t hyphen = name.find('-');
        const bool numbered =
            hyphen >= 5 && hyphen != std::string::npos && name.find_first_not_of("0123456789") == hyphen;
        const int number = numbered ? leadingNumber(name) : -1;
        if (isRecordFile(name)) bin_.emplace(number, Waiting{path, number});
        return;
    }
    const std::size_t separator = name.rfind('_');
    const int number = separator == std::string::npos ? -1 : leadingNumber(name.substr(separator + 1));
    if (number >= 0) empty_.emplace(number, Waiting{path, name.substr(0, separator) == owner_ ? number : -1});
}

std::string RecordPool::emptyName(int number) const {
    char text[16];
    std::snprintf(text, sizeof text, "_%05d", number);
    return owner_ + text;
}

/// The empty file with the highest number stays: it tells how many were made.
void RecordPool::count() {
    made_ = empty_.empty() ? 0 : empty_.rbegin()->first;
    free_ = static_cast<int>(bin_.size() + empty_.size()) - (empty_.empty() ? 0 : 1);
}

bool RecordPool::load() {
    const std::lock_guard guard(mutex_);
    return find();
}

bool RecordPool::find() {
    empty_.clear();
    bin_.clear();
    for (const std::string& folder : {emptyFolder_, binFolder_}) {
        std::vector<quenor::FolderEntry> entries;
        if (!disk_->makeFolder(folder) || !disk_->list(folder, entries)) return false;
        for (const auto& entry : entries) {
            if (!entry.isFolder) enter(folder, entry.name);
        }
    }
    count();
    return true;
}

bool RecordPool::make() {
    const std::lock_guard guard(mutex_);
    const std::string name = emptyName(made_ + 1);
    const std::string path = emptyFolder_ + "/" + name;
    if (!disk_->clear(path, fileSize_)) {
        disk_->remove(path);
        return false;
    }
    enter(emptyFolder_, name);
    count();
    return true;
}

bool RecordPool::renumber(int highest) {
    const std::lock_guard guard(mutex_);
    if (!find()) return false;
    std::map<int, std::string> own;
    for (const auto& [number, file] : empty_) {
        if (file.number >= 0) own.emplace(number, file.path);
    }
    if (highest < std::max(static_cast<int>(own.size()), 1)) return false;
    const auto path = [&](int number) { return emptyFolder_ + "/" + emptyName(number); };
    if (own.empty()) return disk_->clear(path(highest), fileSize_) && find();
    const auto last = std::prev(own.end());
    bool done = true;
    int unused = 1;
    for (auto file = own.lower_bound(highest); done && file != own.end() && file != last; ++file) {
        while (own.contains(unused)) ++unused;
        done = disk_->move(file->second, path(unused++));
    }
    if (done && last->first != highest) done = disk_->move(last->second, path(highest));
    return find() && done;
}

bool RecordPool::take(const std::function<std::string(int number)>& path) {
    const std::lock_guard guard(mutex_);
    // Other processes delete recordings too, and put the files where this one finds them.
    return takeKnown(path) || (disk_->state() != Disk::Failed && find() && free_ > 0 && takeKnown(path));
}

bool RecordPool::takeKnown(const std::function<std::string(int number)>& path) {
    for (auto* files : {&empty_, &bin_}) {
        auto file = files->begin();
        if (StorageParams::instance().takesRandomFile && !files->empty()) {
            std::advance(file, random_() % files->size());
        }
        while (file != files->end()) {
            if (files == &empty_ && std::next(file) == files->end()) break;
            const Waiting& waiting = file->second;
            // First emptied, then named: a file never holds one camera's pictures under another's name.
            const bool gone = disk_->presenceOf(waiting.path) == Disk::Presence::No;
            const bool taken =
                !gone && disk_->clear(waiting.path, fileSize_) && disk_->move(waiting.path, path(waiting.number));
            file = taken || gone ? files->erase(file) : std::next(file);
            count();
            if (taken) return true;
            if (disk_->state() == Disk::Failed) return false;
        }
    }
    return false;
}

bool RecordPool::drop() {
    const std::lock_guard guard(mutex_);
    auto& files = bin_.empty() ? empty_ : bin_;
    if (free_ <= 0 || !disk_->remove(files.begin()->second.path)) return false;
    files.erase(files.begin());
    count();
    return true;
}

bool RecordPool::give(const std::string& path) {
    const std::lock_guard guard(mutex_);
    const std::string name = path.substr(path.rfind('/') + 1);
    if (!disk_->move(path, binFolder_ + "/" + name)) return false;
    enter(binFolder_, name);
    count();
    return true;
}

}  // namespace vexcore
