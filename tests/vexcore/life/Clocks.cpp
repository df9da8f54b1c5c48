#include "tests/vexcore/life/Clocks.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>

namespace life {
namespace {

constexpr std::int64_t Day = 24 * Hour, Year = 365 * Day;
constexpr std::int64_t Y2000 = 946'684'800 * Second, Y2020 = 1'577'836'800 * Second;

/// What the zone adds to UTC.
std::int64_t zoneAt(std::int64_t time) {
    const std::time_t seconds = time / Second;
    std::tm fields;
    localtime_r(&seconds, &fields);
    return fields.tm_gmtoff * Second;
}

}  // namespace

std::int64_t localTime(std::int64_t time) { return time + zoneAt(time); }

std::int64_t anyMoment(std::int64_t first, std::int64_t last) {
    const std::int64_t moment = first + static_cast<std::int64_t>(random((last - first) / Second)) * Second;
    const std::int64_t left = ledger->lastMoment - machine->steady + Hour;
    return zoneAt(moment) == zoneAt(moment + left) ? moment : anyMoment(first, last);
}

/// The camera's own clock counts, unless it is more than a day off. Then it is the recorder's, but where that lies
/// before what has been recorded, it may believe a camera that is ahead of it.
void fileByClocks(const Camera& camera, Picture& picture) {
    constexpr std::int64_t Unsure = 10 * Second;
    const std::int64_t shown = localTime(picture.sent + machine->rightAhead + camera.clockAhead);
    const std::int64_t own = localTime(machine->steady + machine->wallAhead);
    const std::int64_t off = std::abs(shown - own);
    const bool mayBeBehind = own < ledger->newest - Day + Unsure;
    picture.shown = picture.time = shown;
    if (off > Day - Unsure) {
        picture.isRough = true;
        picture.time = own;
        if (off < Day + Unsure || (mayBeBehind && shown > own)) picture.otherTime = shown;
    }
    ledger->newest = std::max({ledger->newest, picture.time, picture.otherTime});
}

/// A recorder whose clock has jumped ahead by more than a day deletes nothing for its age for another day. But after a
/// start, the computer may have been off for weeks.
void Clocks::doubt() {
    const std::int64_t now = localTime(machine->steady + machine->wallAhead);
    const bool isStarting = std::max(ledger->started[1], ledger->started[2]) + 10 * Minute >= lastSure_;
    const std::int64_t mostAhead = isStarting ? 25 * Day : Day;
    if (ledger->latest != 0 && now > ledger->latest + mostAhead && machine->steady < lastBelieved_ + Day) return;
    lastBelieved_ = machine->steady;
    if (now >= ledger->latest - Day) lastSure_ = machine->steady;
    ledger->latest = std::max(ledger->latest, now);
}

void Clocks::goOn() {
    if (machine->steady >= next_) setComputer();
    doubt();
    if (!areWild_ || machine->steady < nextCamera_) return;
    const bool isFirst = nextCamera_ == 0;
    nextCamera_ = machine->steady + randomBetween(1, 7200) * Second;
    for (Camera& camera : *ledger) {
        if (isChance(isFirst ? 50 : 30)) setCamera(camera);
    }
}

/// It is right for a while, then wrong.
void Clocks::setComputer() {
    const bool isRight = machine->wallAhead == machine->rightAhead;
    machine->wallAhead = machine->rightAhead;
    if (next_ != 0 && isRight) machine->wallAhead += anyError();
    next_ = machine->steady + randomBetween(1, 10 * 3600) * Second;
    note("the clock shows " + textOf(machine->steady + machine->wallAhead));
}

void Clocks::startComputer() {
    if (!areWild_) return;
    if (isChance(20)) {
        const std::int64_t now = machine->steady + machine->rightAhead;
        const std::int64_t days = anyMoment(now + Hour, now + 9 * Day) - now;
        machine->rightAhead += days;
        machine->wallAhead += days;
        note("it is " + textOf(now + days));
    }
    if (hasBattery_) return;
    const std::int64_t begins[] = {0, Y2000, Y2020};
    machine->wallAhead = begins[random(3)] - machine->steady;
    note("the clock begins at " + textOf(machine->steady + machine->wallAhead));
    next_ = machine->steady + randomBetween(1, isChance(70) ? 60 : 7200) * Second;  // until a time server is asked
}

void Clocks::setCamera(Camera& camera) {
    camera.clockAhead = camera.clockAhead == 0 ? anyError() : 0;
    note(std::string(camera.device) + " shows " + textOf(machine->steady + machine->rightAhead + camera.clockAhead));
}

std::int64_t Clocks::anyError() const {
    const std::int64_t now = machine->steady + machine->rightAhead;
    if (areWild_ && isChance(30)) return anyMoment(Y2000, Y2000 + Day) - now;  // as after a power cut
    if (areWild_ && isChance(50)) return anyMoment(now - 5 * Day, now + Year) - now;
    const std::int64_t most = isChance(50) ? 600 : 20 * 3600;
    return randomBetween(-most, most) * Second;
}

}  // namespace life
