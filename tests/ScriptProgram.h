#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>
#include <string>
#include <vector>

#include "tests/TestFolder.h"

/// Runs a Python script of tests/ for as long as it lives, and talks with it through its standard input and output. The
/// script has to end when its input does.
class ScriptProgram {
public:
    explicit ScriptProgram(const std::string& script, std::vector<std::string> options = {}) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("socketpair");
        // Not just any: the one that has Debian's packages.
        options.insert(options.begin(), {"/usr/bin/python3", testFolder() + "/" + script});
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
        if (failure != 0) throw std::runtime_error("cannot start " + script);
    }
    ~ScriptProgram() {
        goOn();
        ::close(talk_);
        ::waitpid(process_, nullptr, 0);
    }
    ScriptProgram(const ScriptProgram&) = delete;
    ScriptProgram& operator=(const ScriptProgram&) = delete;

    std::string readLine() const {
        std::string line;
        for (char c; ::read(talk_, &c, 1) == 1 && c != '\n';) line += c;
        return line;
    }
    bool writeLine(const std::string& line) const {
        const std::string text = line + "\n";
        return ::write(talk_, text.data(), text.size()) == ssize_t(text.size());
    }

    /// Returns when it does nothing any more.
    void halt() const {
        ::kill(process_, SIGSTOP);
        ::waitpid(process_, nullptr, WUNTRACED);
    }
    void goOn() const { ::kill(process_, SIGCONT); }

private:
    pid_t process_ = -1;
    int talk_ = -1;
};
