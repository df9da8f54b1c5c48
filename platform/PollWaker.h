#pragma once

namespace quenor {

/// Ends a poll from another thread: once woken, its handle stays readable until reset().
class PollWaker {
public:
    PollWaker();
    ~PollWaker();
    PollWaker(const PollWaker&) = delete;
    PollWaker& operator=(const PollWaker&) = delete;

    void wake();
    void reset();
    int handle() const { return handle_; }

private:
    const int handle_;
};

}  // namespace quenor
