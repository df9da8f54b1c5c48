#include "platform/Process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "platform/Signals.h"

namespace quenor {
namespace {

void waitForEnd(pid_t process, int& status) {
    while (waitpid(process, &status, 0) < 0 && errno == EINTR) continue;
}

/// Starts a program with all signals as the system gives them, whatever this process does with its own.
int startAndWait(char** words) {
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    pid_t process = 0;
    if (posix_spawnp(&process, words[0], nullptr, &attributes, words, environ) != 0) return -1;
    int status = 0;
    waitForEnd(process, status);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

/// The work of the process between us and the program.
[[noreturn]] void report(char** words, int pipe) {
    std::signal(SIGCHLD, SIG_DFL);
    if (pipe > 3) close_range(3, pipe - 1, 0);  // or a connection that we close would stay open here
    close_range(pipe + 1, ~0U, 0);
    const int result = startAndWait(words);
    _exit(write(pipe, &result, sizeof result) == sizeof result ? 0 : 1);
}

}  // namespace

int runProgram(const std::string& program, const std::vector<std::string>& arguments) {
    std::vector<char*> words{const_cast<char*>(program.c_str())};  // posix_spawnp takes them so, but only reads
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);

    // The application may ignore the end of its children, or take the results of all of them. So a process of our own
    // waits for the program and tells us the result.
    int pipe[2];
    if (pipe2(pipe, O_CLOEXEC) != 0) return -1;
    const SignalsBlocked blocked;  // a handler of the application must not run in the other process too
    const pid_t reporter = fork();
    if (reporter == 0) report(words.data(), pipe[1]);
    close(pipe[1]);
    int result = -1;
    while (reporter > 0 && read(pipe[0], &result, sizeof result) < 0 && errno == EINTR) continue;
    close(pipe[0]);
    int ignored = 0;
    if (reporter > 0) waitForEnd(reporter, ignored);
    return result;
}

}  // namespace quenor
