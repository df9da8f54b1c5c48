#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace vexcore {

class LoginCommands;
class SecuritySession;

/// Says goodbye to devices, side by side, so that a silent one delays no other. Whoever leaves waits for a second at
/// most; what takes longer goes on behind his back.
class Goodbyes {
public:
    static constexpr std::int64_t limit = 900'000;  ///< microseconds

    explicit Goodbyes(LoginCommands& commands) : commands_(commands) {}

    struct Goodbye {
        std::shared_ptr<SecuritySession> session;
        std::function<void()> say;
        bool isAwaited = false;  ///< these two are for whoever says it
        bool hasThread = false;
    };
    using List = std::shared_ptr<std::vector<Goodbye>>;  ///< some may outlive whoever says it
    /// Waits for none where the login is in doubt. A login whose device hasn't answered in time is in doubt then.
    void say(const List& goodbyes, bool waits);
    /// Waits for all that are under way, as long as who began the last ones may.
    void await();

private:
    void sayOne(Goodbye& goodbye);

    LoginCommands& commands_;
    std::mutex mutex_;  // for moments
    std::condition_variable changed_;
    std::size_t underWay_ = 0;
    std::chrono::steady_clock::time_point end_;
};

}  // namespace vexcore
