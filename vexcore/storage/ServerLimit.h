#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <map>
#include <mutex>
#include <set>
#include <string>

namespace vexcore {

/// How much a server takes that tells nothing of its room: it shows that only by refusing what is written. Any thread
/// may call; times are on the steady clock.
class ServerLimit {
public:
    /// Of recordings; more than there can be as long as it has refused none.
    std::int64_t bytes() const { return bytes_; }
    /// Whether it has ever refused some. Then it has to show at once whether it takes what is written.
    bool isKnown() const { return isKnown_; }
    /// Whether it refuses all that comes. It is left alone for a minute then.
    bool isClosed() const;

    /// It has taken something.
    void accept();
    /// What a camera wrote and the server refused.
    struct Refusal {
        std::string camera;
        std::int64_t taken = 0, left = 0;  // bytes of the file before, and those that are there now
        bool saysFull = false;
    };
    /// Whether the server is full, so that recordings have to go: they take so many bytes there, and a file so many.
    bool isReachedBy(const Refusal& refusal, std::int64_t recorded, std::int64_t fileSize);

    /// Forgets the limit now and then, as somebody may have made room there: once a minute while some is needed,
    /// otherwise once a day, and then only where it costs no recording to reach it again.
    void tryAgain(bool isRoomNeeded);

private:
    bool goesOn(const std::string& camera, std::int64_t now);

    static constexpr std::int64_t Unlimited = std::numeric_limits<std::int64_t>::max();
    std::atomic<std::int64_t> bytes_{Unlimited};
    std::atomic<bool> isKnown_{false};
    std::atomic<std::int64_t> nextTry_{0};

    std::mutex mutex_;            // for moments
    std::int64_t since_ = 0;      // when it refused something for want of room last
    bool costsFiles_ = false;     // to reach it
    std::set<std::string> full_;  // cameras for which recordings had to go since it took something last
    struct Refusals {
        std::int64_t first = 0, last = 0;
    };
    std::map<std::string, Refusals> refusals_;  // of cameras of which it took nothing in between
};

}  // namespace vexcore
