#pragma once

#include <initializer_list>

#include "platform/Export.h"

namespace vexcore {

/// What every camera that turns can be told, whatever way it takes. Results are 0 or an error code.
class VEXCORE_API PTZOperations {
public:
    PTZOperations() = default;
    virtual ~PTZOperations() = default;
    PTZOperations(const PTZOperations&) = delete;
    PTZOperations& operator=(const PTZOperations&) = delete;

    int stop() { return send(0); }
    int rotateUp(int speed) { return send(1, {speed}); }
    int rotateDown(int speed) { return send(2, {speed}); }
    int rotateLeft(int speed) { return send(3, {speed}); }
    int rotateRight(int speed) { return send(4, {speed}); }
    int rotateLeftUp(int panSpeed, int tiltSpeed) { return send(5, {panSpeed, tiltSpeed}); }
    int rotateLeftDown(int panSpeed, int tiltSpeed) { return send(6, {panSpeed, tiltSpeed}); }
    int rotateRightUp(int panSpeed, int tiltSpeed) { return send(7, {panSpeed, tiltSpeed}); }
    int rotateRightDown(int panSpeed, int tiltSpeed) { return send(8, {panSpeed, tiltSpeed}); }
    int rotateHorizontalScan() { return send(64); }
    int rotatePerpendicularScan(int value) { return send(65, {value}); }

    int zoomIn() { return send(9); }
    int zoomOut() { return send(10); }
    int focusFar() { return send(11); }
    int focusNear() { return send(12); }
    int irisIncrease() { return send(13); }
    int irisDecrease() { return send(14); }
    int runAutoFocus() { return send(24); }
    int runAutoIris() { return send(25); }

    int presetSet(int preset) { return send(15, {preset}); }
    int presetInvoke(int preset) { return send(16, {preset}); }
    int presetRemove(int preset) { return send(17, {preset}); }

    int scan(int number) { return send(21, {number}); }
    int scanSetStartPoint(int number) { return send(22, {number}); }
    int scanSetStopPoint(int number) { return send(23, {number}); }

    int setAutoStudyStartPoint(int number) { return send(26, {number}); }
    int setAutoStudyEndPoint(int number) { return send(27, {number}); }
    int runAutoStudy(int number) { return send(28, {number}); }
    int autoStudyRemove(int number) { return send(45, {number}); }

    int setTourStartPoint(int tour) { return send(31, {tour}); }
    int addTourPoint(int tour, int preset, int seconds) { return send(32, {tour, preset, seconds}); }
    int setTourEndPoint(int tour) { return send(33, {tour}); }
    int runTour(int tour) { return send(34, {tour}); }
    int stopTour(int tour) { return send(35, {tour}); }
    int deleteTour(int tour) { return send(36, {tour}); }

    int setKeeper(int first, int second, int third) { return send(37, {first, second, third}); }
    int runKeeper(int value) { return send(38, {value}); }

protected:
    virtual int send(int operation, std::initializer_list<int> values = {}) = 0;
};

}  // namespace vexcore
