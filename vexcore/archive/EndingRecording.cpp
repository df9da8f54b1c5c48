#include "vexcore/archive/EndingRecording.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>

namespace vexcore {
namespace {

struct Endings {
    std::mutex mutex;
    std::condition_variable changed;
    std::multiset<RecordSource> cameras;
};
Endings& endings() {
    static auto& all = *new Endings;  // never destroyed: cameras are recorded until the very end
    return all;
}

}  // namespace

EndingRecording::EndingRecording(const RecordSource& camera) : camera_(camera) {
    const std::lock_guard guard(endings().mutex);
    endings().cameras.insert(camera_);
}

EndingRecording::~EndingRecording() {
    const std::lock_guard guard(endings().mutex);
    endings().cameras.erase(endings().cameras.find(camera_));
    endings().changed.notify_all();
}

void EndingRecording::await(CameraChoice cameras) {
    cameras.deviceIp = std::nullopt;
    const auto isMeant = [&](const RecordSource& camera) { return cameras.contains(camera); };
    const auto& ending = endings().cameras;
    std::unique_lock guard(endings().mutex);
    endings().changed.wait_for(guard, std::chrono::seconds(5),
                               [&] { return std::none_of(ending.begin(), ending.end(), isMeant); });
}

}  // namespace vexcore
