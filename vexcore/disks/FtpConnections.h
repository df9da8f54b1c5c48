#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/thread/Errands.h"
#include "vexcore/disks/FtpConnection.h"

namespace vexcore {

/// The connections to one account of an FTP server, for all disks that lie there. Whoever works has one alone; those
/// that nobody uses wait a while for the next. A server that allows no more of them is as good as before: whoever comes
/// then waits until somebody gives one back. One that takes seconds to greet its clients, as it looks up their names
/// where no name server answers, is asked for several at once, and they are kept.
class FtpConnections {
public:
    explicit FtpConnections(FtpAccount account) : account_(std::move(account)) {}
    /// The same for everybody who asks for that account.
    static std::shared_ptr<FtpConnections> of(const FtpAccount& account);

    using Connection = std::unique_ptr<FtpConnection>;
    /// Null with a reason when the server can't be reached or refuses the account; null without one when none is free
    /// for a while.
    Connection take(std::string& reason);
    /// For whoever looks after the server every two seconds; he waits for nobody. So many others will come soon.
    Connection takeToCheck(int others, std::string& reason);
    /// Where it takes long to get one, so many will be there before they are needed.
    void prepare(int count);
    /// Each has to come back. One that has failed, or is in the middle of a transfer, ends here.
    void giveBack(Connection connection) { giveBack(std::move(connection), false); }
    /// Whether somebody waits for one. Who doesn't need his all the time gives it back then.
    bool areAwaited() const;
    /// Whether it takes long to get another one.
    bool areSlow() const;
    /// The same while all are at work.
    bool areSlowAndBusy() const;

private:
    using Moment = std::chrono::steady_clock::time_point;
    Connection takeIdle(bool isOldest = false);
    Connection open(std::string& reason);
    Connection connect(std::string& reason);
    bool addIdle();
    void giveBack(Connection connection, bool isSilent);
    bool isFull(int count) const;
    bool isSilent() const;
    bool await(Connection& connection, Moment end);

    const FtpAccount account_;
    std::mutex loginMutex_;  // one logs in at a time, so that a wrong password counts once

    mutable std::mutex mutex_;  // for moments
    std::condition_variable changed_;
    struct Idle {
        Connection connection;
        std::int64_t since;
    };
    std::vector<Idle> idle_;           // the one that was used last stands last
    std::deque<Connection*> waiting_;  // whoever came first gets the next
    bool isSlow_ = false;              // to greet
    std::int64_t greetedSoon_ = 0;     // when it did so last, on the steady clock
    int count_ = 0;                    // of all, in use or not
    int opening_ = 0;                  // of those that aren't logged in yet
    int most_ = 0;                     // that the server allowed when it refused another one; 0: it never did
    std::int64_t mostHoldsUntil_ = 0;  // on the steady clock
    std::int64_t silentUntil_ = 0;     // on the steady clock: only who looks after the server asks it before
    int coming_ = 0;                   // that nobody waits for
    std::int64_t nextAhead_ = 0;       // on the steady clock: when others may be asked for so
    quenor::Errands greetings_;        // last, as they use all of the above
};

}  // namespace vexcore
