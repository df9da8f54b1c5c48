#pragma once

#include <array>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/thread/GThread.h"
#include "vexcore/files/IRetriever.h"

namespace vexcore {

class IRecordRetriever;

/// Reads a recording ahead of whoever plays it, four pieces at most, on a thread of its own.
class CacheRecordRetriever : public IRetriever {
public:
    explicit CacheRecordRetriever(std::unique_ptr<IRecordRetriever> source);
    ~CacheRecordRetriever() override;

    int open(const RecordInfo& info, bool flag) override;
    int open(const char* fileName) override;
    /// What went wrong comes behind the pieces that were read before it.
    int read(char** data) override;
    // When they fail, reading goes on where it was.
    int locateTime(unsigned long time) override;
    int locateNextIFrame() override;
    int locatePreIFrame(unsigned long time) override;
    int locatePreIFrame() override;
    int close() override;

private:
    static constexpr std::size_t pieceSize = 3000 * 188;  // packets
    struct Piece {
        std::vector<char> bytes = std::vector<char>(pieceSize);
        int length = 0;
    };

    int move(const std::function<int()>& locate);
    void halt();
    int readAhead();

    const std::unique_ptr<IRecordRetriever> source_;
    std::array<Piece, 4> pieces_;

    std::mutex mutex_;  // of all that follows, for moments
    std::condition_variable changed_;
    std::size_t first_ = 0;   // of those that are filled
    std::size_t filled_ = 0;  // the one that is lent among them
    bool isLent_ = false;
    bool halts_ = false;
    int state_;  // 0 while something may still come

    quenor::GThread worker_;
};

}  // namespace vexcore
