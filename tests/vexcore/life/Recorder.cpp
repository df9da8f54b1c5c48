#include "tests/vexcore/life/Recorder.h"

#include <algorithm>
#include <map>
#include <thread>
#include <utility>

#include "tests/vexcore/life/Cameras.h"
#include "tests/vexcore/life/Drives.h"
#include "tests/vexcore/life/Visitor.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/disks/DiskMaker.h"

namespace life {

using namespace vexcore;

namespace {

AlarmEvent alarmOf(const Camera& camera) {
    AlarmEvent alarm;
    alarm.setMajorAlarmType(1);
    alarm.setAlarmType(2);
    alarm.setAlarmId(camera.number);
    return alarm;
}

}  // namespace

Recorder::Recorder() {
    queueMemory = ledger->queueMemory;
    clock.start();
    listeners.start();
}

Recorder::~Recorder() {
    finish();
    backupServices.stop();
    directories.setDirectories({});
    backup.stop();
    clock.stop();
    directories.stop();
    listeners.stop();
}

void Recorder::nameDrives() {
    std::vector<DirectorySettings> settings;
    for (const Drive& drive : *drives) {
        DirectorySettings& next = settings.emplace_back();
        next.kind = drive.kind();
        next.diskName = drive.name();
        next.root = findRoot(next.kind, next.diskName);
        next.group = 1;
        next.attribute = drive.isForBackups ? 4 : 1;
        next.fileSize = ledger->fileSize;
        next.usableSpace = (2 * drive.files + 1) * ledger->fileSize / 2 * 100 / (drive.isServer ? 100 : 95);
    }
    backup.start();
    directories.setDirectories(settings);
}

void Recorder::open(const Camera& camera) {
    ScheduleRecordPolicy plan;
    plan.setScheduleRecordOpenState(!camera.isByAlarm);
    plan.setScheduleRecordType(1);
    AlarmRecordPolicy alarms;
    alarms.setAlarmRecordOpenState(camera.isByAlarm);
    alarms.setAlarmRecordTime(camera.secondsBefore, Camera::SecondsAfter);
    alarms.addAlarmEvent(alarmOf(camera));
    directories.setPolicy({camera.source(), 1, camera.isCycle, camera.keepDays});
    update(*findOrAdd(camera.info()), [&](RecordReasons& reasons) { reasons.setPolicy(plan, alarms); });
}

void Recorder::close(const std::shared_ptr<RecordedCamera>& camera) {
    remove(camera);
    directories.closePolicy(sourceOf(camera->info()));
    camera->close();
}

void Recorder::startAlarm(Camera& camera) {
    camera.alarmUntil = Forever;
    for (int i = camera.firstSince(machine->steady - camera.secondsBefore * Second); i < camera.count; ++i)
        camera.pictures[i].isDue |= camera.pictures[i].sent >= camera.dueFrom && !camera.pictures[i].isLost;
    updateDevice(camera.device, [&](RecordReasons& reasons) { reasons.startAlarm(alarmOf(camera)); });
}

void Recorder::stopAlarm(Camera& camera) {
    camera.alarmUntil = machine->steady + Camera::SecondsAfter * Second;
    updateDevice(camera.device,
                 [&](RecordReasons& reasons) { reasons.stopAlarm(alarmOf(camera), RecordMoment::now()); });
}

namespace {

/// The cameras that the program records.
class Cameras {
public:
    Cameras(Recorder& recorder, int number) : recorder_(recorder), number_(number) {}

    /// Follows the settings in the ledger, where a camera may be another program's now.
    void configure() {
        for (Camera& camera : *ledger) {
            const auto known = recorded_.find(&camera);
            if (camera.recorder != number_ && known != recorded_.end()) {
                recorder_.close(known->second);
                recorded_.erase(known);
            }
            if (camera.recorder != number_) continue;
            recorder_.open(camera);
            if (known != recorded_.end()) continue;
            recorded_[&camera] = recorder_.find(camera.info());
            skipPictures(camera);
            camera.dueFrom = std::max(camera.dueFrom, machine->steady);  // this program has nothing of the time before
            if (camera.alarmUntil == Forever) {
                recorder_.startAlarm(camera);
            } else {
                camera.alarmUntil = 0;  // nobody tells this program of one that is over
            }
        }
    }

    /// They send what they have to by now. Says when there will be more.
    std::int64_t send() {
        std::int64_t next = machine->steady + Second;
        for (Camera& camera : *ledger) {
            const auto recorded = recorded_.find(&camera);
            if (recorded == recorded_.end()) continue;
            if (machine->steady >= std::max(camera.nextPicture, camera.awayUntil)) {
                if (std::exchange(camera.awayUntil, 0) != 0) skipPictures(camera);
                sendPicture(camera, *recorded->second);
            }
            next = std::min(next, std::max(camera.nextPicture, camera.awayUntil));
        }
        return next;
    }

private:
    Recorder& recorder_;
    const int number_;
    std::map<const Camera*, std::shared_ptr<RecordedCamera>> recorded_;
};

}  // namespace

void runRecorder(int number) {
    Recorder recorder;
    recorder.nameDrives();
    Cameras cameras(recorder, number);
    cameras.configure();
    std::thread visitor([&] { Visitor(recorder, number).stay(); });
    for (int settings = ledger->settings; !ledger->mustEnd[number]; sleep(cameras.send() - machine->steady)) {
        if (std::exchange(settings, ledger->settings) == ledger->settings) continue;
        recorder.nameDrives();
        cameras.configure();
    }
    visitor.join();
}

}  // namespace life
