#include "tests/vexcore/life/Visitor.h"

#include <algorithm>

#include "tests/vexcore/life/Audit.h"
#include "tests/vexcore/life/Drives.h"
#include "vexcore/RecordRetriever.h"

namespace life {

using namespace vexcore;

namespace {

Camera& anyCamera() { return ledger->cameras[random(ledger->cameraCount)]; }

void nameDrives() {
    std::vector<RecordDirInfo> infos;
    for (const Drive& drive : *drives) {
        RecordDirInfo& info = infos.emplace_back();
        info.setDiskType(1);
        info.setDiskName(drive.root);
        info.setAttribute(drive.isForBackups ? 4 : 1);
    }
    RecordRetriever::setRecordDirList(infos);
}

bool isEverythingThere() {
    return std::all_of(drives->begin(), drives->end(),
                       [](const Drive& drive) { return drive.trouble == Drive::None; }) &&
           machine->steady - ledger->lastTrouble > Minute;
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

void lock(Camera& camera, const Part& part) {
    const int result = RecordRetriever::lockRecord(infoOf(camera, part));
    note(std::string("locks ") + camera.device + " from " + part.text() + ": " + std::to_string(result));
    if (result != 0) return;
    int opened = 0;
    for (const Played& played : play(camera, part.begin, part.end, opened)) {
        Picture& picture = camera.pictures[played.number];
        const std::int64_t time = picture.time / Second;
        if (time < part.begin || time > part.end || picture.isLocked) continue;
        picture.isLocked = picture.isDue = true;
        ++camera.lockedCount;
    }
}

void unlock(Camera& camera) {
    for (int i = 0; i < camera.count; ++i) camera.pictures[i].isLocked = false;
    camera.lockedCount = 0;
    const int result = RecordRetriever::unlockRecord(infoOf(camera, {}));
    note(std::string("unlocks ") + camera.device + ": " + std::to_string(result));
    ledger->lastTrouble = machine->steady;  // what is old now may go again
}

std::vector<Played> lookAround(const Camera& camera) {
    const std::vector<Played> all = auditAll(camera);
    auditSearch(camera, all);
    for (int i = 0; i < 3 && !all.empty(); ++i) {
        const Part part = anyPart(camera, all);
        auditPart(camera, all, part.begin, part.end);
    }
    return all;
}

}  // namespace

void Visitor::stay() {
    nameDrives();
    while (true) {
        sleep(randomBetween(1, 300) * Second);
        if (ledger->mustEnd) return;
        act();
    }
}

void Visitor::act() {
    Camera& camera = anyCamera();
    if (camera.recorder == number_ && camera.isByAlarm && isChance(50)) {
        const bool holds = camera.alarmUntil == Forever;
        note(std::string(holds ? "the alarm ends at " : "an alarm begins at ") + camera.device);
        holds ? recorder_.stopAlarm(camera) : recorder_.startAlarm(camera);
        return;
    }
    if (!isEverythingThere()) return;
    const std::vector<Played> all = lookAround(camera);
    if (all.empty() || isChance(70)) return;
    camera.lockedCount > 1200 ? unlock(camera) : lock(camera, anyPart(camera, all));
}

}  // namespace life
