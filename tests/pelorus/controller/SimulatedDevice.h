#pragma once

#include <string>

#include "pelorus/messages/DeviceInfoEx.h"
#include "tests/DeviceProgram.h"

namespace pelorus {

/// Runs the simulated cameras of tests/device/ on loopback for as long as it lives, and sets the cipher key that they
/// use.
class SimulatedDevice {
public:
    explicit SimulatedDevice(int count = 1);
    ~SimulatedDevice();
    SimulatedDevice(const SimulatedDevice&) = delete;
    SimulatedDevice& operator=(const SimulatedDevice&) = delete;

    /// How the cameras answer from now on: a rule as device.py explains it.
    void rule(const std::string& line) const;
    /// What a session to a camera needs.
    DeviceInfoEx record(int camera = 0) const;
    /// How many commands with that number the cameras have received.
    int count(int commandId) const;

private:
    const std::string log_;
    const DeviceProgram program_;
};

}  // namespace pelorus
