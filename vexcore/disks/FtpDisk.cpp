#include "vexcore/disks/FtpDisk.h"

#include <algorithm>
#include <utility>

#include "base/Settings.h"
#include "base/text/Numbers.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/FtpFile.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t Patience = 5 * Second;
constexpr std::int64_t FirstPatience = 3 * Second;  // pictures wait for five, and may go elsewhere
constexpr std::int64_t Pause = 300 * Second;
constexpr std::size_t BytesPerEntry = 160;  // of a list, on average; recordings need 100

std::string parentOf(const std::string& path) { return path.substr(0, std::max<std::size_t>(path.rfind('/'), 1)); }

}  // namespace

FtpDisk::FtpDisk(std::string root, const FtpAccount& account, std::string folder)
    : Disk(std::move(root)),
      server_(account.server),
      folder_(std::move(folder)),
      connections_(FtpConnections::of(account)) {}

FtpDisk::Connection FtpDisk::take(bool isCheck) {
    if (quenor::Clock::steady() < pauseEnd_) {
        state_ = Failed;
        return nullptr;
    }
    std::string reason;
    Connection connection = isCheck ? connections_->takeToCheck(users_, reason) : connections_->take(reason);
    if (!reason.empty()) {
        state_ = Failed;
        logError("", reason);
    } else if (connection == nullptr && !isCheck) {
        logError("", "the server allows too few connections");
    }
    return connection;
}

void FtpDisk::giveBack(Connection connection) {
    const bool isOpen = connection->isOpen();
    connections_->giveBack(std::move(connection));
    if (!isOpen && state_.exchange(Failed) != Failed) logError("", "the server has ended the connection");
}

bool FtpDisk::with(const std::function<bool(FtpConnection&)>& work, bool isCheck) {
    Connection connection = take(isCheck);
    const bool done = connection != nullptr && work(*connection);
    if (connection != nullptr) giveBack(std::move(connection));
    return done;
}

void FtpDisk::countRefusal(bool saysFull) {
    saysFull_ = saysFull;
    ++refusals_;
}

bool FtpDisk::isLate(std::int64_t since, const std::string& remote) {
    const std::int64_t now = quenor::Clock::steady();
    if (now - since <= quenor::Settings::instance().serverSeconds * Second) return false;
    logError(remote, "the server is too slow");
    pauseEnd_ = now + Pause;
    return true;
}

Disk::State FtpDisk::state() const {
    const State state = state_;
    const std::int64_t since = checkingSince_, patience = state == Unknown ? FirstPatience : Patience;
    return since != 0 && quenor::Clock::steady() - since > patience ? Failed : state;
}

Disk::State FtpDisk::check() {
    if (state_ != Usable || !connections_->areSlowAndBusy()) ask();
    if (state_ == Usable) connections_->prepare(users_ + 1);
    return state_;
}

void FtpDisk::ask() {
    checkingSince_ = quenor::Clock::steady();
    // Where others have all connections, they will notice when the server is gone.
    const auto answers = [this] {
        return with([](FtpConnection& connection) { return connection.command("NOOP") != 0; }, true);
    };
    // A connection that has ended since it was used tells nothing about a server that was started anew.
    if (answers() || (quenor::Clock::steady() - checkingSince_ < Patience && answers())) state_ = Usable;
    checkingSince_ = 0;
}

/// Empty for one that isn't below the root.
std::string FtpDisk::remotePath(const std::string& path) const {
    if (!path.starts_with(root())) return "";
    const std::string below = path.substr(root().size());
    if ((!below.empty() && below[0] != '/') || (below + "/").find("/../") != std::string::npos) return "";
    return folder_.empty() && below.empty() ? "/" : folder_ + below;
}

bool FtpDisk::list(FtpConnection& connection, const std::string& folder, FtpList& found) {
    const std::int64_t begin = quenor::Clock::steady();
    // From inside, since many servers take blanks, brackets and hyphens in an argument for something else.
    if (!connection.succeeds("CWD", folder) || !connection.begin("LIST")) return false;
    const std::size_t most = quenor::Settings::instance().folderEntries;
    std::size_t lines = 0;
    std::string text;
    char piece[8192];
    int count;
    while ((count = connection.receive(piece, sizeof piece)) > 0) {
        text.append(piece, count);
        lines += std::count(piece, piece + count, '\n');
        const bool isTooLong = lines > most || text.size() > most * BytesPerEntry;
        if (isTooLong) logError(folder, "the folder holds too many files");
        if (isTooLong || isLate(begin, folder)) return connection.giveUp() != 0;
    }
    return connection.end() && parseFtpListing(text, found);
}

bool FtpDisk::list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) {
    FtpList found;
    const std::string remote = remotePath(folder);
    if (remote.empty() || !with([&](FtpConnection& connection) { return list(connection, remote, found); })) {
        return false;
    }
    std::sort(found.entries.begin(), found.entries.end(),
              [](const FtpEntry& a, const FtpEntry& b) { return a.name < b.name; });
    entries.clear();
    for (FtpEntry& entry : found.entries) entries.push_back({std::move(entry.name), entry.isFolder, entry.length});
    return true;
}

