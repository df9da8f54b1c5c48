#include "tests/vexcore/life/Life.h"

#include <fcntl.h>
#include <sched.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <utility>

#include "base/Settings.h"
#include "tests/vexcore/life/Clocks.h"
#include "tests/vexcore/life/Drives.h"
#include "tests/vexcore/life/FtpServer.h"
#include "tests/vexcore/life/Ledger.h"
#include "tests/vexcore/life/Recorder.h"
#include "tests/vexcore/life/Room.h"

namespace life {
namespace {

constexpr std::int64_t BetweenLooks = 5 * Second;

void choose(Camera& camera, int number) {
    static constexpr const char* names[] = {"gate", "yard", "door", "hall", "roof"};
    const int known = std::size(names);
    std::snprintf(camera.device, sizeof camera.device, number < known ? "%s" : "%s%d", names[number % known], number);
    camera.number = number + 1;
    camera.isCycle = isChance(80);
    camera.keepDays = camera.isCycle ? 0 : static_cast<int>(random(3));
    camera.isByAlarm = !ledger->hasMany() && isChance(30);
    camera.secondsBefore = camera.isByAlarm ? static_cast<int>(random(30)) : 0;
    camera.interval = randomBetween(300, 500) * 1000;
    camera.keyInterval = static_cast<int>(randomBetween(1, 24));
    camera.pictureSize = static_cast<int>(randomBetween(200, 1500));
    camera.nextPicture = machine->steady + random(Second);
    note(std::string(camera.device) + ": " + (camera.isCycle ? "in a cycle" : "kept") +
         (camera.isByAlarm ? ", when there is an alarm" : "") + ", one of " + std::to_string(camera.keyInterval) +
         " is a key picture, " + std::to_string(camera.pictureSize) + " bytes each " +
         std::to_string(camera.interval / 1000) + " ms");
}

std::int64_t speedOfAll() {
    return std::accumulate(ledger->begin(), ledger->end(), std::int64_t{0},
                           [](std::int64_t sum, const Camera& camera) { return sum + camera.speed(); });
}

void chooseCameras() {
    const bool areMany = isChance(3);  // so that a recorder treats its disk as one of many
    ledger->cameraCount =
        static_cast<int>(areMany ? randomBetween(Ledger::Many, Ledger::MostCameras) : randomBetween(2, 4));
    ledger->recorderCount = !areMany && isChance(40) ? 2 : 1;
    for (int i = 0; i < ledger->cameraCount; ++i) {
        choose(ledger->cameras[i], i);
        ledger->cameras[i].recorder = 1 + i % ledger->recorderCount;
    }
}

/// In some lives disks take no more than they have to, which is enough if nobody wants much of it at once. Cameras send
/// little here, and their files and the memory in which pictures wait are as small as that. But two files have more
/// room than an index takes: where others have filled a disk, no more than three recordings go at once for a new one.
void chooseFileSize() {
    constexpr std::int64_t least = 5 * 65'536;
    const bool hasSlowDisks = ledger->hasMany() || isChance(50);
    const std::int64_t minutes = speedOfAll() / ledger->cameraCount * randomBetween(100, 200);
    ledger->fileSize = hasSlowDisks ? std::clamp<std::int64_t>(minutes, least, 1 << 20) : randomBetween(5, 7) * 65'536;
    ledger->queueMemory = hasSlowDisks ? ledger->fileSize * 3 / 128 : 0;
}

void chooseDrives(const std::string& folder) {
    const bool hasBackup = isChance(50);
    const bool hasOne = ledger->hasMany() || (hasBackup && isChance(70));
    constexpr std::int64_t indexes = 8 << 20;  // of a camera, for more days than it may believe it is
    const int count = hasOne ? 1 : static_cast<int>(randomBetween(1, 3));
    if (ledger->hasMany()) drives->mostFiles *= 5;
    for (int i = 0; i < count + hasBackup; ++i) {
        const int files = static_cast<int>(randomBetween(drives->mostFiles / 3, drives->mostFiles));
        Drive& drive = addDrive(folder + "/disk" + std::to_string(i + 1),
                                (drives->mostFiles + 3) * ledger->fileSize + indexes * ledger->cameraCount);
        drive.files = files;
        drive.isForBackups = i == count;
        drive.pace = randomBetween(0, 50) * 1000;
        if (ledger->queueMemory != 0)
            drive.throughput.speed = speedOfAll() * randomBetween(20, ledger->hasMany() ? 25 : 50) / 10;
        note(std::string(drive.root) + ": " + std::to_string(files) + " files of " + std::to_string(ledger->fileSize) +
             (drive.isForBackups ? ", for backups" : "") + ", takes " + std::to_string(drive.throughput.speed) +
             " bytes a second");
    }
}

void build(const std::string& folder) {
    drives = makeShared<Drives>();
    chooseCameras();
    chooseFileSize();
    chooseDrives(folder);
    ftpServer = makeShared<FtpServer>();
    // A server takes its time, so nobody promises that it takes all where there is little memory to wait in.
    if (ledger->queueMemory == 0 && isChance(80)) buildFtpServer(drives->all[random(drives->count)]);
}

/// What happens to the recorder from outside.
class Fate {
public:
    void goOn() {
        if (machine->steady - drives->lastArrival < 5 * Second && isChance(40)) interruptArrival();
        for (Drive& drive : *drives) {
            if (machine->steady >= drive.nextChange) change(drive);
            if (drive.trouble != Drive::None) ledger->lastTrouble = machine->steady;
            const bool losesSome = drive.trouble == Drive::Breaks ||  // what was on its way when a transfer broke
                                   (drive.trouble == Drive::Slow && ledger->queueMemory != 0);
            if (losesSome) ledger->excuse(BetweenLooks, Minute);
        }
        followFtpServer();
        clocks_.goOn();
        for (Camera& camera : *ledger) {
            if (camera.awayUntil != 0 || !isChance(1) || !isChance(20)) continue;
            camera.awayUntil = machine->steady + randomBetween(1, isChance(70) ? 40 : 1000) * Second;
            note(std::string(camera.device) + " is away until " + textOf(camera.awayUntil + machine->rightAhead));
        }
        judgeRoom();
        for (int recorder = 1; recorder <= ledger->recorderCount; ++recorder) {
            if (machine->steady >= nextStart_[recorder]) changeRecorder(recorder);
        }
    }

private:
    /// While recordings of a backup disk come home.
    void interruptArrival() {
        std::int64_t& next = isChance(50) ? nextStart_[1 + random(ledger->recorderCount)]
                                          : drives->all[random(drives->count)].nextChange;
        next = machine->steady;
    }

