#pragma once

#include <string>

namespace pelorus {

/// Runs the present test once more in network namespaces of its own, where a shell script has built a network and
/// started simulated devices. True there, false for the test outside.
///
/// What the script finds ready: two adapters, cam0 with the address 10.1.0.1 and cam1 with 10.1.1.1, each wired to a
/// network namespace, cams0 and cams1. There the addresses from .128 up are free for devices, which `devices N` starts
/// from the configuration on its standard input (tests/device/device.py explains it). `stranger N` runs a command
/// there.
bool isInDeviceNetwork(const std::string& script);

}  // namespace pelorus
