#pragma once

#include <memory>

#include "vexcore/DeviceInfoEx.h"
#include "vexcore/PTZOperations.h"

namespace vexcore {

/// Turns a camera of a device that understands whole operations. Nobody waits for the device with a movement or a stop:
/// they go out in turn, the oldest of more than five movements is dropped, and they give what was wrong when the device
/// was last asked whether it is there. After a break it has to be closed and opened again. Any thread may call.
///
/// RemotePTZEx needs Settings::ptzChannelCommands.
class VEXCORE_API RemotePTZEx : public PTZOperations {
public:
    RemotePTZEx();
    RemotePTZEx(const DeviceInfoEx& device, int cameraId);
    ~RemotePTZEx() override;

    // Settings count from the next open on.
    void setDeviceInfo(const DeviceInfoEx& device);
    void setCameraId(int cameraId);
    /// For cameras that don't answer when they are asked whether they are there.
    void setHeartTimeoutFilter(bool on);

    int open();
    void close();
    bool isOpen() const;

    int reset() { return send(29); }
    int threeDimensionalPositioning(int first, int second, int third) { return send(30, {first, second, third}); }
    int runBrush() { return send(39); }
    int stopBrush() { return send(63); }
    int openLight() { return send(40); }
    int closeLight() { return send(41); }
    int scanRemove(int number) { return send(44, {number}); }
    int setZoomSpeed(int speed) { return send(67, {speed}); }

    // The meaning of their values is the camera's own.
    int setInfrared(int a, int b, int c, int d) { return send(46, {a, b, c, d}); }
    int setInfraredV2(int a, int b, int c, int d, int e) { return send(61, {a, b, c, d, e}); }
    int getInfraredV2(int& a, int& b, int& c, int& d, int& e);
    int setPostion(int a, int b, int c, int d) { return send(49, {a, b, c, d}); }
    int getPostion(int& a, int& b, int& c, int& d);
    int setNorthPostion() { return send(50); }

    /// What a frame of Pelco-D says. -4 (NullPointer) without one, -8 (InvalidParameter) for one that is damaged or
    /// asks for something unknown.
    int setPTZOperation(const char* frame, int length);

private:
    int send(int operation, std::initializer_list<int> values = {}) override;
    int ask(int operation, std::initializer_list<int*> values);

    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace vexcore
