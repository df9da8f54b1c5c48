#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/ScriptProgram.h"

/// Runs the simulated cameras of tests/device/ on loopback for as long as it lives. device.py explains its options and
/// the lines that it takes.
class DeviceProgram {
public:
    explicit DeviceProgram(const std::vector<std::string>& options, const std::string& script = "device/device.py")
        : program_(script, options) {
        const std::string ready = program_.readLine(), mark = "\"port\": ";
        for (std::size_t at = ready.find("\"devices\""); (at = ready.find(mark, at)) != std::string::npos;) {
            at += mark.size();
            ports_.push_back(std::uint16_t(std::stoi(ready.substr(at))));
        }
        if (ports_.empty()) throw std::runtime_error("the simulated device says: " + ready);
    }

    /// The answer to a line such as "401/14 silent" or "look faults": one line of JSON.
    std::string tell(const std::string& line) const {
        const bool sent = program_.writeLine(line);
        std::string answer = program_.readLine();
        if (!sent || answer.empty() || answer.starts_with("{\"error\"")) {
            throw std::runtime_error("the simulated device says: " + answer);
        }
        return answer;
    }
    std::uint16_t port(int device = 0) const { return ports_.at(std::size_t(device)); }

private:
    const ScriptProgram program_;
    std::vector<std::uint16_t> ports_;
};
