#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "vexcore/disks/Disk.h"
#include "vexcore/disks/DiskErrors.h"
#include "vexcore/disks/FtpConnections.h"
#include "vexcore/disks/FtpListing.h"

namespace vexcore {

/// A folder on an FTP server. Files can be written from their end on and read, and nothing is known of the room there.
class FtpDisk : public Disk {
public:
    /// The root may hold the password, and so may every path: no message shows one.
    FtpDisk(std::string root, const FtpAccount& account, std::string folder);

    bool hasIndexes() const override { return false; }

    /// Failed too while a check takes too long: nobody else should begin to wait then.
    State state() const override;
    State check() override;
    void expectUsers(int count) override { users_ = count; }
    int countRefusals() const override { return refusals_; }
    bool saysFull() const override { return saysFull_; }

    /// Whoever writes adds to the file's end. FileUse::Change is impossible.
    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override;
    using Disk::presenceOf;
    Presence presenceOf(const std::string& path, quenor::FileState& state) override;
    bool list(const std::string& folder, std::vector<quenor::FolderEntry>& entries) override;
    bool makeFolder(const std::string& path) override;
    bool removeEmptyFolder(const std::string& path) override;
    bool move(const std::string& from, const std::string& to) override;
    bool remove(const std::string& path) override;
    /// Room can't be kept there, so the length has to be 0.
    bool clear(const std::string& path, std::int64_t length) override;
    bool space(quenor::DiskSpace&) override { return false; }

private:
    friend class FtpFile;
    using Connection = FtpConnections::Connection;

    /// Null when the server can't be reached or refuses the login; the disk has failed then. Null too when it allows no
    /// more connections, which is no fault of the disk.
    Connection take(bool isCheck = false);
    void giveBack(Connection connection);
    bool with(const std::function<bool(FtpConnection&)>& work, bool isCheck = false);
    void ask();
    void countRefusal(bool saysFull);

    /// Whether a server takes longer than it may for what was asked for at that time. For a while nobody asks it then:
    /// one that sends next to nothing would hold up a search at each file.
    bool isLate(std::int64_t since, const std::string& remote);

    std::string remotePath(const std::string& path) const;
    void logError(const std::string& remote, const std::string& reason, const std::string& words = "") {
        errors_.log("ftp://" + server_ + remote, reason, words);
    }
    bool list(FtpConnection& connection, const std::string& folder, FtpList& found);
    Presence find(FtpConnection& connection, const std::string& remote, quenor::FileState& state);

    bool claim(const std::string& path, bool alone);
    void release(const std::string& path, bool alone);

    const std::string server_, folder_;
    const std::shared_ptr<FtpConnections> connections_;
    std::atomic<State> state_{Unknown};
    std::atomic<int> refusals_{0};
    std::atomic<bool> saysFull_{false};
    std::atomic<int> users_{0};                   // that come soon
    std::atomic<std::int64_t> checkingSince_{0};  // 0 when nobody checks
    std::atomic<std::int64_t> pauseEnd_{0};       // on the steady clock

    DiskErrors errors_;

    std::mutex mutex_;
    std::map<std::string, int> uses_;  // how many play or record a file, -1 for one who has it alone
};

}  // namespace vexcore