Disk::Presence FtpDisk::find(FtpConnection& connection, const std::string& remote, quenor::FileState& state) {
    state = {};
    if (connection.succeeds("SIZE", remote)) {
        state.length = quenor::leadingInteger(connection.text());
        return Presence::Yes;
    }
    if (connection.succeeds("CWD", remote)) {
        state.isFolder = true;
        return Presence::Yes;
    }
    // A refusal has many reasons. Only the list of its folder says that something isn't there.
    std::string folder = parentOf(remote);
    while (folder != "/" && connection.isOpen() && !connection.succeeds("CWD", folder)) folder = parentOf(folder);
    FtpList found;
    if (!connection.isOpen() || !list(connection, folder, found)) return Presence::Unknown;
    const std::size_t begin = folder.size() + (folder == "/" ? 0 : 1);
    const std::string name = remote.substr(begin, remote.find('/', begin) - begin);
    const auto entry = std::find_if(found.entries.begin(), found.entries.end(),
                                    [&](const FtpEntry& candidate) { return candidate.name == name; });
    if (entry == found.entries.end()) {
        const bool mayBeThere = std::any_of(found.unread.begin(), found.unread.end(), [&](const std::string& line) {
            return line.find(name) != std::string::npos;
        });
        return mayBeThere ? Presence::Unknown : Presence::No;
    }
    state.length = entry->length;
    return folder == parentOf(remote) && !entry->isFolder ? Presence::Yes : Presence::Unknown;
}

Disk::Presence FtpDisk::presenceOf(const std::string& path, quenor::FileState& state) {
    const std::string remote = remotePath(path);
    Presence presence = Presence::Unknown;
    if (remote.empty()) return presence;
    with([&](FtpConnection& connection) {
        presence = find(connection, remote, state);
        return true;
    });
    return presence;
}

bool FtpDisk::makeFolder(const std::string& path) {
    const std::string remote = remotePath(path);
    if (remote.empty()) return false;
    return with([&](FtpConnection& connection) {
        if (connection.succeeds("CWD", remote)) return true;
        std::string answer;
        bool isFull = false;
        for (std::size_t end = 0; end != std::string::npos && connection.isOpen();) {
            end = remote.find('/', end + 1);
            if (connection.succeeds("MKD", remote.substr(0, end))) continue;  // or there is one
            answer = connection.text();
            isFull = connection.saysFull();
        }
        if (connection.succeeds("CWD", remote)) return true;
        if (isFull) countRefusal(true);
        if (connection.isOpen()) logError(remote, "the server refuses a folder", answer);
        return false;
    });
}

bool FtpDisk::removeEmptyFolder(const std::string& path) {
    const std::string remote = remotePath(path);
    return !remote.empty() && path != root() && with([&](FtpConnection& connection) {
        // Some servers remove a folder with all that it holds, and some keep one that somebody is in.
        FtpList found;
        return list(connection, remote, found) && found.entries.empty() && found.unread.empty() &&
               connection.succeeds("CWD", "/") && connection.succeeds("RMD", remote);
    });
}

bool FtpDisk::move(const std::string& from, const std::string& to) {
    const std::string source = remotePath(from), target = remotePath(to);
    if (source.empty() || target.empty() || !claim(source, true)) return false;
    const bool moved = with([&](FtpConnection& connection) {
        quenor::FileState state;  // most servers would put it in place of another file
        return find(connection, target, state) == Presence::No && connection.command("RNFR", source) / 100 == 3 &&
               connection.succeeds("RNTO", target);
    });
    release(source, true);
    return moved;
}

bool FtpDisk::remove(const std::string& path) {
    const std::string remote = remotePath(path);
    if (remote.empty() || !claim(remote, true)) return false;
    const bool removed = with([&](FtpConnection& connection) {
        const bool done = connection.succeeds("DELE", remote);
        if (!done && connection.isOpen()) logError(remote, "the server deletes nothing", connection.text());
        return done;
    });
    release(remote, true);
    return removed;
}

bool FtpDisk::clear(const std::string& path, std::int64_t length) {
    const std::string remote = remotePath(path);
    if (length != 0 || remote.empty() || !claim(remote, true)) return false;
    const bool cleared =
        with([&](FtpConnection& connection) { return connection.begin("STOR", remote) && connection.end(); });
    release(remote, true);
    return cleared;
}

std::unique_ptr<DiskFile> FtpDisk::open(const std::string& path, FileUse use) {
    const std::string remote = remotePath(path);
    if (remote.empty() || use == FileUse::Change) return nullptr;
    const bool writes = use == FileUse::Record || use == FileUse::Append;
    quenor::FileState state;
    const Presence presence = presenceOf(path, state);
    const bool fits = presence == Presence::Yes ? !state.isFolder : presence == Presence::No && use == FileUse::Append;
    if (!fits || (use != FileUse::Read && !claim(remote, use == FileUse::Alone))) return nullptr;
    auto file = std::make_unique<FtpFile>(*this, remote, use, state.length);
    // One that nothing is written to has to be there too.
    if (writes && presence == Presence::No && !file->sync()) return nullptr;
    return file;
}

bool FtpDisk::claim(const std::string& path, bool alone) {
    const std::lock_guard guard(mutex_);
    int& uses = uses_[path];
    if (alone ? uses != 0 : uses < 0) return false;
    uses += alone ? -1 : 1;
    return true;
}

void FtpDisk::release(const std::string& path, bool alone) {
    const std::lock_guard guard(mutex_);
    const auto uses = uses_.find(path);
    uses->second += alone ? 1 : -1;
    if (uses->second == 0) uses_.erase(uses);
}

}  // namespace vexcore
