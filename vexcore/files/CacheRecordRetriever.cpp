#include "vexcore/files/CacheRecordRetriever.h"

#include <chrono>

#include "vexcore/RecordRetriever.h"
#include "vexcore/Results.h"

namespace vexcore {
namespace {

using namespace std::chrono_literals;

constexpr auto beforeAnotherLook = 500ms;
constexpr auto patience = 30s;

}  // namespace

CacheRecordRetriever::CacheRecordRetriever(std::unique_ptr<IRecordRetriever> source)
    : source_(std::move(source)),
      state_(Result::NotOpen),
      worker_([this] { return readAhead(); }, "CacheRecordRetriever") {}
CacheRecordRetriever::~CacheRecordRetriever() { close(); }

int CacheRecordRetriever::open(const RecordInfo& info, bool flag) {
    return move([&] { return source_->open(info, flag); });
}
int CacheRecordRetriever::open(const char* fileName) {
    return move([&] { return source_->open(fileName); });
}
int CacheRecordRetriever::locateTime(unsigned long time) {
    return move([&] { return source_->locateTime(time); });
}
int CacheRecordRetriever::locateNextIFrame() {
    return move([&] { return source_->locateNextIFrame(); });
}
int CacheRecordRetriever::locatePreIFrame(unsigned long time) {
    return move([&] { return source_->locatePreIFrame(time); });
}
int CacheRecordRetriever::locatePreIFrame() {
    return move([&] { return source_->locatePreIFrame(); });
}

/// The source is the worker's, so it rests meanwhile.
int CacheRecordRetriever::move(const std::function<int()>& locate) {
    halt();
    const int result = locate();
    {
        const std::lock_guard guard(mutex_);
        if (result == 0) {
            filled_ = 0;
            isLent_ = false;
            state_ = 0;
        }
        if (state_ != 0) return result;
        halts_ = false;
    }
    return worker_.start() ? result : Result::NoThread;
}

void CacheRecordRetriever::halt() {
    {
        const std::lock_guard guard(mutex_);
        halts_ = true;
        changed_.notify_all();
    }
    worker_.stop();
}

int CacheRecordRetriever::close() {
    {
        const std::lock_guard guard(mutex_);
        state_ = Result::NotOpen;
        filled_ = 0;
        isLent_ = false;
        changed_.notify_all();
    }
    source_->close();  // ends the worker's read
    halt();
    return 0;
}

int CacheRecordRetriever::readAhead() {
    Piece* piece = nullptr;
    {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return halts_ || filled_ < pieces_.size(); });
        if (halts_) return 1;
        piece = &pieces_[(first_ + filled_) % pieces_.size()];
    }
    const int length = source_->read(piece->bytes.data(), static_cast<int>(piece->bytes.size()));
    std::unique_lock lock(mutex_);
    if (state_ != 0) return 1;  // closed meanwhile
    if (length == Result::NotReady) {
        changed_.wait_for(lock, beforeAnotherLook, [this] { return halts_; });
        return 0;
    }
    if (length > 0) {
        piece->length = length;
        ++filled_;
    } else {
        state_ = length == 0 ? Result::EndOfFile : length;
    }
    changed_.notify_all();
    return state_ == 0 ? 0 : 1;
}

int CacheRecordRetriever::read(char** data) {
    std::unique_lock lock(mutex_);
    if (isLent_) {
        isLent_ = false;
        first_ = (first_ + 1) % pieces_.size();
        --filled_;
        changed_.notify_all();
    }
    changed_.wait_for(lock, patience, [this] { return filled_ > 0 || state_ != 0; });
    if (filled_ == 0) return state_ == 0 ? Result::TookTooLong : state_ == Result::EndOfFile ? 0 : state_;
    isLent_ = true;
    *data = pieces_[first_].bytes.data();
    return pieces_[first_].length;
}

}  // namespace vexcore
