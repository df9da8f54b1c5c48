#include "vexcore/disks/FtpConnections.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

#include "platform/Clock.h"
#include "platform/Thread.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/RefusedLogins.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t LongestIdle = 30 * Second, SurelyAlive = 2 * Second;
constexpr std::int64_t LongestKept = 240 * Second;  // many servers end what says nothing for 300
constexpr std::chrono::seconds SlowGreeting(1);
constexpr int MostAhead = 64;
// Another program may have had some of them, or a server that hung still counted those that were long gone. To ask
// again costs nothing, unless a refused login counts as a wrong password there or a greeting takes seconds.
constexpr std::int64_t LimitHolds = 300 * Second, LimitHoldsAtLeast = 30 * Second;
constexpr std::chrono::seconds Patience(5);
constexpr std::int64_t LongSilence = 5 * Second, SilenceHolds = 10 * Second;

constexpr char Refused[] = "the server refuses the login", Silent[] = "the server doesn't answer";

RemoteName nameOf(const FtpAccount& account) { return {account.user, account.password, account.server, "", true}; }

}  // namespace

std::shared_ptr<FtpConnections> FtpConnections::of(const FtpAccount& account) {
    static std::mutex mutex;
    // Never destroyed: disks are written to until the very end.
    static auto& known = *new std::map<std::string, std::weak_ptr<FtpConnections>>;
    const std::lock_guard guard(mutex);
    std::weak_ptr<FtpConnections>& place = known[nameOf(account).toString()];
    std::shared_ptr<FtpConnections> connections = place.lock();
    if (connections == nullptr) place = connections = std::make_shared<FtpConnections>(account);
    return connections;
}

FtpConnections::Connection FtpConnections::take(std::string& reason) {
    const Moment end = std::chrono::steady_clock::now() + Patience;
    Connection connection = takeIdle();
    while (connection == nullptr) {
        if (isSilent()) {
            reason = Silent;
            break;
        }
        connection = open(reason);
        if (connection != nullptr || !reason.empty() || !await(connection, end)) break;
    }
    return connection;
}

FtpConnections::Connection FtpConnections::takeToCheck(int others, std::string& reason) {
    const auto areWanted = [&] {
        const std::lock_guard guard(mutex_);
        return count_ <= others + 1;
    };
    Connection first = takeIdle(areWanted());  // otherwise the oldest end in a while, for other programs
    if (first != nullptr) return first;
    bool isThere = false;
    const std::int64_t begin = quenor::Clock::steady();
    const auto follow = [&] {
        {
            // One that only takes long to check a password does that for one after the other: all would wait for it.
            std::unique_lock guard(mutex_);
            if (changed_.wait_for(guard, SlowGreeting, [&] { return isThere || greetedSoon_ >= begin; })) return;
        }
        addIdle();
    };
    std::vector<quenor::Thread> threads(std::min(others, MostAhead));
    for (quenor::Thread& thread : threads) thread.start("FtpGreeting", follow);
    first = open(reason);
    {
        const std::lock_guard guard(mutex_);
        isThere = true;
    }
    changed_.notify_all();
    return first;
}

bool FtpConnections::addIdle() {
    std::string unasked;
    Connection next = open(unasked);
    const bool isThere = next != nullptr;
    if (isThere) giveBack(std::move(next));
    return isThere;
}

void FtpConnections::prepare(int count) {
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    const auto come = [this, now] {
        const bool isThere = addIdle();
        const std::lock_guard end(mutex_);
        --coming_;
        if (!isThere) nextAhead_ = now + LimitHolds;
    };
    while (isSlow_ && !isFull(count_ + opening_) && now >= nextAhead_ &&
           count_ + coming_ < std::min(count, MostAhead) && greetings_.start("FtpGreeting", come))
        ++coming_;
}

/// Those that are kept stay alive as each is used in its turn.
FtpConnections::Connection FtpConnections::takeIdle(bool isOldest) {
    std::vector<Idle> old;  // ends behind the lock, as each says goodbye
    const std::int64_t now = quenor::Clock::steady();
    for (;;) {
        Idle last{nullptr, 0};
        {
            const std::lock_guard guard(mutex_);
            const std::int64_t longest = isSlow_ ? LongestKept : LongestIdle;
            const auto young =
                std::find_if(idle_.begin(), idle_.end(), [&](const Idle& idle) { return now - idle.since < longest; });
            count_ -= static_cast<int>(young - idle_.begin());
            old.insert(old.end(), std::make_move_iterator(idle_.begin()), std::make_move_iterator(young));
            idle_.erase(idle_.begin(), young);
            if (idle_.empty()) return nullptr;
            const auto next = isOldest && isSlow_ ? idle_.begin() : std::prev(idle_.end());
            last = std::move(*next);
            idle_.erase(next);
        }
        const std::int64_t begin = quenor::Clock::steady();
        if (now - last.since < SurelyAlive || last.connection->command("NOOP") != 0) return std::move(last.connection);
        giveBack(std::move(last.connection), quenor::Clock::steady() - begin > Second);
    }
}

