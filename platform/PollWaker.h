#pragma once

#include <atomic>

namespace quenor {

/// Ends a poll from another thread: once woken, its handle stays readable until reset().
class PollWaker {
public:
    PollWaker();
    /// Deaf until open(), for objects whose making must not fail.
    struct Closed {};
    explicit PollWaker(Closed) {}
    ~PollWaker();
    PollWaker(const PollWaker&) = delete;
    PollWaker& operator=(const PollWaker&) = delete;

    /// False when the system has no descriptor to give.
    bool open();
    void wake();
    void reset();
    int handle() const { return handle_; }

private:
    std::atomic<int> handle_{-1};
};

}  // namespace quenor
