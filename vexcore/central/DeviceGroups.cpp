#include "vexcore/central/DeviceGroups.h"

#include "platform/TimeUnits.h"

#include <algorithm>
#include <system_error>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "platform/Adapter.h"
#include "platform/Clock.h"
#include "vexcore/Results.h"
#include "vexcore/protocol/CommandDatagram.h"
#include "vexcore/protocol/CommandHead.h"

namespace vexcore {
namespace {

using quenor::GroupSockets;
using quenor::IPVersion;

constexpr int secondsBetweenSearches = 10;

/// Some devices talk to the port at which they hear the questions.
GroupSockets::Ports ports() {
    const std::uint16_t questions = quenor::deviceGroup(IPVersion::v4).port;
    return {.questions = 0, .answers = {questions, std::uint16_t(questions + 1)}};
}

}  // namespace

std::shared_ptr<DeviceGroups> DeviceGroups::share(int& result) try {
    static std::mutex mutex;
    static auto& present = *new std::weak_ptr<DeviceGroups>;  // never destroyed: applications search until the very end
    const std::lock_guard guard(mutex);
    result = 0;
    if (auto groups = present.lock()) return groups;
    auto groups = std::make_shared<DeviceGroups>();
    result = groups->open();
    if (result != 0) return nullptr;
    present = groups;
    return groups;
} catch (const std::system_error&) {
    result = Result::CannotMakeSocket;
    return nullptr;
}

DeviceGroups::DeviceGroups()
    : sockets_({quenor::deviceGroup(IPVersion::v4), quenor::deviceGroup(IPVersion::v6)}, ports()) {}

int DeviceGroups::open() {
    const int result = sockets_.useAdapters(quenor::listAdapters());
    if (result != 0 && result != Result::NoAddress) return result;
    const auto halt = [this] {
        const std::lock_guard guard(mutex_);
        isEnding_ = true;
        sockets_.wake();
    };
    return reader_.start("DeviceGroups", {.run = [this] { run(); }, .halt = halt});
}

void DeviceGroups::join(std::shared_ptr<GroupMember> member) {
    const bool isSearching = member->isSearching();
    {
        const std::lock_guard guard(mutex_);
        members_.push_back(std::move(member));
    }
    if (isSearching) post([this](GroupSockets&) { search(); });
}

void DeviceGroups::leave(const GroupMember& member) {
    const std::lock_guard guard(mutex_);
    std::erase_if(members_, [&](const auto& one) { return one.get() == &member; });
}

void DeviceGroups::post(std::function<void(GroupSockets&)> task) {
    const std::lock_guard guard(mutex_);
    tasks_.push_back(std::move(task));
    sockets_.wake();
}

void DeviceGroups::run() {
    std::int64_t nextSecond = quenor::Clock::steady() + quenor::Second;
    int seconds = 0;
    for (;;) {
        doTasks();
        {
            const std::lock_guard guard(mutex_);
            if (isEnding_) return;
        }
        const std::int64_t left = nextSecond - quenor::Clock::steady();
        sockets_.receive(
            int(std::clamp<std::int64_t>(left, 0, quenor::Second) / 1000) + 1,
            [this](const auto& datagram) { quenor::withinMemory("an announcement", [&] { hear(datagram); }); });
        const std::int64_t now = quenor::Clock::steady();
        if (now < nextSecond) continue;
        nextSecond = now + quenor::Second;
        if (++seconds % secondsBetweenSearches == 0) search();
        for (const auto& member : getMembers()) member->onSecond(sockets_);
    }
}

void DeviceGroups::doTasks() {
    std::vector<std::function<void(GroupSockets&)>> tasks;
    {
        const std::lock_guard guard(mutex_);
        tasks.swap(tasks_);
    }
    for (const auto& task : tasks) task(sockets_);
}

/// Adapters may have come, gone or changed their address since the last time. There is always one: none is told when
/// the system has no descriptor to give, and sockets that were closed then wouldn't come back.
void DeviceGroups::search() {
    if (const auto adapters = quenor::listAdapters(); !adapters.empty()) sockets_.useAdapters(adapters);
    const auto members = getMembers();
    const bool isWanted = std::ranges::any_of(members, [](const auto& member) { return member->isSearching(); });
    if (isWanted) sockets_.send(CommandDatagram::write(buildCommand(WhoIsThere, {})));
}

void DeviceGroups::hear(const GroupSockets::Datagram& datagram) {
    auto read = CommandDatagram::read(datagram.bytes);
    if (!read) return;
    const std::uint32_t answered = read->head ? read->head->ack : 0;
    const HeardCommand heard{std::move(read->command), datagram.from, datagram.isToQuestion, answered};
    for (const auto& member : getMembers()) member->hear(heard);
}

std::vector<std::shared_ptr<GroupMember>> DeviceGroups::getMembers() {
    const std::lock_guard guard(mutex_);
    return members_;
}

int startInGroups(Worker& worker, const std::string& name, const std::shared_ptr<GroupService>& service) {
    if (worker.isRunning()) return Result::RunsAlready;
    int result = 0;
    const auto groups = DeviceGroups::share(result);
    if (!groups) return result;
    const auto prepare = [&] {
        service->prepare();
        groups->join(service);
    };
    const auto deliver = [service, groups] {
        service->deliver();
        groups->leave(*service);
    };
    result = worker.start(name, {prepare, deliver, [service] { service->halt(); }});
    if (result == Result::NoThread) groups->leave(*service);
    return result;
}

}  // namespace vexcore
