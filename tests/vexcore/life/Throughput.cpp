#include "tests/vexcore/life/Throughput.h"

#include <algorithm>
#include <functional>

#include "tests/vexcore/life/Ledger.h"

namespace life {
namespace {

constexpr std::int64_t LongestInMemory = 30 * Second;

}  // namespace

Throughput::File& Throughput::find(const std::string& path) {
    const std::size_t name = std::hash<std::string>{}(path);
    const auto known =
        std::find_if(std::begin(files_), std::end(files_), [&](File& file) { return file.name == name; });
    if (known != std::end(files_)) return *known;
    File& file = files_[next_++ % std::size(files_)];
    hand(file);
    return file = {name};
}

void Throughput::hand(File& file) {
    busyUntil_ = std::max(busyUntil_, machine->steady) + file.unwritten * Second / speed;
    file.unwritten = 0;
}

/// In the time that nobody else has taken since the last look.
void Throughput::handOld() {
    const std::int64_t now = machine->steady, idle = now - std::max(busyUntil_, lastLook_);
    std::int64_t room = std::max<std::int64_t>(idle, 0) * speed / Second;
    lastLook_ = now;
    for (File& file : files_) {
        if (now < file.since + LongestInMemory) continue;
        const std::int64_t taken = std::min(file.unwritten, room);
        file.unwritten -= taken;
        room -= taken;
    }
}

void Throughput::write(const std::string& path, std::int64_t bytes) {
    if (speed == 0) return;
    handOld();
    File& file = find(path);
    if (file.unwritten == 0) file.since = machine->steady;
    file.unwritten += bytes;
    file.written += bytes;
}

void Throughput::beginSync(const std::string& path) {
    if (speed != 0) hand(find(path));
}

void Throughput::sync(const std::string& path) {
    if (speed == 0) return;
    handOld();
    hand(find(path));
    const std::int64_t wait = busyUntil_ - machine->steady;
    if (wait > 2 * Second) note(path + " waits " + std::to_string(wait / Second) + " s for its disk");
    if (wait > 0) sleep(wait);
}

/// Writing goes first: nobody watches as fast as whoever looks for lost pictures here.
void Throughput::read(const std::string& path, std::int64_t offset, std::int64_t bytes) {
    if (speed == 0) return;
    File& file = find(path);
    std::int64_t missing = std::min(std::clamp<std::int64_t>(file.written - offset, 0, bytes), file.unread);
    file.unread -= missing;
    for (; missing > 0; missing -= speed / 10) {
        handOld();
        sleep(std::max<std::int64_t>(busyUntil_ - machine->steady, 0) + Second / 10);
    }
}

void Throughput::forgetMemory() {
    for (File& file : files_) file = {file.name, file.written, 0, 0, file.written};
}

}  // namespace life
