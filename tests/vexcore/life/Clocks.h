#pragma once

#include "tests/vexcore/life/Ledger.h"

namespace life {

/// What a clock on the wall shows at that moment, which it counts in UTC.
std::int64_t localTime(std::int64_t time);
/// Some moment between two others, so that no clock that shows it changes to summer time or back later.
std::int64_t anyMoment(std::int64_t first, std::int64_t last);

/// By which clock the recorder has to file a picture that comes now, and what the camera's shows.
void fileByClocks(const Camera& camera, Picture& picture);

/// The clocks of the computer and of its cameras, which somebody or a time server sets now and then.
class Clocks {
public:
    /// Whether they may be years off, or only some hours, with cameras that are always right.
    explicit Clocks(bool areWild) : areWild_(areWild), hasBattery_(!areWild || isChance(50)) {}

    /// Sets those whose time has come.
    void goOn();
    /// The computer has been off, perhaps for days.
    void startComputer();

private:
    void doubt();
    void setComputer();
    void setCamera(Camera& camera);
    std::int64_t anyError() const;

    const bool areWild_;
    const bool hasBattery_;          // otherwise its clock begins in the past at each start
    std::int64_t lastBelieved_ = 0;  // on the steady clock
    std::int64_t lastSure_ = 0;      // the same, but not while the clock shows the past
    std::int64_t next_ = 0;
    std::int64_t nextCamera_ = 0;
};

}  // namespace life
