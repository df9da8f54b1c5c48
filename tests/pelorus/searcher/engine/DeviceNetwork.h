#pragma once

#include <string>

namespace pelorus {

/// Runs the present test once more in network namespaces of its own, where a shell script has built a network and
/// started simulated devices. True there, false for the test outside.
///
/// The script finds the two networks of tests/TwoNetworks.h. `devices N` starts devices in one of them, from the
/// configuration on its standard input (tests/device/device.py explains it).
bool isInDeviceNetwork(const std::string& script);

}  // namespace pelorus