bool FtpConnections::isFull(int count) const {
    return most_ > 0 && count >= most_ && quenor::Clock::steady() < mostHoldsUntil_;
}

/// Whether somebody has just waited in vain. A search asks for one list after the other, and each would wait as long.
bool FtpConnections::isSilent() const {
    const std::lock_guard guard(mutex_);
    return quenor::Clock::steady() < silentUntil_;
}

/// Null without a reason when the server allows no more.
FtpConnections::Connection FtpConnections::open(std::string& reason) {
    {
        const std::lock_guard guard(mutex_);
        if (isFull(count_ + opening_)) return nullptr;
        ++opening_;
    }
    struct End {  // also when memory runs out
        ~End() {
            const std::lock_guard guard(all.mutex_);
            --all.opening_;
            all.changed_.notify_all();
        }
        FtpConnections& all;
    } const end{*this};
    return connect(reason);
}

FtpConnections::Connection FtpConnections::connect(std::string& reason) {
    const RemoteName name = nameOf(account_);
    auto connection = std::make_unique<FtpConnection>();
    const Moment begin = std::chrono::steady_clock::now();
    const std::int64_t asked = quenor::Clock::steady();
    const bool isWelcome = !isRefused(name) && connection->connect(account_);
    const bool isSlow = std::chrono::steady_clock::now() - begin > SlowGreeting;
    if (isWelcome && !isSlow) {
        const std::lock_guard guard(mutex_);
        greetedSoon_ = quenor::Clock::steady();
    }
    changed_.notify_all();
    const Moment greeted = std::chrono::steady_clock::now();
    const std::lock_guard turn(loginMutex_);
    {
        const std::lock_guard guard(mutex_);
        if (isFull(count_)) return nullptr;  // somebody else has found out meanwhile
        // Where each login takes seconds, one that is free by now comes sooner.
        if (!idle_.empty() && std::chrono::steady_clock::now() - greeted > SlowGreeting) return nullptr;
    }
    if (isRefused(name)) {
        reason = Refused;
        return nullptr;
    }
    const bool isOpen = isWelcome && connection->logIn(account_);
    const int answer = connection->answer();
    const std::lock_guard guard(mutex_);
    if (isOpen) {
        isSlow_ = isSlow || (isSlow_ && count_ > 0);
        ++count_;
        silentUntil_ = 0;
        return connection;
    }
    // Others may have come at the same moment, and log in only now.
    const int others = count_ + (isWelcome ? 0 : opening_ - 1);
    if (answer == 0) {
        reason = Silent;
        const std::int64_t now = quenor::Clock::steady();
        if (now - asked > LongSilence) silentUntil_ = now + SilenceHolds;
    } else if (others > 0) {  // it takes some, so this is one too many
        most_ = others;
        mostHoldsUntil_ = quenor::Clock::steady() + (isWelcome || isSlow_ ? LimitHolds : LimitHoldsAtLeast);
    } else if (!isWelcome || answer == FtpConnection::Goodbye) {
        reason = "the server takes nobody now";
        most_ = 0;  // those who came at the same moment have been refused, too
    } else {
        setRefused(name);
        reason = Refused;
    }
    return nullptr;
}

/// False when none has come in time. Otherwise it is there, or another one may be opened.
bool FtpConnections::await(Connection& connection, Moment end) {
    std::unique_lock guard(mutex_);
    if (!idle_.empty()) {  // since a moment ago
        connection = std::move(idle_.back().connection);
        idle_.pop_back();
        return true;
    }
    waiting_.push_back(&connection);
    const bool isOver =
        changed_.wait_until(guard, end, [&] { return connection != nullptr || !isFull(count_ + opening_); });
    std::erase(waiting_, &connection);
    return isOver;
}

void FtpConnections::giveBack(Connection connection, bool isSilent) {
    std::vector<Idle> others;  // most likely as dead; like this one they end behind the lock
    {
        const std::lock_guard guard(mutex_);
        if (!connection->isIdle()) {
            if (!connection->isOpen() && (isSilent || !isSlow_)) others.swap(idle_);
            count_ -= 1 + static_cast<int>(others.size());
        } else if (waiting_.empty()) {
            idle_.push_back({std::move(connection), quenor::Clock::steady()});
        } else {
            *waiting_.front() = std::move(connection);
            waiting_.pop_front();
        }
    }
    changed_.notify_all();
}

bool FtpConnections::areSlow() const {
    const std::lock_guard guard(mutex_);
    return isSlow_;
}

bool FtpConnections::areSlowAndBusy() const {
    const std::lock_guard guard(mutex_);
    return isSlow_ && count_ > 0 && idle_.empty();
}

bool FtpConnections::areAwaited() const {
    const std::lock_guard guard(mutex_);
    return !waiting_.empty();
}

}  // namespace vexcore
