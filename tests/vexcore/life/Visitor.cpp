#include "tests/vexcore/life/Visitor.h"

#include <algorithm>
#include <filesystem>

#include "tests/vexcore/life/Audit.h"
#include "tests/vexcore/life/Drives.h"
#include "tests/vexcore/life/FtpServer.h"
#include "vexcore/RecordRetriever.h"
#include "vexcore/Results.h"

namespace life {

using namespace vexcore;

namespace {

Camera& anyCamera() { return ledger->cameras[random(ledger->cameraCount)]; }

void nameDrives() {
    std::vector<RecordDirInfo> infos;
    for (const Drive& drive : *drives) {
        RecordDirInfo& info = infos.emplace_back();
        info.setDiskType(static_cast<int>(drive.kind()));
        info.setDiskName(drive.name().c_str());
        info.setAttribute(drive.isForBackups ? 4 : 1);
    }
    RecordRetriever::setRecordDirList(infos);
}

/// Whether all disks can be read, and the recorder has noticed.
bool isEverythingThere() {
    return std::all_of(drives->begin(), drives->end(), [](const Drive& drive) {
        const bool isReadable = drive.trouble == Drive::None || drive.trouble == Drive::ReadOnly;
        return isReadable && machine->steady - drive.changed > Minute;
    });
}
bool canChangeEverything() {
    return isEverythingThere() &&
           std::all_of(drives->begin(), drives->end(), [](const Drive& drive) { return drive.trouble == Drive::None; });
}

/// Some time of what was recorded, in whole seconds.
struct Part {
    std::int64_t begin = 0, end = 0;
    std::string text() const { return textOf(begin * Second) + " to " + textOf(end * Second); }
};
Part anyPart(const Camera& camera, const std::vector<Played>& all) {
    const std::int64_t begin = camera.pictures[all[random(all.size())].number].time / Second + random(10);
    return {begin, begin + static_cast<std::int64_t>(random(isChance(50) ? 20 : 600))};
}

RecordInfo infoOf(const Camera& camera, const Part& part) {
    RecordInfo info = camera.info();
    info.setRecordBeginTime(static_cast<std::uint32_t>(part.begin));
    info.setRecordEndTime(static_cast<std::uint32_t>(part.end));
    return info;
}

void unlock(Camera& camera) {
    for (int i = 0; i < camera.count; ++i) camera.pictures[i].isLocked = camera.pictures[i].mayBeLocked = false;
    camera.lockedCount = 0;
    const int result = RecordRetriever::unlockRecord(infoOf(camera, {}));
    note(std::string("unlocks ") + camera.device + ": " + std::to_string(result));
    ledger->lastDisorder = machine->steady;  // what is old now may go again
}

void lock(Camera& camera, const Part& part) {
    // A server takes its time, in which more is recorded.
    const std::int64_t known = machine->steady - (ftpServer->drive == nullptr ? 0 : 75 * Second);
    const int result = RecordRetriever::lockRecord(infoOf(camera, part));
    note(std::string("locks ") + camera.device + " from " + part.text() + ": " + std::to_string(result));
    if (result == Result::RecordLockFailed) return unlock(camera);  // a server has some of it, and the rest is locked
    if (result != 0) return;
    int opened = 0;
    for (const Played& played : play(camera, part.begin, part.end, opened)) {
        Picture& picture = camera.pictures[played.number];
        const std::int64_t time = picture.time / Second;
        if (time < part.begin || time > part.end || picture.isRough) continue;
        camera.lockedCount += picture.mayBeLocked ? 0 : 1;
        picture.mayBeLocked = true;
        if (picture.sent <= known) picture.isLocked = picture.isDue = true;
    }
}

/// Files go that lie within the time, and what is locked in them, too.
void erase(Camera& camera, const Part& part) {
    for (int i = 0; i < camera.count; ++i) {
        Picture& picture = camera.pictures[i];
        const std::int64_t time = picture.time / Second, other = picture.otherTime / Second;
        const std::int64_t unsure = picture.isRough ? 10 : 0;
        const bool isMeant = time >= part.begin - unsure && time <= part.end + unsure;
        if (!isMeant && (other < part.begin || other > part.end)) continue;
        camera.lockedCount -= picture.mayBeLocked ? 1 : 0;
        picture.isDue = picture.isLocked = picture.mayBeLocked = false;
    }
    const bool done = RecordRetriever::deleteRecord(infoOf(camera, part));
    note(std::string("deletes ") + camera.device + " from " + part.text() + ": " + (done ? "done" : "failed"));
    ledger->lastDisorder = machine->steady;
}

/// Whoever else records there learns it from the disk, within a minute. On one that is full to the last byte it can't
/// be written down.
void changePolicy(Camera& camera) {
    if (std::any_of(drives->begin(), drives->end(), [](const Drive& drive) { return drive.isFull; })) return;
    for (Drive& drive : *drives) drive.changed = machine->steady;
    camera.isCycle = !camera.isCycle;
    camera.keepDays = camera.isCycle ? 0 : static_cast<int>(random(9));
    note(std::string(camera.device) + " is recorded " + (camera.isCycle ? "in a cycle now" : "to be kept now"));
    camera.excuse(0, 90 * Second);
    ++ledger->settings;
    ledger->lastDisorder = machine->steady;
    camera.forgetAt = machine->steady + 90 * Second;
}

void changeSpace() {
    Drive& drive = drives->all[random(drives->count)];
    if (drive.isFull) return;
    const int before = drive.files;
    drive.files = static_cast<int>(randomBetween(drives->mostFiles / 4 + 1, drives->mostFiles));
    if (drive.files < before) ledger->lastDisorder = machine->steady;  // only this disk's earliest may go
    drive.changed = machine->steady;
    ++ledger->settings;
    note(std::string(drive.root) + " may hold " + std::to_string(drive.files) + " files now");
}

/// The other program records it from now on.
void changeRecorder(Camera& camera) {
    camera.recorder = 3 - camera.recorder;
    note(std::string(camera.device) + " is recorded by the other recorder now");
    ++ledger->settings;
}

/// Past the recorder, as with a file manager.
void removeFolders(Camera& camera) {
    note(std::string("removes the folders of ") + camera.device);
    for (int i = 0; i < camera.count; ++i) {
        Picture& picture = camera.pictures[i];
        picture.isDue = picture.isLocked = picture.mayBeLocked = false;
    }
    camera.lockedCount = 0;
    camera.excuse(0, 90 * Second);
    if (ftpServer->drive != nullptr) ledger->excuse(0, 7 * Minute);  // a full one is counted anew every five
    ledger->lastDisorder = machine->steady;
    ledger->uncountedUntil = machine->steady + Hour + Minute;
    const std::string folder = "record/" + sourceFolderName(camera.source());
    for (const Drive& drive : *drives) std::filesystem::remove_all(drive.path(folder));
}

void lookAround(Camera& camera) {
    const std::vector<Played> all = auditAll(camera);
    auditSearch(camera, all);
    if (all.empty()) return;
    for (int i = 0; i < 3; ++i) {
        const Part part = anyPart(camera, all);
        auditPart(camera, all, part.begin, part.end);
    }
    const Part part = anyPart(camera, all);
    if (!canChangeEverything()) return;
    if (isChance(20)) camera.lockedCount > 1200 ? unlock(camera) : lock(camera, part);
    if (isChance(5)) erase(camera, part);
}

}  // namespace

void Visitor::stay() {
    nameDrives();
    while (true) {
        sleep(randomBetween(1, 300) * Second);
        if (ledger->mustEnd[number_]) return;
        act(anyCamera());
    }
}

void Visitor::act(Camera& camera) {
    if (camera.recorder == number_ && camera.isByAlarm && isChance(50)) {
        const bool holds = camera.alarmUntil == Forever;
        note(std::string(holds ? "the alarm ends at " : "an alarm begins at ") + camera.device);
        holds ? recorder_.stopAlarm(camera) : recorder_.startAlarm(camera);
    } else if (isEverythingThere()) {
        const auto choice = random(100);
        if (choice < 2 && camera.recorder == number_) return changePolicy(camera);
        if (choice < 5) return changeSpace();
        if (choice < 6 && canChangeEverything()) return removeFolders(camera);
        if (choice < 8 && ledger->recorderCount > 1) return changeRecorder(camera);
        lookAround(camera);
    }
}

}  // namespace life
