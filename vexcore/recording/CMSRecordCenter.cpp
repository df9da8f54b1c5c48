#include "vexcore/CMSRecordCenter.h"

#include <mutex>
#include <new>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "vexcore/RecordPolicyManager.h"
#include "vexcore/Results.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/recording/RecordedCamera.h"

namespace vexcore {
namespace {

RecordPolicyManager& manager() { return *RecordPolicyManager::getInstance(); }

/// The service runs while there is a centre.
std::mutex centresMutex;
int centres = 0;

RecordPolicy allTheTime(int diskGroupId, int saveDays) {
    RecordPolicy policy;
    policy.setDiskGroupId(diskGroupId);
    policy.setCycleWriteFlag(saveDays == -1);
    policy.setSaveDays(saveDays);
    ScheduleRecordPolicy schedule;
    schedule.setScheduleRecordOpenState(true);
    schedule.setScheduleRecordType(1);
    policy.setScheduleRecordPolicy(schedule);
    return policy;
}

}  // namespace

struct CMSRecordCenter::State {
    std::mutex mutex;
    std::vector<RecordInfo> opened;

    std::vector<RecordInfo> takeOpened() {
        const std::lock_guard guard(mutex);
        return std::exchange(opened, {});
    }
};

CMSRecordCenter::CMSRecordCenter() : state_(std::make_unique<State>()) {
    const std::lock_guard guard(centresMutex);
    if (centres == 0 && !(manager().startPolicyService() && manager().initPolicyService())) throw std::bad_alloc();
    ++centres;  // not before: the next one tries again
}

CMSRecordCenter::~CMSRecordCenter() {
    for (const RecordInfo& camera : state_->takeOpened()) manager().closeRecord(camera);
    const std::lock_guard guard(centresMutex);  // a new one begins when the last one has ended, disks and all
    if (--centres != 0) return;
    manager().uninitPolicyService();
    manager().stopPolicyService();
}

bool CMSRecordCenter::setRecordDirInfoList(const std::vector<RecordDirInfo>& directories) {
    return manager().setRecordDirInfoList(directories);
}

int CMSRecordCenter::openRecord(const char* deviceId, const char* deviceIp, int cameraId, int diskGroupId, int saveDays,
                                CMSRecorder& recorder) {
    static std::mutex opening;
    const std::lock_guard one(opening);
    const RecordInfo camera(deviceId, deviceIp, cameraId);
    if (manager().find(camera) != nullptr) return Result::RunsAlready;
    const auto open = [&] {
        const int result = manager().setRecordPolicy(camera, allTheTime(diskGroupId, saveDays));
        if (result != 0) return result;
        manager().getFrameQueue(camera, recorder);
        const std::lock_guard guard(state_->mutex);
        state_->opened.push_back(camera);
        return 0;
    };
    const int result = quenor::withinMemory("a recording", open);
    if (result != 0) manager().closeRecord(camera);  // or it would count as open next time
    return result;
}

void CMSRecordCenter::closeRecord(const char* deviceId, const char* deviceIp, int cameraId) {
    const RecordInfo closed(deviceId, deviceIp, cameraId);
    manager().closeRecord(closed);
    const std::lock_guard guard(state_->mutex);
    std::erase_if(state_->opened, [&](const RecordInfo& camera) { return isSameCamera(camera, closed); });
}

void CMSRecordCenter::closeAllRecord() {
    state_->takeOpened();
    manager().closeAllRecord();
}

}  // namespace vexcore
