#pragma once

#include <cstdint>
#include <mutex>

#include "platform/TimeUnits.h"

namespace vexcore {

/// Notices when a disk doesn't answer those who wait for it. Any thread may call, and none waits here for the disk.
class AnswerWatch {
public:
    static constexpr std::int64_t LongestWait = 10 * quenor::Second;  // that a disk may take, however busy it is

    /// Whoever waits for the disk says so, as long as this object lives.
    class Waiting {
    public:
        explicit Waiting(AnswerWatch& watch);
        ~Waiting();
        Waiting(const Waiting&) = delete;
        Waiting& operator=(const Waiting&) = delete;

    private:
        friend class AnswerWatch;
        AnswerWatch& watch_;
        const std::int64_t begin_;  // on the steady clock
        Waiting* next_ = nullptr;   // who came before; a list of its own would need memory
    };

    /// Whether the disk hasn't answered anybody for longer than that.
    bool isHanging() const;
    /// Whether it hasn't answered somebody for longer than that. Others it may, as Linux takes what they write without
    /// asking the disk.
    bool holdsSomebodyUp() const;

private:
    mutable std::mutex mutex_;  // for moments
    Waiting* newest_ = nullptr;
    std::int64_t lastSign_ = 0;  // of the disk since somebody waits, on the steady clock
};

}  // namespace vexcore
