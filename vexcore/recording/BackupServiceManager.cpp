#include "vexcore/recording/BackupServiceManager.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "base/thread/WithinMemory.h"
#include "platform/Clock.h"
#include "platform/ThreadWaker.h"
#include "platform/TimeUnits.h"
#include "vexcore/Results.h"
#include "vexcore/disks/StorageLog.h"
#include "vexcore/recording/RecordBackup.h"

namespace vexcore {
namespace {

using quenor::Second;

constexpr std::size_t MostAtOnce = 4;
constexpr std::int64_t FastPiece = Second / 12;  // what a hard disk takes that does nothing else
constexpr std::int64_t MostRest = 4;             // times as long as it worked
constexpr std::int64_t MostWait = 20;            // the same after an attempt that came to nothing
constexpr std::int64_t LongestRest = 60 * Second;
constexpr std::int64_t ShortestWait = 2 * Second;  // until another attempt

}  // namespace

std::int64_t BackupServiceManager::restAfter(std::int64_t work) {
    const double slowness = static_cast<double>(work) / FastPiece;
    const double rest = static_cast<double>(work) * std::clamp<double>(slowness, 1, MostRest);
    return static_cast<std::int64_t>(std::min<double>(rest, LongestRest));
}

struct BackupServiceManager::Camera {
    const RecordSource source;
    RecordBackup backup;
    std::atomic<bool> isStopped{false};
    quenor::ThreadWaker waker;
    int lastResult = 0;
    // Under the lock of all.
    bool isTaken = false;      // by one of the threads
    std::int64_t nextTry = 0;  // on the steady clock

    void stop() {
        isStopped = true;
        waker.wake();
    }
};

int BackupServiceManager::startBackup(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    const bool isKnown = std::any_of(cameras_.begin(), cameras_.end(),
                                     [&](const auto& camera) { return camera->source.isSameCamera(source); });
    if (!isKnown) cameras_.push_back(std::make_shared<Camera>(source, RecordBackup(directories_, source)));
    // Also for one that is known: there may have been no memory for its thread.
    if (copying_.size() < std::min(cameras_.size(), MostAtOnce))
        copying_.push_back(workers_.start("backupRecord", [this] { work(); }));
    const auto runs = [this](const auto& worker) { return workers_.keepRunning(worker); };
    return std::any_of(copying_.begin(), copying_.end(), runs) ? 0 : Result::NoThread;
}

int BackupServiceManager::stopBackup(const RecordSource& source) {
    const std::lock_guard guard(mutex_);
    const auto camera = std::find_if(cameras_.begin(), cameras_.end(),
                                     [&](const auto& each) { return each->source.isSameCamera(source); });
    if (camera == cameras_.end()) return -1;
    (*camera)->stop();
    cameras_.erase(camera);
    retireWorkers();
    return 0;
}

void BackupServiceManager::stop() {
    {
        const std::lock_guard guard(mutex_);
        for (const auto& camera : cameras_) camera->stop();
        cameras_.clear();
        retireWorkers();
    }
    workers_.end();
}

/// When there is nothing left to do.
void BackupServiceManager::retireWorkers() {
    if (!cameras_.empty()) return;
    for (const auto& worker : copying_) workers_.retire(worker);
    copying_.clear();
}

std::shared_ptr<BackupServiceManager::Camera> BackupServiceManager::takeNext() {
    const std::lock_guard guard(mutex_);
    const std::int64_t now = quenor::Clock::steady();
    const auto next = std::find_if(cameras_.begin(), cameras_.end(),
                                   [&](const auto& camera) { return !camera->isTaken && now >= camera->nextTry; });
    if (next == cameras_.end()) return nullptr;
    (*next)->isTaken = true;
    return *next;
}

/// What each thread does every two seconds.
void BackupServiceManager::work() {
    while (const auto camera = takeNext()) bringHome(*camera);
}

void BackupServiceManager::bringHome(Camera& camera) {
    std::int64_t begin = quenor::Clock::steady();
    const auto goesOn = [&] {
        if (!camera.isStopped) camera.waker.sleep(restAfter(quenor::Clock::steady() - begin));
        begin = quenor::Clock::steady();
        return !camera.isStopped;
    };
    int result = 0;
    while (result == 0 && !camera.isStopped)
        result = quenor::withinMemory("a recording on its way home", [&] { return camera.backup.copyNext(goesOn); });
    leave(camera, result, quenor::Clock::steady() - begin);
}

/// The others are next. An attempt that came to nothing has read whole days, so the next one waits.
void BackupServiceManager::leave(Camera& camera, int result, std::int64_t duration) {
    if (result != Result::NotReady && !camera.isStopped && std::exchange(camera.lastResult, result) != result &&
        result != Result::RecordNoData) {
        quenor::withinMemory("a message", [&] {
            WriteErrorLog.write(sourceFolderName(camera.source), "backupRecord failed nRet:" + std::to_string(result));
        });
    }
    const std::lock_guard guard(mutex_);
    const auto place =
        std::find_if(cameras_.begin(), cameras_.end(), [&](const auto& each) { return each.get() == &camera; });
    if (place == cameras_.end()) return;
    camera.isTaken = false;
    camera.nextTry = quenor::Clock::steady() + std::clamp(MostWait * duration, ShortestWait, LongestRest);
    cameras_.splice(cameras_.end(), cameras_, place);
    if (result == Result::RecordNoData) cameras_.pop_back();
    retireWorkers();
}

}  // namespace vexcore
