#pragma once

#include "platform/Clock.h"
#include "vexcore/disks/FtpDisk.h"

namespace vexcore {

/// An open file on an FTP server. What it holds travels over a connection of its own, from the first read or write on.
class FtpFile : public DiskFile {
public:
    /// `remote` is the path on the server, which the disk keeps for this file until it ends.
    FtpFile(FtpDisk& disk, std::string remote, FileUse use, std::int64_t length)
        : disk_(disk), remote_(std::move(remote)), use_(use), length_(length) {}
    ~FtpFile() override;

    std::int64_t read(void* buffer, std::size_t length, std::int64_t offset) override;
    bool write(const void* data, std::size_t length, std::int64_t offset) override;
    std::int64_t writeNoWait(const void* data, std::size_t length, std::int64_t offset) override;
    bool waitWritable(int timeoutMs) override { return connection_ == nullptr || connection_->waitWritable(timeoutMs); }
    /// Ends the upload: what the server confirms then, it has. The next write begins another.
    bool sync() override;
    std::int64_t length() override { return length_; }

private:
    bool writes() const { return use_ == FileUse::Record || use_ == FileUse::Append; }
    bool begin(const char* verb, std::int64_t offset);
    std::int64_t receive(char* buffer, std::size_t length, std::int64_t offset);
    void readAhead(std::int64_t next);
    bool beginWriting(std::int64_t offset);
    bool letGo();
    bool fail();
    bool breakOff();

    FtpDisk& disk_;
    const std::string remote_;
    const FileUse use_;
    std::int64_t length_;
    const std::int64_t opened_ = quenor::Clock::steady();
    std::int64_t place_ = 0;                     // of the next byte that comes
    std::string ahead_;                          // the last ones before it, for whoever plays it
    std::int64_t nextEnd_ = 0;                   // of an upload, on the steady clock
    bool hasFailed_ = false;                     // it isn't known how much of the last write is there
    std::unique_ptr<FtpConnection> connection_;  // while a transfer runs
};

}  // namespace vexcore
