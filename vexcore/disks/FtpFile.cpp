#include "vexcore/disks/FtpFile.h"

#include <algorithm>
#include <utility>

#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::size_t LargestPiece = 64 << 10;  // over a slow line each has to get away within the patience
constexpr std::size_t MostAhead = 4 << 20, MostPassed = 1 << 20;
constexpr std::int64_t ShortestUpload = quenor::Second / 2, LongestUpload = 5 * quenor::Second;

}  // namespace

FtpFile::~FtpFile() {
    if (writes() && connection_ != nullptr) sync();
    letGo();
    if (use_ != FileUse::Read) disk_.release(remote_, use_ == FileUse::Alone);
}

bool FtpFile::begin(const char* verb, std::int64_t offset) {
    connection_ = disk_.take();
    if (connection_ != nullptr && connection_->begin(verb, remote_, offset)) return true;
    // Some servers don't even let an upload begin, being full or for another reason.
    const bool isRefused = connection_ != nullptr && (connection_->isOpen() || connection_->saysFull());
    if (writes() && isRefused) disk_.countRefusal(connection_->saysFull());
    if (!writes() || connection_ == nullptr || !connection_->isHeldUp()) return fail();
    disk_.connections_->giveBack(std::move(connection_));  // the disk is fine, and so is another file
    return false;
}

/// Always false.
bool FtpFile::fail() {
    if (connection_ != nullptr && connection_->isOpen())
        disk_.logError(remote_, "the server refuses a file", connection_->text());
    return letGo();
}

/// Always false: an upload has failed. When the server goes on answering, it has refused it.
bool FtpFile::breakOff() {
    hasFailed_ = true;
    if (connection_->isOpen()) disk_.countRefusal(connection_->saysFull());
    return fail();
}

/// Always false.
bool FtpFile::letGo() {
    if (connection_ != nullptr && !writes() && disk_.connections_->areSlow()) connection_->leave();
    if (connection_ != nullptr) disk_.giveBack(std::move(connection_));
    return false;
}

std::int64_t FtpFile::read(void* buffer, std::size_t length, std::int64_t offset) {
    if (writes()) return -1;
    char* bytes = static_cast<char*>(buffer);
    const std::int64_t begin = place_ - static_cast<std::int64_t>(ahead_.size());
    std::size_t done = offset >= begin && offset < place_ ? ahead_.copy(bytes, length, offset - begin) : 0;
    if (done < length) {
        ahead_.clear();
        const std::int64_t count = receive(bytes + done, length - done, offset + static_cast<std::int64_t>(done));
        if (count < 0) return count;
        done += count;
    }
    const auto size = static_cast<std::int64_t>(done);
    if (use_ == FileUse::Play) readAhead(offset + size);
    return size;
}

std::int64_t FtpFile::receive(char* buffer, std::size_t length, std::int64_t offset) {
    // While whoever plays it paused, the server may have ended the transfer, or been started anew.
    bool mayHaveEnded = offset == place_ && offset > 0;
    const auto goOn = [&] {
        if (!std::exchange(mayHaveEnded, false) || !begin("RETR", place_)) return false;
        disk_.state_ = Disk::Usable;  // or nothing else there could be played until the next check
        return true;
    };
    if (connection_ == nullptr || offset != place_) {
        letGo();
        if (offset >= length_) return 0;
        place_ = offset;
        if (!begin("RETR", offset) && !goOn()) return -1;
    }
    // Who plays it takes his time between two pieces.
    const std::int64_t since = use_ == FileUse::Read ? opened_ : quenor::Clock::steady();
    std::size_t done = 0;
    while (done < length) {
        const int size = static_cast<int>(std::min(length - done, LargestPiece));
        const int count =
            disk_.isLate(since, remote_) ? connection_->giveUp() : connection_->receive(buffer + done, size);
        if (count > 0) {
            done += count;
            place_ += count;
            continue;
        }
        const bool isComplete = count == 0 && connection_->end();
        letGo();
        if (isComplete) break;
        if (!goOn()) return -1;
    }
    return static_cast<std::int64_t>(done);
}

/// vsftpd lets nobody add to a file while it sends it, and who plays one takes his time. So what has come is taken from
/// the connection at once, and that is left as soon as there is enough for some seconds.
void FtpFile::readAhead(std::int64_t next) {
    if (connection_ == nullptr) return;
    ahead_.reserve(MostAhead + MostPassed + 2 * LargestPiece);  // all that it ever takes
    const std::size_t passed = ahead_.size() - (place_ - next);
    if (passed > MostPassed) ahead_.erase(0, passed);
    while (connection_ != nullptr && connection_->hasArrived()) {
        const std::size_t size = ahead_.size();
        ahead_.resize(size + LargestPiece);
        const int count = std::max(connection_->receive(&ahead_[size], LargestPiece), 0);
        ahead_.resize(size + count);
        place_ += count;
        if (count == 0) {
            connection_->end();  // if that wasn't the file's, the next read asks for the rest
        } else if (place_ - next >= static_cast<std::int64_t>(MostAhead)) {
            connection_->leave();
        } else {
            continue;
        }
        disk_.connections_->giveBack(std::move(connection_));  // whatever it says to that, the disk is fine
    }
}

bool FtpFile::beginWriting(std::int64_t offset) {
    return writes() && !hasFailed_ && offset == length_ && (connection_ != nullptr || begin("APPE", 0));
}

/// A full server loses what it took last, and vsftpd lets nobody read a file while it takes more of it. So an upload
/// ends soon, but where that takes long, as the server is far away, less often.
bool FtpFile::write(const void* data, std::size_t length, std::int64_t offset) {
    if (!beginWriting(offset)) return false;
    for (std::size_t done = 0; done < length;) {
        const int size = static_cast<int>(std::min(length - done, LargestPiece));
        if (!connection_->send(static_cast<const char*>(data) + done, size)) return breakOff();
        done += size;
    }
    length_ += static_cast<std::int64_t>(length);
    const std::int64_t now = quenor::Clock::steady();
    if (now < nextEnd_ && !disk_.connections_->areAwaited()) return true;
    const bool isSafe = sync();
    // The begin may have waited for whoever reads the file, so only the end tells how far the server is: one way there
    // and back, and the begin is three. Each upload takes a port for a minute, too.
    const std::int64_t cost = 4 * (quenor::Clock::steady() - now);
    nextEnd_ = now + std::clamp(4 * cost, ShortestUpload, LongestUpload);
    return isSafe;
}

std::int64_t FtpFile::writeNoWait(const void* data, std::size_t length, std::int64_t offset) {
    if (!beginWriting(offset)) return -1;
    const int sent = connection_->sendNoWait(data, static_cast<int>(std::min(length, LargestPiece)));
    if (sent < 0) breakOff();
    length_ += std::max(sent, 0);
    return sent;
}

bool FtpFile::sync() {
    if (!writes() || hasFailed_) return false;
    if (connection_ == nullptr && length_ > 0) return true;
    if (connection_ == nullptr && !begin("APPE", 0)) return false;
    if (!connection_->end()) return breakOff();
    letGo();
    return true;
}

}  // namespace vexcore
