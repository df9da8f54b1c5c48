#pragma once

#include <algorithm>
#include <chrono>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/DeviceProgram.h"
#include "tests/vexcore/TestAccount.h"

namespace vexcore {

/// A simulated device of the older protocol, and the account that it knows.
class OlderDevice : public DeviceProgram {
public:
    explicit OlderDevice(std::vector<std::string> options = {}, const std::string& script = "device/device.py")
        : DeviceProgram(withOlder(std::move(options)), script) {}

    DeviceInfoEx account() const { return testAccount(port()); }
    /// How often the device has carried out a command.
    int heard(const std::string& command) const {
        const std::string done = tell("look done"), name = "\"" + command + "\": ";
        const std::size_t at = done.find(name);
        return at == std::string::npos ? 0 : std::stoi(done.substr(at + name.size()));
    }
    /// How many are logged in.
    int countLogins() const {
        const std::string sessions = tell("look sessions");
        return static_cast<int>(std::ranges::count(sessions, ':')) - 1;
    }
    /// Whether everybody who logged in has logged out, which may take a moment on a busy computer.
    bool isLeftAlone() const {
        for (int look = 0; look < 100; ++look) {
            if (countLogins() == 0) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        return false;
    }

private:
    static std::vector<std::string> withOlder(std::vector<std::string> options) {
        options.insert(options.begin(), "--older");
        return options;
    }
};

}  // namespace vexcore
