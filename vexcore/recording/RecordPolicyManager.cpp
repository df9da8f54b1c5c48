#include "vexcore/RecordPolicyManager.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <mutex>

#include "base/net/AddressTool.h"
#include "base/thread/Singlton.h"
#include "platform/Clock.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/recording/AVConsumerManager.h"
#include "vexcore/recording/BackupServiceListener.h"
#include "vexcore/recording/DirectoryReport.h"
#include "vexcore/recording/RecordListeners.h"
#include "vexcore/recording/RecordedCamera.h"
#include "vexcore/recording/SleeperThread.h"
#include "vexcore/recording/StoringJob.h"
#include "vexcore/storage/RecordConversion.h"
#include "vexcore/storage/StorageParams.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr int Started = 1, Initialised = 2;  // flags
constexpr std::int64_t BetweenMeasures = 180 * Second;

using Cameras = std::vector<std::shared_ptr<RecordedCamera>>;
using Change = std::function<void(RecordReasons&)>;

AlarmEvent alarmOf(int majorType, int minorType, int id) {
    AlarmEvent alarm;
    alarm.setMajorAlarmType(majorType);
    alarm.setAlarmType(minorType);
    alarm.setAlarmId(id);
    return alarm;
}

RecordInfo infoOf(const RecordSource& source) {
    return {source.deviceId.c_str(), source.deviceIp.c_str(), source.camera};
}

void logChange(const std::string& change, const RecordInfo& camera, const std::string& details = "") {
    PolicyLog.write("", change + ", device(" + camera.getDeviceId() + ", " + camera.getDeviceIP() + ", " +
                            std::to_string(camera.getCameraId()) + ")" + details);
}

}  // namespace

struct RecordPolicyManager::State {
    /// The backup hears all at once: an application's listeners may take long.
    struct Listeners : RecordListeners {
        explicit Listeners(BackupServiceListener& listener) : backup(listener) {}
        void onDiskAlarm(const DiskAlarm& alarm) override {
            backup.onDisk(alarm);
            RecordListeners::onDiskAlarm(alarm);
        }
        void postAlarm(const AlarmInfoEx& alarm) override {
            backup.onAlarm(alarm);
            RecordListeners::postAlarm(alarm);
        }
        BackupServiceListener& backup;
    };

    std::atomic<int> flags{0};
    std::atomic<int> mostCameras{32};
    std::atomic<int> speedThreshold{0};
    std::int64_t lastMeasure = 0;  // for the clock's thread alone

    RecordDirectories directories;
    BackupServiceManager backupServices{directories};
    BackupServiceListener backup{directories,
                                 backupServices,
                                 {[this](const RecordSource& source) { return find(infoOf(source)) != nullptr; },
                                  [this](const RecordSource& source, bool on) {
                                      if (const auto camera = find(infoOf(source)))
                                          camera->service().recordToBackup(on);
                                  }}};
    Listeners listeners{backup};

    mutable std::mutex mutex;  // for moments
    std::unique_ptr<RecordThreads> threads = std::make_unique<RecordThreads>();
    Cameras cameras;
    std::vector<RecordDirInfo> named;  // directories

    AVConsumerManager consumers{[this] { return all(); }, listeners};
    SleeperThread clock{"RecordPolicyThread", [this] { return followClock(); }};

    State() { directories.setListener(&listeners); }

    Cameras all() const;
    std::vector<RecordDirInfo> reportDirectories() const;
    std::shared_ptr<RecordedCamera> find(const RecordInfo& info) const;
    std::shared_ptr<RecordedCamera> findOrAdd(const RecordInfo& info);
    void update(RecordedCamera& camera, const Change& change);
    void updateDevice(const char* deviceId, const Change& change);
    int stateOf(const RecordedCamera& camera);

    std::int64_t followClock();
    std::int64_t measure(const Cameras& present);
    void finish();
};

Cameras RecordPolicyManager::State::all() const {
    const std::lock_guard guard(mutex);
    return cameras;
}

std::vector<RecordDirInfo> RecordPolicyManager::State::reportDirectories() const {
    std::unique_lock guard(mutex);
    const std::vector<RecordDirInfo> asNamed = named;
    guard.unlock();
    return vexcore::reportDirectories(asNamed, directories);
}

std::shared_ptr<RecordedCamera> RecordPolicyManager::State::find(const RecordInfo& info) const {
    for (const auto& camera : all()) {
        if (isSameCamera(camera->info(), info)) return camera;
    }
    return nullptr;
}

std::shared_ptr<RecordedCamera> RecordPolicyManager::State::findOrAdd(const RecordInfo& info) {
    const std::lock_guard guard(mutex);
    for (const auto& camera : cameras) {
        if (isSameCamera(camera->info(), info)) return camera;
    }
    return cameras.emplace_back(
        std::make_shared<RecordedCamera>(info, directories, *threads, listeners, frameQueueMemorySize(mostCameras)));
}