    void change(Drive& drive) {
        const bool isFirst = drive.nextChange == 0;
        const bool isQuiet = drive.trouble == Drive::None && machine->steady - drive.changed > 10 * Minute;
        // Where many begin a day at once, their indexes are too large next to files that are so small.
        const bool mayBeFull = !isFirst && isQuiet && !ledger->hasMany();
        if (drive.isFull || (mayBeFull && isChance(20))) {
            drive.isFull ? drive.makeRoom() : drive.fillUp();
            if (drive.isServer) ledger->excuse(30 * Second, Minute);  // which says only afterwards what it hasn't taken
            note(std::string(drive.root) + (drive.isFull ? " is filled by others" : " has room again"));
            drive.nextChange = machine->steady + randomBetween(10, 7200) * Second;
            return;
        }
        drive.nextChange = machine->steady + randomBetween(10, 7200) * Second;
        if (isFirst) return;
        ledger->excuse(30 * Second, Minute);
        // The index tells the last seconds of a camera when the next ones come, or after a minute.
        for (Camera& camera : *ledger) {
            if (camera.awayUntil > machine->steady) camera.excuse(75 * Second, Minute);
        }
        if (drive.trouble != Drive::None) {
            endTrouble(drive);
        } else {
            drive.nextChange = machine->steady + randomBetween(1, isChance(50) ? 30 : 900) * Second;
            beginTrouble(drive, static_cast<Drive::Trouble>(randomBetween(Drive::Slow, Drive::TakenOut)),
                         randomBetween(1, 4000) * 1000);
        }
        drive.changed = machine->steady;
        note(std::string(drive.root) + " " + nameOf(drive.trouble));
    }

