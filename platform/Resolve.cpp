#include "platform/Resolve.h"

#include <netdb.h>

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <vector>

#include "platform/Poll.h"
#include "platform/PollWaker.h"
#include "platform/Thread.h"

namespace quenor {
namespace {

std::vector<NetAddress> askSystem(const std::string& name) {
    std::vector<NetAddress> addresses;
    addrinfo* entries = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, nullptr, &entries) != 0) return addresses;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owner(entries, freeaddrinfo);
    for (const addrinfo* entry = entries; entry != nullptr; entry = entry->ai_next) {
        if (const auto address = NetAddress::copy(entry->ai_addr)) addresses.push_back(*address);
    }
    return addresses;
}

/// One question to the system. It can take many seconds and nobody can end it, so it has a thread of its own, which
/// those who have waited long enough leave behind.
struct LookUp {
    std::vector<NetAddress> addresses;  // for others once it has finished
    std::atomic<bool> finished{false};
    PollWaker done;
    Thread thread;  // the last member: its end is waited for before the others go
};

/// The questions that are under way, each name once: who asks for a silent server's name again and again must not
/// collect threads.
class LookUps {
public:
    // Never destroyed, or the end of the program would wait for name servers.
    static LookUps& instance() {
        static LookUps& all = *new LookUps;
        return all;
    }

    /// Null when the system has no thread or no handle to give.
    std::shared_ptr<LookUp> ask(const std::string& name) try {
        dropFinished();  // an old answer is none
        const std::lock_guard guard(mutex_);
        if (const auto found = running_.find(name); found != running_.end()) return found->second;
        const auto fresh = std::make_shared<LookUp>();
        const auto work = [name, &lookUp = *fresh] {
            lookUp.addresses = askSystem(name);
            lookUp.finished = true;
            lookUp.done.wake();
        };
        if (!fresh->thread.start("resolveHost", work)) return nullptr;
        return running_[name] = fresh;
    } catch (const std::system_error&) {
        return nullptr;
    }

    void dropFinished() {
        std::vector<std::shared_ptr<LookUp>> finished;  // their threads are waited for without the lock
        const std::lock_guard guard(mutex_);
        std::erase_if(running_, [&](const auto& entry) {
            if (entry.second->finished) finished.push_back(entry.second);
            return !finished.empty() && finished.back() == entry.second;
        });
    }

private:
    std::mutex mutex_;
    std::map<std::string, std::shared_ptr<LookUp>> running_;
};

}  // namespace

std::optional<NetAddress> resolveHost(const std::string& name, std::optional<IPVersion> preferred, int timeoutMs,
                                      const PollWaker* stop) {
    const auto lookUp = name.empty() ? nullptr : LookUps::instance().ask(name);
    if (!lookUp) return std::nullopt;
    PollItem items[]{{lookUp->done.handle()}, {stop ? stop->handle() : -1}};
    pollItems(items, timeoutMs);
    if (items[1].ready || !lookUp->finished) return std::nullopt;
    LookUps::instance().dropFinished();
    if (lookUp->addresses.empty()) return std::nullopt;
    for (const NetAddress& address : lookUp->addresses) {
        if (address.version() == preferred) return address;
    }
    return lookUp->addresses.front();
}

}  // namespace quenor
