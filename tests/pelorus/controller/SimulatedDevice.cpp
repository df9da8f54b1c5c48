#include "tests/pelorus/controller/SimulatedDevice.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "base/Settings.h"

namespace pelorus {
namespace {

const std::string key = "0123456789abcdefghijklmnopqrstuvwxyz";

}  // namespace

SimulatedDevice::SimulatedDevice(int count)
    : log_(testing::TempDir() + "device-" + std::to_string(::getpid()) + ".log"),
      program_({"--key", key, "--count", std::to_string(count), "--log", log_}) {
    quenor::Settings::instance().passwordFieldKey = key;
}

SimulatedDevice::~SimulatedDevice() { ::unlink(log_.c_str()); }

void SimulatedDevice::rule(const std::string& line) const { program_.tell(line); }

int SimulatedDevice::count(int commandId) const {
    const std::string wanted = "\"command\": " + std::to_string(commandId) + ",";
    std::ifstream log(log_);
    int found = 0;
    for (std::string line; std::getline(log, line);) found += line.find(wanted) != std::string::npos;
    return found;
}

DeviceInfoEx SimulatedDevice::record(int camera) const {
    DeviceInfoEx device;
    device.setDeviceAddr(InetAddr().setIP("127.0.0.1").setPORT(program_.port(camera)).setIPProtoVer(1));
    return device.setUserID("admin").setPassword("secret");
}

}  // namespace pelorus