    /// Who finds no room isn't recorded.
    void judgeRoom() {
        const Room backup = countRoom(true);
        Room room = countRoom(false);
        if (room.all == 0) room = backup;
        const int needed = 2 * ledger->cameraCount + 2;
        const bool mayBeAway = backup.all > 0 && machine->steady < ledger->lastTrouble + Ledger::LongestSlow;
        const bool isFull = room.all - room.recorded < needed || machine->steady < ledger->uncountedUntil ||
                            (mayBeAway && backup.all - backup.recorded < needed);
        // Each recorder counts only every half-hour what the other has put there, in which small disks fill several
        // times.
        const bool isUncounted = ftpServer->drive != nullptr && ledger->recorderCount > 1;
        if (isFull || isUncounted || ftpServer->hasRefused) ledger->lastFull = machine->steady;
        if (room.hasTooMany || isUncounted)
            ledger->lastDisorder = machine->steady + BetweenLooks;  // or until just before the next
        for (Camera& camera : *ledger) {
            const bool hasRoom = camera.isCycle ? room.all - room.kept >= needed : !isFull;
            if (!hasRoom) camera.excuse(Minute, Minute);
        }
    }

    void excuse(int recorder, std::int64_t before, std::int64_t after) {
        for (Camera& camera : *ledger) {
            if (camera.recorder == recorder) camera.excuse(before, after);
        }
    }

    void changeRecorder(int number) {
        std::int64_t& next = nextStart_[number];
        const std::string name = "recorder " + std::to_string(number);
        if (isRunning(number)) {
            const bool isKilled = !ledger->mustEnd[number] && isChance(70);
            if (!ledger->mustEnd[number]) note(name + (isKilled ? " is killed" : " has to end"));
            ledger->mustEnd[number] = !isKilled;
            if (!isKilled) return;
            killProgram(number);
            excuse(number, Minute, 0);
            next = machine->steady + random(isChance(50) ? 10 : 600) * Second;
        } else if (ledger->mustEnd[number]) {
            ledger->mustEnd[number] = false;
            excuse(number, 0, 0);
            next = machine->steady + random(600) * Second;
        } else {
            if (!isRunning(1) && !isRunning(2)) clocks_.startComputer();
            note(name + " starts");
            ledger->started[number] = machine->steady;
            // Little may wait until it has found out about a disk, and has completed what all cameras recorded last.
            const bool takesLong = ledger->lastTrouble == machine->steady || ledger->hasMany();
            if (takesLong && ledger->queueMemory != 0) excuse(number, 0, Minute);
            startProgram(number, [number] { runRecorder(number); });
            next = machine->steady + randomBetween(1, 4 * 3600) * Second;
        }
    }

    std::int64_t nextStart_[Machine::MostPrograms] = {};
    // What a server holds has no other order than that of its times.
    Clocks clocks_{isChance(50) && ftpServer->drive == nullptr};
};

}  // namespace

void playLife(std::uint64_t seed, std::int64_t hours, const std::string& folder, const std::string& kept) {
    std::filesystem::create_directories(folder);
    storyFile = open((folder + "/story.txt").c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
    quenor::Settings::instance().programFolder = folder;
    quenor::Settings::instance().logFolder = folder + "/logs";
    cpu_set_t one;  // where threads take turns, they do it faster on one processor
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof one, &one);
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    startUp(seed);
    ledger = makeShared<Ledger>();
    ledger->lastMoment = machine->steady + hours * Hour;
    constexpr std::int64_t January = 1'767'225'600 * Second;  // 2026
    machine->wallAhead = machine->rightAhead = anyMoment(January, January + 365 * 24 * Hour) - machine->steady;
    note("it is " + textOf(machine->steady + machine->wallAhead));
    build(folder);
    struct End {
        ~End() {
            std::error_code error;
            if (!kept.empty()) std::filesystem::copy(folder, kept, std::filesystem::copy_options::recursive, error);
            removeDrives();
            shutDown();
            close(std::exchange(storyFile, -1));
        }
        const std::string &folder, &kept;
    } const end{folder, kept};
    Fate fate;
    for (; machine->steady < ledger->lastMoment; sleep(BetweenLooks)) fate.goOn();
    for (Drive& drive : *drives) endTrouble(drive);
    followFtpServer();
    ledger->mustEnd[1] = ledger->mustEnd[2] = true;
    while (isRunning(1) || isRunning(2)) sleep(Second);
    for (const Camera& camera : *ledger) {
        const auto due = std::count_if(camera.pictures, camera.pictures + camera.count,
                                       [](const Picture& picture) { return picture.isDue; });
        note(std::string(camera.device) + ": " + std::to_string(due) + " of " + std::to_string(camera.count) +
             " pictures had to be there");
    }
}

}  // namespace life
