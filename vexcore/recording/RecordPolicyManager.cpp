#include "vexcore/RecordPolicyManager.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "base/net/AddressTool.h"
#include "base/thread/Singlton.h"
#include "vexcore/Results.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/archive/StorageParams.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/recording/DirectoryReport.h"
#include "vexcore/recording/RecordedCameras.h"
#include "vexcore/recording/StoringJob.h"

namespace vexcore {
namespace {

constexpr int Started = 1, Initialised = 2;  // flags

AlarmEvent alarmOf(int majorType, int minorType, int id) {
    AlarmEvent alarm;
    alarm.setMajorAlarmType(majorType);
    alarm.setAlarmType(minorType);
    alarm.setAlarmId(id);
    return alarm;
}

void logChange(const std::string& change, const RecordInfo& camera, const std::string& details = "") {
    PolicyLog.write("", change + ", device(" + camera.getDeviceId() + ", " + camera.getDeviceIP() + ", " +
                            std::to_string(camera.getCameraId()) + ")" + details);
}

}  // namespace

struct RecordPolicyManager::State : RecordedCameras {
    std::atomic<int> flags{0};
    mutable std::mutex namedMutex;     // for moments
    std::vector<RecordDirInfo> named;  // directories

    std::vector<RecordDirInfo> reportDirectories() const;
};

std::vector<RecordDirInfo> RecordPolicyManager::State::reportDirectories() const {
    std::unique_lock guard(namedMutex);
    const std::vector<RecordDirInfo> asNamed = named;
    guard.unlock();
    return vexcore::reportDirectories(asNamed, directories);
}

RecordPolicyManager* RecordPolicyManager::getInstance() {
    struct Lasting {  // a centre in a global variable may be the last one to end
        RecordPolicyManager manager;
        void endWork() {
            manager.stopPolicyService();
            manager.uninitPolicyService();
            manager.state_->consumers.stop();
            manager.state_->directories.stop();
            manager.state_->listeners.stop();
        }
    };
    return &quenor::lastingInstance<Lasting>().manager;
}

RecordPolicyManager::RecordPolicyManager() : state_(std::make_unique<State>()) {}
RecordPolicyManager::~RecordPolicyManager() = default;
std::shared_ptr<RecordedCamera> RecordPolicyManager::find(const RecordInfo& camera) const {
    return state_->find(camera);
}

bool RecordPolicyManager::startPolicyService() {
    PolicyLog.write("", "startPolicyService, begin");
    if (!state_->clock.start()) return false;
    state_->flags |= Started;
    PolicyLog.write("", "startPolicyService, end");
    return true;
}

bool RecordPolicyManager::initPolicyService() {
    if (!state_->listeners.start()) return false;
    state_->flags |= Initialised;
    return true;
}

void RecordPolicyManager::uninitPolicyService() {
    state_->flags = 0;
    state_->finish();
    state_->backupServices.stop();
    setRecordDirInfoList({});
}

void RecordPolicyManager::stopPolicyService() {
    PolicyLog.write("", "stopPolicyService, begin");
    state_->flags &= ~Started;
    state_->backup.stop();
    state_->finish();
    state_->clock.stop();
    state_->consumers.release();
    PolicyLog.write("", "stopPolicyService, end");
}

int RecordPolicyManager::getRecordServiceState() const { return state_->flags; }

bool RecordPolicyManager::setRecordDirInfoList(const std::vector<RecordDirInfo>& directories) {
    std::vector<DirectorySettings> settings;
    for (const RecordDirInfo& info : directories) {
        DirectorySettings next;
        const bool isNamed = toSettings(info, next);
        if (isNamed && !next.lacksSpace()) {
            settings.push_back(std::move(next));
            continue;
        }
        // Its name may hold a password in a place where nobody looks for one.
        DirectoryLog.write("", "directory " + std::to_string(&info - directories.data() + 1) +
                                   " of the list is passed over: " +
                                   (isNamed ? "an FTP server needs a usable space, as it doesn't tell what is free"
                                            : "its name is none of disk type " + std::to_string(info.getDiskType())));
    }
    {
        const std::lock_guard guard(state_->namedMutex);
        state_->named = directories;
    }
    const auto isForBackups = [](const auto& disk) { return disk.takesRecordings() && disk.isForBackups(); };
    if (std::any_of(settings.begin(), settings.end(), isForBackups)) state_->backup.start();
    state_->directories.setDirectories(settings);
    return settings.size() == directories.size();
}

void RecordPolicyManager::getRecordDirInfoList(std::vector<RecordDirInfo>& directories) const {
    const auto report = state_->reportDirectories();
    directories.insert(directories.end(), report.begin(), report.end());
}

void RecordPolicyManager::getDiskInfoList(std::vector<RecordDirInfo>& disks) const {
    const auto report = sumUpDisks(state_->reportDirectories());
    disks.insert(disks.end(), report.begin(), report.end());
}

int RecordPolicyManager::setRecordPolicy(const RecordInfo& info, const RecordPolicy& policy,
                                         const DeviceBaseInfo& device) {
    RecordInfo named = info;
    if (*named.getDeviceIP() == '\0') named.setDeviceIP(device.getDeviceIP());
    const RecordSource source = sourceOf(named);
    if (source.deviceId.empty() || sourceFolderName(source).empty()) return Result::InvalidDevice;

    state_->directories.setPolicy({source, policy.getDiskGroupId(), policy.getCycleWriteFlag(), policy.getSaveDays()});
    const auto camera = state_->findOrAdd(named);
    camera->wantAudio(policy.isRecordAudioOpened());
    if (*device.getDeviceIP() != '\0') camera->demand(device, policy.getStreamId());
    state_->update(*camera, [&](RecordReasons& reasons) {
        reasons.setPolicy(policy.getScheduleRecordPolicy(), policy.getAlarmRecordPolicy());
    });
    const bool isCycle = policy.getCycleWriteFlag();
    logChange("setRecordPolicy", named,
              ", ScheduleRecord(" + std::to_string(policy.getScheduleRecordPolicy().isScheduleRecordOpened()) +
                  "), AlarmPolicy(" + std::to_string(policy.getAlarmRecordPolicy().isAlarmRecordOpened()) + "),Audio:" +
                  std::to_string(policy.isRecordAudioOpened()) + ",Group:" + std::to_string(policy.getDiskGroupId()) +
                  (isCycle ? ",CycleWrite" : ",SaveDays:" + std::to_string(policy.getSaveDays())));
    if (!StorageParams::instance().load()) PolicyLog.write("", "StorageParameterManage init failed");
    return 0;
}

bool RecordPolicyManager::getFrameQueue(const RecordInfo& info, CMSRecorder& recorder) const {
    const auto camera = find(info);
    recorder.camera_ = camera;
    return camera != nullptr;
}

void RecordPolicyManager::closeRecord(const RecordInfo& info) {
    const auto camera = find(info);
    if (camera == nullptr) return;
    state_->remove(camera);
    state_->directories.closePolicy(sourceOf(camera->info()));
    logChange("closeRecord", info);
    camera->close();
    state_->consumers.wake();
}

void RecordPolicyManager::closeAllRecord() {
    for (const auto& camera : state_->all()) closeRecord(camera->info());
}

int RecordPolicyManager::addManualRecordPolicy(const ManualRecordPolicy& policy) {
    const auto camera = find(policy.getRecordInfo());
    if (camera == nullptr) return -1;
    state_->update(*camera, [&](RecordReasons& reasons) { reasons.setManualPolicy(policy); });
    return 0;
}

int RecordPolicyManager::startManualRecord(const RecordInfo& info) {
    bool isStarted = false;
    if (const auto camera = find(info)) {
        state_->clock.start();  // which ends it; without memory for that, it had better go on
        state_->update(*camera, [&](RecordReasons& reasons) { isStarted = reasons.startByHand(RecordMoment::now()); });
    }
    if (isStarted) logChange("startManualRecord", info);
    return isStarted ? 0 : -1;
}

void RecordPolicyManager::stopManualRecord(const RecordInfo& info) {
    const auto camera = find(info);
    if (camera == nullptr) return;
    state_->update(*camera, &RecordReasons::stopByHand);
    logChange("stopManualRecord", info);
}

bool RecordPolicyManager::removeManualRecordPolicy(const RecordInfo& info) {
    bool isRemoved = false;
    if (const auto camera = find(info)) {
        state_->update(*camera, [&](RecordReasons& reasons) {
            isRemoved = reasons.hasManualPolicy();
            reasons.setManualPolicy(std::nullopt);
        });
    }
    return isRemoved;
}

bool RecordPolicyManager::hasManualRecordPolicy(const RecordInfo& info) const {
    bool has = false;
    if (const auto camera = find(info)) {
        camera->update([&](const RecordReasons& reasons) { has = reasons.hasManualPolicy(); });
    }
    return has;
}

int RecordPolicyManager::startAlarmRecord(const char* deviceId, int majorType, int minorType, int alarmId) {
    if (state_->flags != (Started | Initialised)) return 0;
    state_->updateDevice(deviceId, [alarm = alarmOf(majorType, minorType, alarmId)](RecordReasons& reasons) {
        reasons.startAlarm(alarm);
    });
    return 0;
}

void RecordPolicyManager::stopAlarmRecord(const char* deviceId, int majorType, int minorType, int alarmId) {
    state_->updateDevice(deviceId, [alarm = alarmOf(majorType, minorType, alarmId)](RecordReasons& reasons) {
        reasons.stopAlarm(alarm, RecordMoment::now());
    });
}

bool RecordPolicyManager::isRecording(const RecordInfo& info) const {
    const auto camera = find(info);
    return camera != nullptr && camera->isRecording();
}

int RecordPolicyManager::getSourceRecordState(const RecordInfo& info) const {
    const auto camera = find(info);
    return camera == nullptr ? CameraRecording::NotWanted : state_->stateOf(*camera);
}

int RecordPolicyManager::getRecordStateList(std::vector<RecordState>& states) const {
    states.clear();
    const auto add = [&](const std::string& deviceId, int cameraId, int code) {
        RecordState& state = states.emplace_back();
        state.setDeviceId(deviceId.c_str());
        state.setCameraId(cameraId);
        state.setState(code);
    };
    auto sources = state_->consumers.getSourceStateList();
    for (const auto& camera : state_->all()) {
        const std::pair<std::string, int> name(camera->info().getDeviceId(), camera->info().getCameraId());
        int connection = 0;
        if (!sources) {
            connection = state_->consumers.getSourceState(*camera);
        } else if (const auto source = sources->extract(name)) {
            connection = source.mapped();
        }
        add(name.first, name.second, connection != 0 ? connection : camera->state());
    }
    if (!sources) return 0;
    for (const auto& [name, connection] : *sources) {
        if (connection == 0) add(name.first, name.second, CameraRecording::NotWanted);
    }
    return 0;
}

bool RecordPolicyManager::updateDeviceIP(const char* deviceId, const DeviceBaseInfo& device) {
    const auto address = quenor::checkIPAddress(device.getDeviceIP());
    if (deviceId == nullptr || !address) return false;
    for (const auto& camera : state_->all()) {
        if (std::string(deviceId) == camera->info().getDeviceId()) camera->setAddress(address->address);
    }
    state_->consumers.wake();
    return true;
}

void RecordPolicyManager::setDataResourceManager(IDataResourceManager* manager) {
    state_->consumers.setDataResourceManager(manager);
}

void RecordPolicyManager::setRecordStateCallback(IRecordStateListener* listener) {
    state_->listeners.setStateListener(listener);
}
void RecordPolicyManager::addRecordServiceListener(IAlarmListenerEx* listener) {
    state_->listeners.addAlarmListener(listener);
}
void RecordPolicyManager::clearRecordServiceListeners() { state_->listeners.clearAlarmListeners(); }

void RecordPolicyManager::setSpeedAlarmThreshold(int bytes) {
    state_->speedThreshold = bytes;
    state_->clock.wake();
}
int RecordPolicyManager::getSpeed(const RecordInfo& info) const {
    const auto camera = find(info);
    return camera == nullptr ? -1 : camera->speed();
}
void RecordPolicyManager::setMaxChannelNum(int cameras) { state_->mostCameras = cameras; }

}  // namespace vexcore
