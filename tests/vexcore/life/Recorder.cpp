#include "tests/vexcore/life/Recorder.h"

#include <algorithm>
#include <thread>

#include "tests/vexcore/life/Cameras.h"
#include "tests/vexcore/life/Drives.h"
#include "tests/vexcore/life/Visitor.h"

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
    clock.start();
    listeners.start();
}

Recorder::~Recorder() {
    finish();
    backupServices.stop();
    directories.setDirectories({});
    backup.stop();
    clock.stop();
}

void Recorder::nameDrives() {
    std::vector<DirectorySettings> settings;
    for (const Drive& drive : *drives) {
        DirectorySettings& next = settings.emplace_back();
        next.root = next.diskName = drive.root;
        next.group = 1;
        next.attribute = drive.isForBackups ? 4 : 1;
        next.fileSize = ledger->fileSize;
        next.usableSpace = (2 * drive.files + 1) * ledger->fileSize / 2 * 100 / 95;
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

void runRecorder(int number) {
    Recorder recorder;
    std::vector<std::pair<Camera*, std::shared_ptr<RecordedCamera>>> cameras;
    const auto configure = [&] {
        recorder.nameDrives();
        for (const auto& [camera, recorded] : cameras) recorder.open(*camera);
    };
    for (Camera& camera : *ledger) {
        if (camera.recorder == number) cameras.emplace_back(&camera, nullptr);
    }
    configure();
    for (auto& [camera, recorded] : cameras) {
        recorded = recorder.find(camera->info());
        skipPictures(*camera);
        if (camera->isByAlarm && camera->alarmUntil == Forever) recorder.startAlarm(*camera);
    }
    std::thread visitor([&] { Visitor(recorder, number).stay(); });
    for (int settings = ledger->settings; !ledger->mustEnd[number];) {
        if (std::exchange(settings, ledger->settings) != ledger->settings) configure();
        std::int64_t next = machine->steady + Second;
        for (auto& [camera, recorded] : cameras) {
            if (machine->steady >= std::max(camera->nextPicture, camera->awayUntil)) {
                if (std::exchange(camera->awayUntil, 0) != 0) skipPictures(*camera);
                sendPicture(*camera, *recorded);
            }
            next = std::min(next, std::max(camera->nextPicture, camera->awayUntil));
        }
        sleep(next - machine->steady);
    }
    visitor.join();
}

}  // namespace life
