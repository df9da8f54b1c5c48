#pragma once

#include <cstdint>
#include <string>

#include "tests/vexcore/life/Machine.h"
#include "vexcore/RecordInfo.h"
#include "vexcore/archive/RecordNames.h"

/// What cameras sent, and what has become of it as far as anybody may expect something.
namespace life {

struct Picture {
    std::int64_t shown;      // by the camera's clock
    std::int64_t time;       // by which it is filed
    std::int64_t otherTime;  // or by this one; 0 for none
    std::int64_t sent;       // on the steady clock
    bool isRough;            // the time, until a recording tells it
    bool isKey;
    bool isDue;  // it has to be recorded, and stay until its time has come
    bool isLocked;
    bool mayBeLocked;  // as all locked ones, and those that came while somebody locked others
    bool isLost;       // on its way, or what it builds on was
};

/// One that sends two pictures a second or some more: fewer, and recordings can't tell how long they last.
struct Camera {
    static constexpr char Address[] = "10.0.0.5";
    static constexpr int MostPictures = 1'000'000, SecondsAfter = 10;  // an alarm

    char device[16] = "";
    int number = 0;
    int recorder = 1;  // the program that records it
    bool isCycle = true;
    int keepDays = 0;
    bool isByAlarm = false;
    int secondsBefore = 0;
    std::int64_t interval = Second / 2;  // between two pictures
    int keyInterval = 1;                 // pictures
    int pictureSize = 0;

    std::int64_t clockAhead = 0;   // of a right one
    std::int64_t nextPicture = 0;  // when, on the steady clock
    std::int64_t dueFrom = 0;      // nobody expects what it sent before
    std::int64_t alarmUntil = 0;   // it is recorded, Forever while the alarm holds
    std::int64_t awayUntil = 0;    // nothing comes from it
    bool needsKey = true;          // before anybody can use what it sends
    std::int64_t forgetAt = 0;     // from then on, nobody expects what isn't there; 0 when that is done
    int lockedCount = 0;           // of its pictures that may be
    int count = 0;
    Picture pictures[MostPictures];  // the first ones that many

    vexcore::RecordSource source() const { return {device, Address, number}; }
    vexcore::RecordInfo info() const { return {device, Address, number}; }
    /// How far its key pictures are apart, rounded up.
    std::int64_t groupSeconds() const { return (keyInterval * interval + Second - 1) / Second; }
    /// How many bytes it adds to its recording in a second, roughly.
    std::int64_t speed() const {
        constexpr int packets = 300;  // what they cost each picture
        return (pictureSize * (keyInterval + 3) / keyInterval + packets) * Second / interval;
    }
    /// Whether a reason to record it holds beyond doubt.
    bool isRecorded() const { return !isByAlarm || machine->steady < alarmUntil - 2 * Second; }
    /// The first one sent then or later.
    int firstSince(std::int64_t sent) const;
    /// Nobody expects what it sent so long before or after this moment, unless it is locked.
    void excuse(std::int64_t before, std::int64_t after);
};

struct Ledger {
    static constexpr int MostCameras = 20, Many = 17;
    // What was slow in ten minutes counts for the next ten, and the backup disk makes room by itself then.
    static constexpr std::int64_t LongestSlow = 21 * Minute;

    std::int64_t lastMoment = 0;  // of the life
    std::int64_t fileSize = 0;
    std::int64_t queueMemory = 0;              // that a camera's pictures may take while they wait for a disk
    bool mustEnd[Machine::MostPrograms] = {};  // the recorder with that number
    std::int64_t started[Machine::MostPrograms] = {};
    int settings = 0;  // how often somebody has changed them
    int cameraCount = 0;
    int recorderCount = 1;
    std::int64_t newest = 0;          // time by which anything may have been filed
    std::int64_t latest = 0;          // time that a recorder may have believed, and deleted for their age what was old
    std::int64_t lastTrouble = 0;     // of a disk
    std::int64_t lastDisorder = 0;    // anything else by which others than the earliest recordings may have gone first
    std::int64_t lastFull = 0;        // when recordings had to go last
    std::int64_t uncountedUntil = 0;  // who takes files away doesn't tell, and the recorder counts once an hour
    Camera cameras[MostCameras];

    bool hasMany() const { return cameraCount >= Many; }
    Camera* begin() { return cameras; }
    Camera* end() { return cameras + cameraCount; }

    void excuse(std::int64_t before, std::int64_t after);
};
extern Ledger* ledger;

/// For whoever wants to know how a life went: a line into that file.
extern int storyFile;
void note(const std::string& text);
std::string textOf(std::int64_t time);

}  // namespace life
