#include "vexcore/disks/FtpConnections.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/disks/RefusedLogins.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::int64_t LongestIdle = 30 * Second, SurelyAlive = 2 * Second;
constexpr std::int64_t LimitHolds = 300 * Second;  // another program may have had some of them
constexpr std::chrono::seconds Patience(5);

constexpr char Refused[] = "the server refuses the login";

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

FtpConnections::Connection FtpConnections::take(bool mayWait, std::string& reason) {
    const Moment end = std::chrono::steady_clock::now() + Patience;
    Connection connection = takeIdle();
    while (connection == nullptr) {
        connection = open(reason);
        if (connection != nullptr || !reason.empty() || !mayWait || !await(connection, end)) break;
    }
    return connection;
}

FtpConnections::Connection FtpConnections::takeIdle() {
    std::vector<Idle> old;  // ends behind the lock, as each says goodbye
    const std::int64_t now = quenor::Clock::steady();
    for (;;) {
        Idle last{nullptr, 0};
        {
            const std::lock_guard guard(mutex_);
            const auto young = std::find_if(idle_.begin(), idle_.end(),
                                            [&](const Idle& idle) { return now - idle.since < LongestIdle; });
            count_ -= static_cast<int>(young - idle_.begin());
            old.insert(old.end(), std::make_move_iterator(idle_.begin()), std::make_move_iterator(young));
            idle_.erase(idle_.begin(), young);
            if (idle_.empty()) return nullptr;
            last = std::move(idle_.back());
            idle_.pop_back();
        }
        if (now - last.since < SurelyAlive || last.connection->command("NOOP") != 0) return std::move(last.connection);
        giveBack(std::move(last.connection));
    }
}

bool FtpConnections::isFull() const {
    return most_ > 0 && count_ >= most_ && quenor::Clock::steady() < mostHoldsUntil_;
}

/// Null without a reason when the server allows no more.
FtpConnections::Connection FtpConnections::open(std::string& reason) {
    const auto isFullNow = [this] {
        const std::lock_guard guard(mutex_);
        return isFull();
    };
    if (isFullNow()) return nullptr;
    const RemoteName name = nameOf(account_);
    auto connection = std::make_unique<FtpConnection>();
    const bool isWelcome = !isRefused(name) && connection->connect(account_);
    const std::lock_guard turn(loginMutex_);
    if (isFullNow()) return nullptr;  // somebody else has found out meanwhile
    if (isRefused(name)) {
        reason = Refused;
        return nullptr;
    }
    const bool isOpen = isWelcome && connection->logIn(account_);
    const int answer = connection->answer();
    const std::lock_guard guard(mutex_);
    if (isOpen) {
        ++count_;
        return connection;
    }
    if (answer == 0) {
        reason = "the server doesn't answer";
    } else if (count_ > 0) {  // it knows the account, so this is one too many
        most_ = count_;
        mostHoldsUntil_ = quenor::Clock::steady() + LimitHolds;
    } else if (!isWelcome || answer == FtpConnection::Goodbye) {
        reason = "the server takes nobody now";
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
    const bool isOver = changed_.wait_until(guard, end, [&] { return connection != nullptr || !isFull(); });
    std::erase(waiting_, &connection);
    return isOver;
}

void FtpConnections::giveBack(Connection connection) {
    std::vector<Idle> others;  // most likely as dead; like this one they end behind the lock
    {
        const std::lock_guard guard(mutex_);
        if (!connection->isIdle()) {
            if (!connection->isOpen()) others.swap(idle_);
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

bool FtpConnections::areAwaited() const {
    const std::lock_guard guard(mutex_);
    return !waiting_.empty();
}

}  // namespace vexcore
