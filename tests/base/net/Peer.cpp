/*
 * Starts another program as the far end of a connection and talks to it through two pipes, one for
 * its input and one for its output and errors together. The constructor returns only once the
 * program has printed the address it listens on, so a test can connect at once. What it prints is
 * gathered in printed_ by hasPrinted(), which is the one place that reads the pipe. The static
 * functions only build command lines for the constructor.
 */
#include "tests/base/net/Peer.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>

#include "platform/Poll.h"

namespace quenor {
namespace {

struct Pipe {
    Pipe() {
        // Closed on exec, so the program keeps just the copies made by dup2. If it inherited the
        // writing end of its own input, it would never see that input end.
        if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("pipe");
    }
    int ends[2];
};

// The argument list points into the words of the command, which therefore have to live until the
// program is started. The list must end with a null pointer.
pid_t start(std::vector<std::string>& command, int input, int output) {
    std::vector<char*> arguments;
    for (std::string& word : command) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, input, 0);
    posix_spawn_file_actions_adddup2(&actions, output, 1);
    // Errors go to the same pipe, because socat reports its listening address there.
    posix_spawn_file_actions_adddup2(&actions, output, 2);
    posix_spawnattr_t attributes;  // a group of its own, so that what it starts ends with it
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);
    pid_t process = -1;
    // posix_spawnp() returns the error number itself. It is kept until the attributes and actions
    // are freed, and only then does the function throw.
    const int failure = posix_spawnp(&process, arguments[0], &actions, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (failure != 0) throw std::runtime_error("cannot start " + command[0]);
    return process;
}

}  // namespace

Peer::Peer(std::vector<std::string> command) {
    const Pipe input, output;
    process_ = start(command, input.ends[0], output.ends[1]);
    ::close(input.ends[0]);
    ::close(output.ends[1]);
    // As the program's ends are closed on this side, reading output_ ends when the program does,
    // and hasPrinted() can give up early instead of waiting a minute.
    input_ = input.ends[1];
    output_ = output.ends[0];
    const std::string place = "127.0.0.1:";
    if (!hasPrinted(place)) throw std::runtime_error(command[0] + " does not listen: " + printed_);
    // stoi() stops at the first character that is no digit, so the rest of the line doesn't
    // matter.
    address_ = {"127.0.0.1", std::uint16_t(std::stoi(printed_.substr(printed_.find(place) + place.size())))};
}

Peer::~Peer() {
    end();
    ::close(input_);
    ::close(output_);
}

void Peer::end() {
    // Makes a second call harmless, as when a test ends the peer and the destructor follows. The
    // negative number below means the whole process group, so children that serve connections end
    // too, and waitpid() leaves no zombie behind.
    if (process_ < 0) return;
    ::kill(-process_, SIGKILL);
    ::waitpid(process_, nullptr, 0);
    process_ = -1;
}

void Peer::type(const std::string& text) const {
    if (::write(input_, text.data(), text.size()) < 0) throw std::runtime_error("the peer has gone");
}

bool Peer::hasPrinted(const std::string& text) {
    // One deadline for the whole wait: each round gets only the time that is left, however many
    // pieces arrive.
    const PollDeadline deadline(60'000);
    // Searches everything printed since the start and removes nothing, so a text that came earlier
    // counts at once.
    while (printed_.find(text) == printed_.npos) {
        PollItem item{output_};
        char piece[4096];
        if (pollItems({&item, 1}, deadline.left()) <= 0) return false;
        const auto count = ::read(output_, piece, sizeof piece);
        if (count <= 0) return false;
        printed_.append(piece, std::size_t(count));
    }
    return true;
}

std::vector<std::string> Peer::plain(const std::string& script) {
    // Port 0 lets the system choose a free one, and -d -d makes socat print it. With fork each
    // connection gets its own run of the script, so a test can connect repeatedly.
    return {"socat", "-d", "-d", "TCP-LISTEN:0,bind=127.0.0.1,fork", "SYSTEM:" + script};
}

std::vector<std::string> Peer::tls(const std::string& certificate, const std::string& script) {
    // verify=0 keeps socat from asking the caller for a certificate.
    return {"socat", "-d", "-d", "OPENSSL-LISTEN:0,bind=127.0.0.1,fork,verify=0,cert=" + certificate,
            "SYSTEM:" + script};
}

std::vector<std::string> Peer::tlsServer(const std::string& certificate, std::vector<std::string> options) {
    std::vector<std::string> command{"openssl", "s_server", "-accept", "127.0.0.1:0", "-cert", certificate};
    command.insert(command.end(), options.begin(), options.end());
    return command;
}

}  // namespace quenor
