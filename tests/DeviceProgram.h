#pragma once

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

/// Runs the simulated cameras of tests/device/ on loopback for as long as it lives. device.py explains its options and
/// the lines that it takes.
class DeviceProgram {
public:
    explicit DeviceProgram(std::vector<std::string> options) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("socketpair");
        options.insert(options.begin(), {"python3", TEST_FOLDER "/device/device.py"});
        std::vector<char*> arguments;
        for (std::string& word : options) arguments.push_back(word.data());
        arguments.push_back(nullptr);
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, ends[1], 0);
        posix_spawn_file_actions_adddup2(&actions, ends[1], 1);
        const int failure = posix_spawnp(&process_, arguments[0], &actions, nullptr, arguments.data(), environ);
        posix_spawn_file_actions_destroy(&actions);
        ::close(ends[1]);
        talk_ = ends[0];
        if (failure != 0) throw std::runtime_error("cannot start the simulated device");
        const std::string ready = readLine(), mark = "\"port\": ";
        for (std::size_t at = ready.find("\"devices\""); (at = ready.find(mark, at)) != std::string::npos;) {
            at += mark.size();
            ports_.push_back(std::uint16_t(std::stoi(ready.substr(at))));
        }
        if (ports_.empty()) throw std::runtime_error("the simulated device says: " + ready);
    }
    ~DeviceProgram() {
        ::close(talk_);
        ::waitpid(process_, nullptr, 0);
    }
    DeviceProgram(const DeviceProgram&) = delete;
    DeviceProgram& operator=(const DeviceProgram&) = delete;

    /// The answer to a line such as "401/14 silent" or "look faults": one line of JSON.
    std::string tell(const std::string& line) const {
        const std::string text = line + "\n";
        const bool sent = ::write(talk_, text.data(), text.size()) == ssize_t(text.size());
        std::string answer = readLine();
        if (!sent || answer.empty() || answer.starts_with("{\"error\"")) {
            throw std::runtime_error("the simulated device says: " + answer);
        }
        return answer;
    }
    std::uint16_t port(int device = 0) const { return ports_.at(std::size_t(device)); }

private:
    std::string readLine() const {
        std::string line;
        for (char c; ::read(talk_, &c, 1) == 1 && c != '\n';) line += c;
        return line;
    }

    pid_t process_ = -1;
    int talk_ = -1;
    std::vector<std::uint16_t> ports_;
};
