#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "tests/Await.h"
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
    /// The same once it is that often, as the device carries out what nothing answers in its own time.
    int awaitHeard(const std::string& command, int count) const {
        await("command " + command, [&] { return heard(command) >= count; });
        return heard(command);
    }
    /// How many are logged in.
    int countLogins() const {
        const std::string sessions = tell("look sessions");
        return static_cast<int>(std::ranges::count(sessions, ':')) - 1;
    }
    /// Whether everybody who logged in has logged out, which may take a moment on a busy computer.
    bool isLeftAlone() const {
        return comesTrue([this] { return countLogins() == 0; });
    }

private:
    static std::vector<std::string> withOlder(std::vector<std::string> options) {
        options.insert(options.begin(), "--older");
        return options;
    }
};

}  // namespace vexcore
