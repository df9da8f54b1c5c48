#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>

#include "base/net/AddressRanges.h"
#include "base/net/ProbeSockets.h"

namespace quenor {

/// Asks every address of some ranges who lives there, as often as wanted.
class AddressSweep {
public:
    struct Plan {
        AddressRanges ranges;
        std::uint16_t devicePort = 30001;
        int count = 1;            ///< how often the ranges are gone through, -1 until interrupt()
        int intervalSeconds = 0;  ///< from the end of one time to the start of the next
    };

    /// Both are called on the thread that runs the sweep.
    AddressSweep(ProbeSockets::Question question, ProbeSockets::Answer answer);

    /// Before each run(). From here on interrupt() holds.
    void prepare(const Plan& plan);
    /// Returns when the last answers had their time, or soon after interrupt().
    void run();
    /// For any thread.
    void interrupt();

    /// How many addresses the present run, or the last one, has asked this time, and how many it has to. Any thread may
    /// ask.
    std::uint64_t getProbedCount() const { return probed_; }
    std::uint64_t getAddressCount() const { return addresses_; }
    /// Whether any question could leave this computer. Without an address of its own none can.
    bool hasAsked() const { return hasAsked_; }

private:
    /// How fast probes leave: a pause after so many.
    struct Pace {
        std::uint64_t probes;
        int pauseMs;
    };
    static constexpr Pace firstTime{50, 30};
    static constexpr Pace laterTimes{1, 15};

    bool askAll(Pace pace);

    const ProbeSockets::Question question_;
    const ProbeSockets::Answer answer_;
    Plan plan_;
    std::mutex mutex_;  // between interrupt() and prepare()
    std::optional<ProbeSockets> probes_;
    std::atomic<std::uint64_t> probed_{0};
    std::atomic<std::uint64_t> addresses_{0};
    std::atomic<bool> hasAsked_{false};
};

}  // namespace quenor
