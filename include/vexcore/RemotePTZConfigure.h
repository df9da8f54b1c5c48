#pragma once

#include <vector>

#include "vexcore/RemoteUserDefineParamConfigure.h"

namespace vexcore {

class PTZKeeper;
class PTZPreset;
class PTZScan;
class PTZTourEx;
class PTZTrack;

/// The positions and ways that a PTZ camera's application remembers. A device keeps them among the application's own
/// parameters. To set one replaces the one with its number.
class VEXCORE_API RemotePTZConfigure : public RemoteUserDefineParamConfigure {
public:
    RemotePTZConfigure() = default;
    explicit RemotePTZConfigure(const DeviceInfo& device) : RemoteObject(device) {}
    explicit RemotePTZConfigure(const DeviceInfoEx& device) : RemoteObject(device) {}

    int setPTZPreset(const PTZPreset& preset);
    int getPTZPreset(int camera, std::vector<PTZPreset>& presets);
    int deletePTZPreset(int camera, int presetId);

    int setPTZTrack(const PTZTrack& track);
    int getPTZTrack(int camera, std::vector<PTZTrack>& tracks);
    int deletePTZTrack(int camera, int trackId);

    int setPTZScan(const PTZScan& scan);
    int getPTZScan(int camera, std::vector<PTZScan>& scans);
    int deletePTZScan(int camera, int scanId);

    /// With its stops.
    int setPTZTour(int camera, const PTZTourEx& tour);
    int getPTZTour(int camera, std::vector<PTZTourEx>& tours);
    int deletePTZTour(int camera, int tourId);

    /// What the camera returns to when nobody moves it, and whether it does. While nobody has set one, the keeper is a
    /// new one and the state stays as it was.
    int setPTZKeeper(const PTZKeeper& keeper);
    int getPTZKeeper(int camera, PTZKeeper& keeper);
    int deletePTZKeeper(int camera);
    int setPTZKeeperState(int camera, int state);
    int getPTZKeeperState(int camera, int& state);
};

}  // namespace vexcore