void RecordPolicyManager::State::update(RecordedCamera& camera, const Change& change) {
    camera.update(change);
    clock.wake();  // the next change may come sooner now
}

void RecordPolicyManager::State::updateDevice(const char* deviceId, const Change& change) {
    for (const auto& camera : all()) {
        if (deviceId != nullptr && std::string(deviceId) == camera->info().getDeviceId()) update(*camera, change);
    }
}

int RecordPolicyManager::State::stateOf(const RecordedCamera& camera) {
    const int connection = consumers.getSourceState(camera);
    return connection != 0 ? connection : camera.state();
}

/// Tells how long nothing changes by itself.
std::int64_t RecordPolicyManager::State::followClock() {
    const Cameras present = all();
    std::int64_t next = measure(present);
    for (const auto& camera : present) next = std::min(next, camera->update({}));
    consumers.wake();
    return next;
}

/// How much the cameras send, and whether that is more than somebody allows.
std::int64_t RecordPolicyManager::State::measure(const Cameras& present) {
    const std::int64_t now = quenor::Clock::steady(), passed = now - lastMeasure;
    if (passed < BetweenMeasures) return BetweenMeasures - passed;
    lastMeasure = now;
    std::int64_t speed = 0;
    for (const auto& camera : present) speed += camera->measure();
    const int allowed = speedThreshold;
    if (allowed != 0 && speed > allowed) listeners.onSpeed(speed);
    return BetweenMeasures;
}

/// Ends all recordings and waits until what came is stored, as far as the disks allow.
void RecordPolicyManager::State::finish() {
    Cameras closed;
    auto ending = std::make_unique<RecordThreads>();
    {
        const std::lock_guard guard(mutex);
        closed.swap(cameras);
        ending.swap(threads);
    }
    for (const auto& camera : closed) camera->close();
}

RecordPolicyManager* RecordPolicyManager::getInstance() {
    struct End : quenor::ISinglton {
        void endWork() override {
            RecordPolicyManager& manager = *getInstance();
            manager.stopPolicyService();
            manager.uninitPolicyService();
            manager.state_->consumers.stop();
            manager.state_->directories.stop();
            manager.state_->listeners.stop();
        }
    };
    // Never destroyed: a centre in a global variable may be the last one to end.
    static RecordPolicyManager* const manager = [] {
        quenor::SingltonHolder::getInstance().addInstance(std::make_unique<End>());
        return new RecordPolicyManager;
    }();
    return manager;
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
        if (toSettings(info, next)) {
            settings.push_back(std::move(next));
        } else {  // its name may hold a password in a place where nobody looks for one
            DirectoryLog.write("", "directory " + std::to_string(&info - directories.data() + 1) +
                                       " of the list is passed over: its name is none of disk type " +
                                       std::to_string(info.getDiskType()));
        }
    }
    {
        const std::lock_guard guard(state_->mutex);
        state_->named = directories;
    }
    if (state_->backup.follow(settings)) state_->backup.start();
    const auto old = state_->directories.directories();
    state_->directories.setDirectories(settings);
    const auto present = state_->directories.directories();
    const bool isAnyGone = std::any_of(old.begin(), old.end(), [&](const auto& directory) {
        return std::find(present.begin(), present.end(), directory) == present.end();
    });
    if (isAnyGone) {
        for (const auto& camera : state_->all()) camera->service().reopen();
    }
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

    const int oldGroup = state_->directories.groupOf(source).value_or(policy.getDiskGroupId());
    state_->directories.setPolicy(
        {source, policy.getDiskGroupId(), policy.getCycleWriteFlag(), policy.getSaveDays(), policy.getIsRedundancy()});
    const auto camera = state_->findOrAdd(named);
    camera->wantAudio(policy.isRecordAudioOpened());
    if (*device.getDeviceIP() != '\0') camera->demand(device, policy.getStreamId());
    if (oldGroup != policy.getDiskGroupId()) camera->service().reopen();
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
    {
        const std::lock_guard guard(state_->mutex);
        std::erase(state_->cameras, camera);
    }
    logChange("closeRecord", info);
    camera->close();  // its disks' policy stays, for what is still to be stored and for how long all of it is kept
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
    return camera == nullptr ? StoringJob::Idle : state_->stateOf(*camera);
}

int RecordPolicyManager::getRecordStateList(std::vector<RecordState>& states) const {
    states.clear();
    for (const auto& camera : state_->all()) {
        RecordState& state = states.emplace_back();
        state.setDeviceId(camera->info().getDeviceId());
        state.setCameraId(camera->info().getCameraId());
        state.setState(state_->stateOf(*camera));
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
