#include "vexcore/RemotePTZEx.h"

#include <string>

#include "vexcore/Results.h"
#include "vexcore/control/PTZCommandThread.h"
#include "vexcore/live/Opened.h"

namespace vexcore {
namespace {

constexpr int noCamera = -1;

}  // namespace

struct RemotePTZEx::State {
    DeviceInfoEx device;
    int cameraId = noCamera;
    bool ignoresLateHeart = false;
    Opened<PTZCommandThread> camera;
};

RemotePTZEx::RemotePTZEx() : state_(std::make_unique<State>()) {}
RemotePTZEx::RemotePTZEx(const DeviceInfoEx& device, int cameraId) : RemotePTZEx() {
    state_->device = device;
    state_->cameraId = cameraId;
}
RemotePTZEx::~RemotePTZEx() { close(); }

void RemotePTZEx::setDeviceInfo(const DeviceInfoEx& device) { state_->device = device; }
void RemotePTZEx::setCameraId(int cameraId) { state_->cameraId = cameraId; }
void RemotePTZEx::setHeartTimeoutFilter(bool on) { state_->ignoresLateHeart = on; }

int RemotePTZEx::open() {
    if (isOpen()) return Result::Busy;
    if (state_->cameraId == noCamera) return Result::InvalidParameter;
    const auto make = [this] {
        return std::make_shared<PTZCommandThread>(state_->device, state_->cameraId, state_->ignoresLateHeart);
    };
    return state_->camera.open(make, [](PTZCommandThread& camera) { return camera.open(); });
}
void RemotePTZEx::close() { state_->camera.close(); }
bool RemotePTZEx::isOpen() const { return state_->camera.get() != nullptr; }

int RemotePTZEx::send(int operation, std::initializer_list<int> values) {
    const auto camera = state_->camera.get();
    if (!camera) return Result::NotOpen;
    std::string text = '(' + std::to_string(operation);
    for (const int value : values) text += ',' + std::to_string(value);
    return camera->send(operation, text + ')');
}

int RemotePTZEx::ask(int operation, std::initializer_list<int*> values) {
    const auto camera = state_->camera.get();
    if (!camera) return Result::NotOpen;
    PTZOperation answer;
    const int result = camera->ask(operation, answer);
    int index = 0;
    for (int* value : values) {
        ++index;
        if (result == 0) *value = answer.getArg(index);
    }
    return result;
}

int RemotePTZEx::getInfraredV2(int& a, int& b, int& c, int& d, int& e) {
    return ask(PTZOperation::getInfraredV2, {&a, &b, &c, &d, &e});
}
int RemotePTZEx::getPostion(int& a, int& b, int& c, int& d) { return ask(PTZOperation::getPosition, {&a, &b, &c, &d}); }

int RemotePTZEx::setPTZOperation(const char* frame, int length) {
    const auto camera = state_->camera.get();
    if (!camera) return Result::NotOpen;
    if (frame == nullptr) return Result::NullPointer;
    PTZOperation operation;
    if (!operation.decodePelcoD(frame, length)) return Result::InvalidParameter;
    return camera->send(operation.getOperation(), operation.toText());
}

}  // namespace vexcore
