#include "tests/pelorus/controller/SimulatedDevice.h"

#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <stdexcept>

#include "base/Settings.h"

namespace pelorus {
namespace {

const std::string key = "0123456789abcdefghijklmnopqrstuvwxyz";

}  // namespace

SimulatedDevice::SimulatedDevice(int count)
    : log_(testing::TempDir() + "device-" + std::to_string(::getpid()) + ".log") {
    quenor::Settings::instance().passwordFieldKey = key;
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("socketpair");
    std::string words[] = {"python3", TEST_FOLDER "/device/device.py", "--key", key,
                           "--count", std::to_string(count),           "--log", log_};
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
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

    const std::string ready = readLine();
    const std::string mark = "\"port\": ";
    for (std::size_t at = ready.find("\"devices\""); (at = ready.find(mark, at)) != std::string::npos;) {
        at += mark.size();
        ports_.push_back(std::uint16_t(std::stoi(ready.substr(at))));
    }
    if (ports_.size() != std::size_t(count)) throw std::runtime_error("the simulated device says: " + ready);
}

SimulatedDevice::~SimulatedDevice() {
    ::close(talk_);
    ::waitpid(process_, nullptr, 0);
    ::unlink(log_.c_str());
}

std::string SimulatedDevice::readLine() const {
    std::string line;
    for (char c; ::read(talk_, &c, 1) == 1 && c != '\n';) line += c;
    return line;
}

void SimulatedDevice::rule(const std::string& line) const {
    const std::string text = line + "\n";
    const bool sent = ::write(talk_, text.data(), text.size()) == ssize_t(text.size());
    const std::string answer = readLine();
    if (!sent || !answer.starts_with("{\"rule\"")) throw std::runtime_error("the simulated device says: " + answer);
}

int SimulatedDevice::count(int commandId) const {
    const std::string wanted = "\"command\": " + std::to_string(commandId) + ",";
    std::ifstream log(log_);
    int found = 0;
    for (std::string line; std::getline(log, line);) found += line.find(wanted) != std::string::npos;
    return found;
}

DeviceInfoEx SimulatedDevice::record(int camera) const {
    DeviceInfoEx device;
    device.setDeviceAddr(InetAddr().setIP("127.0.0.1").setPORT(ports_.at(std::size_t(camera))).setIPProtoVer(1));
    return device.setUserID("admin").setPassword("secret");
}

}  // namespace pelorus
