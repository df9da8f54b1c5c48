#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

#include "base/net/Endpoint.h"

namespace quenor {

/// Another program that listens on a port of its own choice (openssl s_server or socat) and prints which one.
class Peer {
public:
    explicit Peer(std::vector<std::string> command);
    ~Peer();
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    const Endpoint& address() const { return address_; }
    /// Gives it text on its standard input.
    void type(const std::string& text) const;
    void end();
    /// Waits until it has printed a text, at most a minute.
    bool hasPrinted(const std::string& text);

    /// Runs a shell command for each connection.
    static std::vector<std::string> plain(const std::string& script);
    static std::vector<std::string> tls(const std::string& certificate, const std::string& script);
    /// Sends what it is given by type().
    static std::vector<std::string> tlsServer(const std::string& certificate, std::vector<std::string> options = {});

private:
    pid_t process_ = -1;
    int input_ = -1;
    int output_ = -1;
    std::string printed_;
    Endpoint address_;
};

}  // namespace quenor
