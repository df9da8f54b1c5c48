#include "vexcore/CMSRecordCenterV2.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "base/thread/Errands.h"
#include "base/thread/WithinMemory.h"
#include "vexcore/CMSRecordCenter.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/recording/Recorder.h"

namespace vexcore {

struct CMSRecordCenterV2::State {
    struct Connection {
        RecordInfo camera;
        std::unique_ptr<Recorder> recorder;
    };
    using Connections = std::vector<Connection>;

    ~State() { disconnectAll(); }

    /// Disconnects these cameras side by side, since each one that is silent takes a second.
    template <class IsWanted>
    void disconnect(IsWanted isWanted) {
        Connections ending;
        {
            const std::lock_guard guard(mutex);
            const auto end = std::partition(connections.begin(), connections.end(), std::not_fn(isWanted));
            std::move(end, connections.end(), std::back_inserter(ending));
            connections.erase(end, connections.end());
        }
        quenor::Errands errands;
        for (Connection& connection : ending) {
            const auto end = [&] { connection.recorder = nullptr; };
            if (!errands.start("RecorderEnd", end)) end();
        }
    }
    void disconnectAll() {
        disconnect([](const Connection&) { return true; });
    }

    CMSRecordCenter centre;
    std::mutex mutex;
    Connections connections;
};

CMSRecordCenterV2::CMSRecordCenterV2() : state_(std::make_unique<State>()) {}
CMSRecordCenterV2::~CMSRecordCenterV2() = default;

bool CMSRecordCenterV2::setRecordDirInfoList(const std::vector<RecordDirInfo>& directories) {
    return state_->centre.setRecordDirInfoList(directories);
}

int CMSRecordCenterV2::openRecord(const DeviceInfoEx& device, int cameraId, int streamId, int diskGroupId,
                                  int saveDays) {
    const std::string ip = device.getDeviceAccessAddr().getIP();
    auto recorder = std::make_unique<Recorder>(device, cameraId, streamId);
    int result = state_->centre.openRecord(device.getDeviceID(), ip.c_str(), cameraId, diskGroupId, saveDays,
                                           recorder->target());
    if (result != 0) return result;
    const auto connect = [&] {
        State::Connection connection{{device.getDeviceID(), ip.c_str(), cameraId}, std::move(recorder)};
        const int opened = connection.recorder->open();
        if (opened != 0) return opened;
        const std::lock_guard guard(state_->mutex);
        state_->connections.push_back(std::move(connection));
        return 0;
    };
    result = quenor::withinMemory("a connection", connect);
    if (result != 0) state_->centre.closeRecord(device.getDeviceID(), ip.c_str(), cameraId);
    return result;
}

void CMSRecordCenterV2::closeRecord(const char* deviceId, const char* deviceIp, int cameraId) {
    const RecordInfo closed(deviceId, deviceIp, cameraId);
    state_->disconnect([&](const State::Connection& connection) { return isSameCamera(connection.camera, closed); });
    state_->centre.closeRecord(deviceId, deviceIp, cameraId);
}

void CMSRecordCenterV2::closeAllRecord() {
    state_->disconnectAll();
    state_->centre.closeAllRecord();
}

}  // namespace vexcore
