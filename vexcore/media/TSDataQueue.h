#pragma once

#include <deque>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/ThreadWaker.h"
#include "vexcore/media/Bytes.h"

namespace vexcore {

/// Pieces of a stream on their way from whoever receives them to the one thread that reads them. The memory of a piece
/// serves later ones again.
class TSDataQueue {
public:
    static constexpr std::size_t Slots = 100;

    /// Copies the piece. False when the queue is full.
    bool push(Bytes piece);
    /// Waits for the oldest piece, which stays in the queue and valid until pop. None once close was called.
    std::optional<Bytes> front();
    void pop();

    /// Wakes whoever waits, and lets nobody wait any more until open is called.
    void close();
    void open();
    void clear();
    /// Forgets all but the oldest piece, which is being read.
    void clearBehindFront();

private:
    using Slot = std::vector<std::uint8_t>;

    std::mutex mutex_;
    quenor::ThreadWaker arrived_;
    std::deque<Slot> queued_;
    std::vector<Slot> unused_;
    bool closed_ = false;
};

}  // namespace vexcore
