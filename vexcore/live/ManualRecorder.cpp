#include "vexcore/ManualRecorder.h"

#include <mutex>

#include "base/text/CharSet.h"
#include "base/text/Encoding.h"
#include "vexcore/AVFrameData.h"
#include "vexcore/Results.h"
#include "vexcore/live/MessageListenerSafe.h"
#include "vexcore/live/RecordFileSink.h"

namespace vexcore {
namespace {

/// What one recording needs. The camera keeps it while its thread may use it.
struct Recording {
    MessageListenerSafe messages;
    RecordFileSink file;
};

}  // namespace

struct ManualRecorder::State {
    DeviceInfoEx device;
    int cameraId = 0;
    int streamId = 1;
    bool hasAudio = false;
    IMessageListener* listener = nullptr;
    std::string fileName;

    RemoteCamera3 camera;
    std::mutex mutex;  // for moments
    std::shared_ptr<Recording> recording;

    void finish() {
        std::shared_ptr<Recording> last;
        {
            const std::lock_guard guard(mutex);
            last.swap(recording);
        }
        if (!last) return;
        last->messages.setListener(nullptr);
        last->file.closeFile();
    }
};

ManualRecorder::ManualRecorder() : state_(std::make_unique<State>()) {}
ManualRecorder::ManualRecorder(const DeviceInfoEx& device, int cameraId, int streamId) : ManualRecorder() {
    state_->device = device;
    state_->cameraId = cameraId;
    state_->streamId = streamId;
}
ManualRecorder::~ManualRecorder() { stopRecord(); }

void ManualRecorder::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void ManualRecorder::setCameraId(int cameraId) { state_->cameraId = cameraId; }
void ManualRecorder::setStreamId(int streamId) { state_->streamId = streamId; }
void ManualRecorder::setMessageListener(IMessageListener* listener) { state_->listener = listener; }
void ManualRecorder::setRecordAudioFlag(bool on) { state_->hasAudio = on; }
void ManualRecorder::setRecordFileName(const char* name) {
    const std::string given = name == nullptr ? "" : name;
    state_->fileName = quenor::CharSet::getCharSet() == 0 ? quenor::dbcsToUtf8(given) : given;
}

int ManualRecorder::startRecord() {
    State& state = *state_;
    if (state.camera.isRunning()) return Result::RunsAlready;  // before its file is emptied
    if (state.listener == nullptr) return Result::NullPointer;
    state.finish();  // the last one may have ended by itself
    const auto recording = std::make_shared<Recording>();
    recording->messages.setListener(state.listener);
    recording->file.setMessageListener(&recording->messages);
    recording->file.setDeviceId(state.device.getDeviceID());
    recording->file.setCameraId(state.cameraId);
    if (const int result = recording->file.openFile(state.fileName)) return result;

    state.camera.setDeviceInfo(state.device);
    state.camera.setCameraId(state.cameraId);
    state.camera.setDefaultStreamId(state.streamId);
    state.camera.setAutoConnectFlag(true);
    state.camera.setStreamFormat(AVFrameData::TransportStream);
    state.camera.wantAudio(state.hasAudio);
    state.camera.setMessageListener(&recording->messages);
    state.camera.setAVDataListener(&recording->file);
    state.camera.keep(recording);
    {
        const std::lock_guard guard(state.mutex);
        state.recording = recording;
    }
    return state.camera.open();
}

void ManualRecorder::stopRecord() {
    state_->camera.close();
    state_->finish();
}

}  // namespace vexcore
