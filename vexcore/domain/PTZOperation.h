#pragma once

#include <array>
#include <string>
#include <string_view>

namespace vexcore {

/// What a camera's PTZ unit is asked to do. Devices take it as text: "(16,5)" goes to preset 5.
class PTZOperation {
public:
    enum Code {
        stop,
        rotateUp,  // this and the next three with a speed
        rotateDown,
        rotateLeft,
        rotateRight,
        rotateLeftUp,  // this and the next three with the speeds to the side and up or down
        rotateLeftDown,
        rotateRightUp,
        rotateRightDown,
        zoomIn,
        zoomOut,
        focusFar,
        focusNear,
        irisIncrease,
        irisDecrease,
        presetSet,  // this and the next two with the preset's number
        presetInvoke,
        presetRemove,
        scan = 21,
        scanSetStartPoint,
        scanSetStopPoint,
        runAutoFocus,
        runAutoIris,
        setAutoStudyStartPoint,
        setAutoStudyEndPoint,
        runAutoStudy,
        reset,
        threeDimensionalPositioning,
        setTourStartPoint,
        addTourPoint,
        setTourEndPoint,
        runTour,
        stopTour,
        deleteTour,
        setKeeper,
        runKeeper,
        runBrush,
        openLight,
        closeLight,
        scanRemove = 44,
        autoStudyRemove,
        setInfrared,
        getPosition,
        setPosition = 49,
        setNorthPosition,
        setInfraredV2 = 61,
        getInfraredV2,
        stopBrush,
        rotateHorizontalScan,
        rotatePerpendicularScan,
        setZoomSpeed = 67
    };

    int getOperation() const { return operation_; }
    void setOperation(int operation) { operation_ = operation; }
    /// The address in the frame that was decoded.
    int getAddress() const { return address_; }

    /// Arguments count from 1 to 19. -1 is none.
    int getArg(int index) const { return isArg(index) ? args_[static_cast<std::size_t>(index - 1)] : -1; }
    void setArg(int index, int value) {
        if (isArg(index)) args_[static_cast<std::size_t>(index - 1)] = value;
    }

    std::string toText() const;
    /// Arguments behind the last one in the text stay as they were. False, with nothing changed, when it is none.
    bool parseText(std::string_view text);
    /// Reads a frame of the Pelco-D protocol. False when it is damaged or asks for something unknown.
    bool decodePelcoD(const char* frame, int length);

private:
    static constexpr int count = 19;
    static constexpr std::array<int, count> none = [] {
        std::array<int, count> args{};
        args.fill(-1);
        return args;
    }();

    static bool isArg(int index) { return index >= 1 && index <= count; }

    int address_ = 0;
    int operation_ = 0;
    std::array<int, count> args_ = none;
};

}  // namespace vexcore
